/** Bytes of a file: the first, and the first after them. */
export interface Range {
  start: number;
  end: number;
}

export const bytesOf = (ranges: Range[]) => ranges.reduce((bytes, { start, end }) => bytes + end - start, 0);

/** The beginning of a range, of so many bytes and the rest of their last block, and what is left. */
export function cutAfter({ start, end }: Range, bytes: number, blockSize: number): [Range, Range?] {
  const border = Math.ceil((start + bytes) / blockSize) * blockSize;
  if (border >= end) return [{ start, end }];
  return [
    { start, end: border },
    { start: border, end },
  ];
}

/** Cuts ranges at the borders of blocks until there is one for each of `count` connections, all about as long. */
export function shareOut(ranges: Range[], count: number, blockSize: number): Range[] {
  if (ranges.every(({ start, end }) => end - start <= blockSize)) return ranges;
  const shares = ranges.map(range => {
    const first = Math.floor(range.start / blockSize);
    return { range, first, blocks: Math.ceil(range.end / blockSize) - first, parts: 1 };
  });
  for (let parts = shares.length; parts && parts < count; parts++) {
    const longest = shares.reduce((a, b) => (b.blocks / b.parts > a.blocks / a.parts ? b : a));
    if (longest.blocks <= longest.parts) break;
    longest.parts++;
  }
  return shares.flatMap(({ range, first, blocks, parts }) => {
    const border = (part: number) => (first + Math.floor((blocks * part) / parts)) * blockSize;
    return Array.from({ length: parts }, (_, part) => ({
      start: part ? border(part) : range.start,
      end: part < parts - 1 ? border(part + 1) : range.end,
    }));
  });
}

/**
 * Where another connection may take over what is left of a range, or undefined when that isn't worth a request.
 * The block that has begun stays where it is.
 */
export function halfWay({ start, end }: Range, blockSize: number): number | undefined {
  const first = Math.ceil(start / blockSize);
  const blocks = Math.ceil(end / blockSize) - first;
  return blocks >= 2 ? (first + Math.floor(blocks / 2)) * blockSize : undefined;
}
