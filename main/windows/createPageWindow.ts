import { centreOfClient } from '../../shell/centreOf';
import type { ShellPage, ShellWindow, ShellWindows, WindowOptions } from '../../shell/types';

export interface PageWindow {
  window: ShellWindow;
  page: ShellPage;
}

/** A window of one page, above the one that somebody works in. It shows itself as soon as the page is painted. */
export function createPageWindow(
  windows: ShellWindows,
  options: WindowOptions & { content: 'own' | 'outside' },
): PageWindow {
  const window = windows.create({
    ...options,
    position: options.position ?? centreOfClient(windows, options),
  });
  window.readyToShow.once(() => window.show());
  return { window, page: window.page as ShellPage };
}

/** For a request to open a window that is open already. */
export function focusOpenWindow(window: ShellWindow): void {
  if (window.minimized) window.restore();
  window.focus();
}
