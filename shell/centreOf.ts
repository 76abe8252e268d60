import type { Point, ShellWindow, ShellWindows, Size } from './types';

/** Where a window of this size lies in the middle above another one. */
export function centreOf({ bounds }: ShellWindow, { width, height }: Size): Point {
  return {
    x: Math.round(bounds.x + (bounds.width - width) / 2),
    y: Math.round(bounds.y + (bounds.height - height) / 2),
  };
}

/** Above the one that somebody works in. Nobody may have got to that yet, or another program has the focus. */
export function centreOfClient(windows: ShellWindows, size: Size): Point | undefined {
  const below = windows.focused() ?? windows.all().find(({ visible }) => visible);
  return below && centreOf(below, size);
}
