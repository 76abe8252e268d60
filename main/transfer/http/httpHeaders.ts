type Headers = Record<string, string>;

/** Only what may stand in a header: whatever else a page has sent along is dropped. */
const printableAscii = (text: string): string =>
  text
    .replace(/[^ -~]+/g, '')
    .replace(/\s{2,}/g, ' ')
    .trim();

/** An extra header gives way to one of the same name, in whatever case. */
export function mergeRequestHeaders(own: Headers, extra: Headers): Headers {
  const merged: Headers = {};
  const names = new Set<string>();
  for (const [name, value] of [...Object.entries(own), ...Object.entries(extra)]) {
    const clean = printableAscii(value);
    if (!clean || names.has(name.toLowerCase())) continue;
    names.add(name.toLowerCase());
    merged[name] = clean;
  }
  return merged;
}
