import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { openExternal } from './openExternal';

/** Opens things outside the client. */
export function registerShellHandlers({ shell, registry }: { shell: Shell; registry: BridgeRegistry }): void {
  const { desktop } = shell;
  registry.handle(channels.shell.openExternal, (_page, url) => openExternal(desktop, url));
  registry.handle(channels.shell.showItemInFolder, (_page, file) => desktop.showItemInFolder(text(file)));
  registry.handle(channels.shell.openPath, async (_page, file) => {
    await desktop.openPath(text(file));
  });
}
