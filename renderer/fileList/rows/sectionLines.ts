import type { RowIds } from './useRowSelection';

/** A piece of a list with sections, as wide as the list: a heading, or rows or cards in as many lines as they need. */
export interface ListLine {
  key: string;
  /** In pixels; with several rows, that of each of their lines. */
  height: number;
  /** None in a heading. */
  rowCount: number;
}

/** Where the pieces of a list lie, and their rows. */
export interface LineLayout {
  lines: readonly ListLine[];
  rows: RowIds;
  /** So many cards stand beside each other. */
  columns: number;
  /** In pixels from the first piece; one more than there are pieces, for the end of the last. */
  tops: readonly number[];
  /** How many rows lie above each piece. */
  rowsAbove: readonly number[];
  /** And in how many lines. */
  rowLinesAbove: readonly number[];
}

export function layOutLines(lines: readonly ListLine[], rows: RowIds, columns = 1): LineLayout {
  const tops = [0];
  const rowsAbove = [0];
  const rowLinesAbove = [0];
  lines.forEach(({ height, rowCount }, place) => {
    const rowLines = Math.ceil(rowCount / columns);
    tops.push(tops[place]! + height * (rowLines || 1));
    rowsAbove.push(rowsAbove[place]! + rowCount);
    rowLinesAbove.push(rowLinesAbove[place]! + rowLines);
  });
  return { lines, rows, columns, tops, rowsAbove, rowLinesAbove };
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

/** The pieces between two heights: from the first to the one behind the last. */
export function linesBetween({ lines, tops }: LineLayout, top: number, bottom: number) {
  const start = Math.min(placeOf(tops, Math.max(top, 0)), lines.length);
  return { start, end: Math.min(placeOf(tops, Math.max(bottom, 0)) + 1, lines.length) };
}

/** The rows whose lines meet the band between two heights. */
export function rowsBetween(layout: LineLayout, top: number, bottom: number) {
  const { lines, columns, tops, rowsAbove } = layout;
  const rowAt = (height: number, round: (lines: number) => number) => {
    const place = placeOf(tops, Math.max(height, 0));
    const line = lines[place];
    if (!line) return rowsAbove.at(-1)!;
    const above = round(Math.max(height - tops[place]!, 0) / line.height) * columns;
    return rowsAbove[place]! + Math.min(above, line.rowCount);
  };
  return { start: rowAt(top, Math.floor), end: rowAt(bottom, lines => Math.floor(lines) + 1) };
}

export const lineOfRow = ({ rowsAbove }: LineLayout, row: number): number => placeOf(rowsAbove, row);

/** Where the line of a row or card lies. */
export function placeOfRow(layout: LineLayout, row: number): { top: number; bottom: number } {
  const { lines, columns, tops, rowsAbove } = layout;
  const line = lineOfRow(layout, row);
  const { height } = lines[line]!;
  const top = tops[line]! + Math.floor((row - rowsAbove[line]!) / columns) * height;
  return { top, bottom: top + height };
}

/** The row so many lines further down, as near below as there is one. */
export function rowBelow(layout: LineLayout, row: number, by: number): number {
  const { lines, columns, rowsAbove, rowLinesAbove } = layout;
  const from = lineOfRow(layout, row);
  const inLine = row - rowsAbove[from]!;
  const target = rowLinesAbove[from]! + Math.floor(inLine / columns) + by;
  if (target < 0) return 0;
  if (target >= rowLinesAbove.at(-1)!) return rowsAbove.at(-1)! - 1;
  const to = placeOf(rowLinesAbove, target);
  const wished = (target - rowLinesAbove[to]!) * columns + (inLine % columns);
  return rowsAbove[to]! + Math.min(wished, lines[to]!.rowCount - 1);
}

/**
 * How far to scroll so that the topmost heading or row stays where it is on the screen, or the next one that is still
 * there, when a list has changed. Where all rows in view are folded away, their heading takes their place.
 */
export function shiftAfterChange(
  before: LineLayout,
  now: LineLayout,
  { scrollTop, clientHeight }: Pick<Element, 'scrollTop' | 'clientHeight'>,
): number {
  if (scrollTop <= 0 || !before.lines.length) return 0;
  const topmost = Math.min(linesBetween(before, scrollTop, scrollTop).start, before.lines.length - 1);
  let heading = topmost;
  while (heading > 0 && before.lines[heading]!.rowCount > 0) heading -= 1;
  const headingNow = now.lines.findIndex(({ key }) => key === before.lines[heading]!.key);
  if (heading === topmost && headingNow >= 0) return now.tops[headingNow]! - before.tops[heading]!;

  const { start, end } = rowsBetween(before, scrollTop, scrollTop + clientHeight);
  const seen = Array.from({ length: end - start }, (_, offset) => before.rows.idAt(start + offset));
  const found = findNear(now.rows, seen, start);
  if (found) return placeOfRow(now, found.index).top - placeOfRow(before, start + found.place).top;
  return headingNow < 0 ? 0 : now.tops[headingNow]! - scrollTop;
}

/** The first of the ids that the rows still have. It is mostly where it was, or not far from there. */
function findNear({ count, idAt }: RowIds, ids: readonly string[], start: number) {
  const places = new Map(ids.map((id, place) => [id, place]));
  let best: { place: number; index: number } | undefined;
  const look = (index: number) => {
    const place = index >= 0 && index < count ? places.get(idAt(index)) : undefined;
    if (place !== undefined && !(best && best.place <= place)) best = { place, index };
  };
  const farthest = ids.length ? Math.max(start, count - start) : 0;
  for (let distance = 0; distance <= farthest && best?.place !== 0; distance += 1) {
    look(start + distance);
    look(start - distance);
  }
  return best;
}
