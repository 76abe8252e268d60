export interface Point {
  x: number;
  y: number;
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const boxOf = (a: Point, b: Point): Box => ({
  left: Math.min(a.x, b.x),
  top: Math.min(a.y, b.y),
  right: Math.max(a.x, b.x),
  bottom: Math.max(a.y, b.y),
});

/** Rows or cards of one size, in pixels from the top of the list's content. */
export interface CardBlock {
  count: number;
  columns: number;
  left: number;
  top: number;
  width: number;
  height: number;
  /** From one card to the next beside and below it. */
  columnPitch: number;
  rowPitch: number;
}

/** Which cards of the block a band covers, whether they are drawn or not. Those that it only touches don't count. */
export function placesUnder(band: Box, block: CardBlock): number[] {
  const { count, columns, left, top, width, height, columnPitch, rowPitch } = block;
  const firstRow = Math.max(Math.floor((band.top - top - height) / rowPitch) + 1, 0);
  const endRow = Math.min(Math.ceil((band.bottom - top) / rowPitch), Math.ceil(count / columns));
  const firstColumn = Math.max(Math.floor((band.left - left - width) / columnPitch) + 1, 0);
  const endColumn = Math.min(Math.ceil((band.right - left) / columnPitch), columns);
  const places: number[] = [];
  for (let row = firstRow; row < endRow; row += 1) {
    const end = Math.min(row * columns + endColumn, count);
    for (let place = row * columns + firstColumn; place < end; place += 1) places.push(place);
  }
  return places;
}
