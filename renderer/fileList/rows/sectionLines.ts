import { type Box, placesUnder } from './marqueeGeometry';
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

/** What has to be drawn between two heights, and the empty space in place of what lies above and below it. */
export function partBetween(layout: LineLayout, top: number, bottom: number) {
  const { tops, rowsAbove } = layout;
  const { start, end } = linesBetween(layout, top, bottom);
  const rows = rowsBetween(layout, top, bottom);
  /** Of a piece with rows only some may be needed. `above` lie in the pieces before it. */
  const rowsOf = (line: number) => ({
    above: rowsAbove[line]!,
    start: Math.max(rows.start, rowsAbove[line]!),
    end: Math.min(rows.end, rowsAbove[line + 1]!),
  });
  const first = start < end ? rowsOf(start) : undefined;
  const last = start < end ? rowsOf(end - 1) : undefined;
  const topEdge = first && first.start < first.end ? placeOfRow(layout, first.start).top : tops[start]!;
  const bottomEdge = last && last.start < last.end ? placeOfRow(layout, last.end - 1).bottom : tops[end]!;
  return { start, end, rowsOf, topSpacer: topEdge, bottomSpacer: tops.at(-1)! - bottomEdge };
}

/** The rows or cards that a band covers, drawn or not. All begin at `left` with their first column. */
export function rowsUnder(
  layout: LineLayout,
  band: Box,
  { left, width, gap }: { left: number; width: number; gap: number },
): number[] {
  const { lines, columns, tops, rowsAbove } = layout;
  const { start, end } = linesBetween(layout, band.top, band.bottom);
  return lines.slice(start, end).flatMap(({ height, rowCount }, offset) => {
    const line = start + offset;
    const block = {
      count: rowCount,
      columns,
      left,
      top: tops[line]!,
      width,
      height: height - gap,
      columnPitch: width + gap,
      rowPitch: height,
    };
    return placesUnder(band, block).map(place => rowsAbove[line]! + place);
  });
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
