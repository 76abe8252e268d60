import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { QuitByHand } from '../lifecycle/QuitByHand';

interface QuitHandlerNeeds {
  registry: BridgeRegistry;
  shell: Shell;
  quitByHand: QuitByHand;
}

/** For desktops without a tray, in whose menu people end the client elsewhere. */
export function registerQuitHandlers({ registry, shell, quitByHand }: QuitHandlerNeeds): void {
  registry.handle(channels.tray.isShown, () => shell.menus.hasTray());
  registry.handle(channels.app.quit, () => quitByHand.quit());
}
