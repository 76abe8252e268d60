/** A piece of a list with sections, as wide as the list: a heading, or rows or cards that stand beside each other. */
export interface ListLine {
  key: string;
  /** In pixels. */
  height: number;
  /** None in a heading. */
  rowCount: number;
}

/** Where the lines of a list lie. */
export interface LineLayout {
  lines: readonly ListLine[];
  /** In pixels from the first line; one more than there are lines, for the end of the last. */
  tops: readonly number[];
  /** How many rows lie above each line. */
  rowsAbove: readonly number[];
}

export function layOutLines(lines: readonly ListLine[]): LineLayout {
  const sums = (of: (line: ListLine) => number) => {
    const sums = [0];
    for (const line of lines) sums.push(sums.at(-1)! + of(line));
    return sums;
  };
  return { lines, tops: sums(line => line.height), rowsAbove: sums(line => line.rowCount) };
}

/** The last place whose number isn't above the given one; the numbers go up. */
function placeOf(numbers: readonly number[], number: number): number {
  let [low, high] = [0, numbers.length - 1];
  while (low < high) {
    const middle = Math.ceil((low + high) / 2);
    if (numbers[middle]! <= number) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** The lines between two heights: from the first to the one behind the last. */
export function linesBetween({ lines, tops }: LineLayout, top: number, bottom: number) {
  const start = Math.min(placeOf(tops, Math.max(top, 0)), lines.length);
  return { start, end: Math.min(placeOf(tops, Math.max(bottom, 0)) + 1, lines.length) };
}

export const lineOfRow = ({ rowsAbove }: LineLayout, row: number): number => placeOf(rowsAbove, row);

/**
 * How far to scroll so that the topmost line stays where it is on the screen, or the next one that is still there, when
 * a list has changed.
 */
export function shiftAfterChange(before: LineLayout, now: LineLayout, scrollTop: number): number {
  if (scrollTop <= 0) return 0;
  const places = new Map(now.lines.map(({ key }, place) => [key, place]));
  for (let at = linesBetween(before, scrollTop, scrollTop).start; at < before.lines.length; at += 1) {
    const place = places.get(before.lines[at]!.key);
    if (place !== undefined) return now.tops[place]! - before.tops[at]!;
  }
  return 0;
}
