import type { ShellWindow } from '../../shell/types';

export function bringWindowToFront(window: ShellWindow): void {
  if (window.destroyed) return;
  if (window.minimized) window.restore();
  if (!window.visible) window.show();
  window.focus();
  if (process.platform === 'win32') window.moveToTop();
}
