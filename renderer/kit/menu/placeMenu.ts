export interface Position {
  x: number;
  y: number;
}

interface Size {
  width: number;
  height: number;
}

/** The distances that a menu keeps from the right and the lower edge of the window. */
export const menuMargin = { right: 4, bottom: 12 };

/** Moves a menu that would leave the window back into it. */
export function placeMenu({ x, y }: Position, menu: Size, window: Size): Position {
  const left = x + menu.width > window.width ? window.width - menu.width - menuMargin.right : x;
  const top =
    y + menu.height > window.height - menuMargin.bottom ? window.height - menu.height - menuMargin.bottom : y;
  return { x: left < 0 ? 4 : left, y: top < 0 ? 4 : top };
}
