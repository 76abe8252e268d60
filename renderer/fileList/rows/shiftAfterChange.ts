import { type LineLayout, linesBetween, placeOfRow, rowsBetween } from './sectionLines';
import type { RowIds } from './useRowSelection';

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
