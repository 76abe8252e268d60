const characters = new Intl.Segmenter();

/** As many whole characters of a text, from its beginning, as fit into so many bytes of UTF-8. */
export function cutToBytes(text: string, limit: number): string {
  if (bytesOf(text) <= limit) return text;
  let rest = limit;
  let end = 0;
  for (const { segment } of characters.segment(text)) {
    rest -= bytesOf(segment);
    if (rest < 0) break;
    end += segment.length;
  }
  return text.slice(0, end);
}

export function bytesOf(text: string): number {
  let bytes = 0;
  for (const character of text) {
    const code = character.codePointAt(0)!;
    bytes += code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
  }
  return bytes;
}
