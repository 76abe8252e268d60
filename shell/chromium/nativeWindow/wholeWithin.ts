import type { Rectangle, Size } from '../../types';

/** How far a window's frame reaches around its content. */
export interface Edges {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** The place nearest to the wanted one at which the window and its frame lie in the area; smaller if it must be. */
export function wholeWithin(area: Rectangle, wanted: Rectangle, frame: Edges, minimum?: Size): Rectangle {
  const place = (start: number, room: number, at: number, length: number, least = 0) => {
    const fitting = Math.max(Math.min(length, room), least);
    // When not even the least size fits, the side with the title and the buttons counts.
    return [Math.max(start, Math.min(at, start + room - fitting)), fitting] as const;
  };
  const { left, right, top, bottom } = frame;
  const [x, width] = place(area.x + left, area.width - left - right, wanted.x, wanted.width, minimum?.width);
  const [y, height] = place(
    area.y + top,
    area.height - top - bottom,
    wanted.y,
    wanted.height,
    minimum?.height,
  );
  return { x, y, width, height };
}
