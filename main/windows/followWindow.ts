import type { WindowEvent } from '../../common/bridgeRecords';
import type { Rectangle, ShellWindow } from '../../shell/types';
import type { TabManager } from './TabManager';

/** Lays the tabs out whenever the main window changes, and tells its bar how the window stands. */
export function followWindow(
  window: ShellWindow,
  tabs: TabManager,
  tellBar: (event: WindowEvent) => void,
): void {
  let normal: Rectangle | undefined;
  const remember = () => {
    if (!window.maximized && !window.fullScreen) normal = window.bounds;
  };

  window.resized.on(() => {
    remember();
    tabs.onResize();
  });
  window.moved.on(remember);
  window.minimizedChanged.on(minimized => {
    // The restored window reports its size a moment later.
    if (!minimized) setTimeout(() => tabs.onResize(), 50);
  });
  window.maximizedChanged.on(maximized => {
    if (maximized) normal ??= { x: 0, y: 0, width: 1280, height: 800 };
    // macOS forgets where a window without a title bar was.
    else if (process.platform === 'darwin' && normal) window.setBounds(normal);
    tellBar(maximized ? 'maximize' : 'unmaximize');
  });
  window.fullScreenChanged.on(fullScreen => {
    tabs.onResize();
    tellBar(fullScreen ? 'enter-full-screen' : 'leave-full-screen');
  });
}
