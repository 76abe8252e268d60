import { channels } from '../../bridge/channels';
import type { Shell, ShellPage } from '../../shell/types';
import { textOrNothing } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import type { WebWindows } from './WebWindows';
import { WindowDrag } from './WindowDrag';

interface WindowHandlerNeeds {
  registry: BridgeRegistry;
  shell: Shell;
  webWindows: WebWindows;
}

/** Serves the operations on the window that shows the calling page, be it in a view. */
export function registerWindowHandlers({ registry, shell, webWindows }: WindowHandlerNeeds): void {
  const windowOf = (page: ShellPage) => shell.windows.of(page) ?? shell.windows.focused();

  registry.handle(channels.window.minimize, page => windowOf(page)?.minimize());
  registry.handle(channels.window.maximize, page => windowOf(page)?.maximize());
  registry.handle(channels.window.unmaximize, page => windowOf(page)?.unmaximize());
  registry.handle(channels.window.close, page => windowOf(page)?.close());
  registry.listen(channels.window.forgetSelection, page => windowOf(page)?.forgetSelection());
  registry.handle(channels.window.isMaximized, page => windowOf(page)?.maximized ?? false);
  registry.handle(channels.window.openWebWindow, (_page, request) => {
    const { url, title, width, height, key } = Object(request);
    if (typeof url !== 'string') return;
    webWindows.openWebWindow({
      url,
      title: textOrNothing(title),
      width: length(width),
      height: length(height),
      key: textOrNothing(key),
    });
  });

  // Elsewhere the window manager draws the title bar and moves the window.
  if (process.platform !== 'win32') return;
  const drag = new WindowDrag(shell.system);
  registry.listen(channels.window.startDragging, (page, x, y) => {
    const window = windowOf(page);
    if (window) drag.start(window, { x: Number(x), y: Number(y) });
  });
  registry.listen(channels.window.stopDragging, () => drag.stop());
}

const length = (value: unknown) => (Number.isFinite(value) && Number(value) > 0 ? Number(value) : undefined);
