const smallestPart = 64 * 1024;

/** The first and the last byte of each part. */
export function splitRanges(size: number, parts: number): [number, number][] {
  const count = Math.max(1, Math.min(parts, Math.floor(size / smallestPart) || 1));
  const part = Math.floor(size / count);
  return Array.from({ length: count }, (_, at) => [
    at * part,
    at === count - 1 ? size - 1 : (at + 1) * part - 1,
  ]);
}
