/** In characters; the window lays out what it shows of this in a few milliseconds. */
const longestPart = 16 * 1024;

/** A long text in parts that can be drawn one by one. They end with a line, unless one line is longer than a part. */
export function textParts(text: string): string[] {
  const parts: string[] = [];
  for (let start = 0; start < text.length; ) {
    const limit = start + longestPart;
    const lineEnd = text.lastIndexOf('\n', limit - 1) + 1;
    const end = limit >= text.length ? text.length : lineEnd > start ? lineEnd : beforePair(text, limit);
    parts.push(text.slice(start, end));
    start = end;
  }
  return parts;
}

/** Some characters consist of two that must stay together. */
const beforePair = (text: string, at: number) => (/[\udc00-\udfff]/.test(text[at]!) ? at - 1 : at);
