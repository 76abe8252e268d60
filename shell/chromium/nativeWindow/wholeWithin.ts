import type { Rectangle } from '../../types';

/** How far a window's frame reaches around its content. */
export interface Edges {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** What a window may fill of an area; its frame takes the rest. */
export function roomIn({ x, y, width, height }: Rectangle, { left, right, top, bottom }: Edges): Rectangle {
  return { x: x + left, y: y + top, width: width - left - right, height: height - top - bottom };
}

/** The place nearest to the wanted one at which the window lies in the room; smaller if it must be. */
export function wholeWithin(room: Rectangle, wanted: Rectangle): Rectangle {
  const place = (start: number, length: number, at: number, wantedLength: number) => {
    const fitting = Math.min(wantedLength, length);
    return [Math.max(start, Math.min(at, start + length - fitting)), fitting] as const;
  };
  const [x, width] = place(room.x, room.width, wanted.x, wanted.width);
  const [y, height] = place(room.y, room.height, wanted.y, wanted.height);
  return { x, y, width, height };
}
