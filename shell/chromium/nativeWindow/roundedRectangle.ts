import type { Rectangle } from '../../types';

/** A window can be cut to nothing but rectangles: each row of pixels in a corner is one. */
export function roundedRectangle({ x, y, width, height }: Rectangle, radius: number): Rectangle[] {
  const rows = Math.min(Math.round(radius), Math.floor(height / 2), Math.floor(width / 2));
  const corners = Array.from({ length: rows }, (_, row) => {
    const toCentre = rows - row - 0.5;
    const inset = Math.round(rows - Math.sqrt(rows ** 2 - toCentre ** 2));
    const strip = { x: x + inset, width: width - 2 * inset, height: 1 };
    return [
      { ...strip, y: y + row },
      { ...strip, y: y + height - 1 - row },
    ];
  });
  return [{ x, y: y + rows, width, height: height - 2 * rows }, ...corners.flat()].filter(
    part => part.height,
  );
}
