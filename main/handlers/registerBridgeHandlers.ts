import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { WebWindows } from '../windows/WebWindows';
import { openExternal } from './openExternal';
import { registerWindowHandlers } from './windowHandlers';

export interface BridgeHandlerNeeds {
  registry: BridgeRegistry;
  shell: Shell;
  webWindows: WebWindows;
}

/** Serves the operations that are bound to no window, once, at start. */
export function registerBridgeHandlers(needs: BridgeHandlerNeeds): void {
  const { registry, shell } = needs;
  registerWindowHandlers(needs);
  registry.handle(channels.shell.openExternal, (_page, url) => openExternal(shell.desktop, url));
}
