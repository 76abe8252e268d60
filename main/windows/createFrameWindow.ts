import type { Point, ShellWindow, ShellWindows } from '../../shell/types';

/** The hidden window that the start-up page and then the main window's views fill. */
export function createFrameWindow(windows: ShellWindows, icon: string, position?: Point): ShellWindow {
  return windows.create({
    content: 'frame',
    width: 1280,
    height: 800,
    minimum: { width: 960, height: 600 },
    position,
    title: 'Harbel',
    background: '#F2F6FE',
    icon,
  });
}
