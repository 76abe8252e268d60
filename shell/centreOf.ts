import type { Point, ShellWindow, Size } from './types';

/** Where a window of this size lies in the middle above another one. */
export function centreOf({ bounds }: ShellWindow, { width, height }: Size): Point {
  return {
    x: Math.round(bounds.x + (bounds.width - width) / 2),
    y: Math.round(bounds.y + (bounds.height - height) / 2),
  };
}
