import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { QuitByHand } from '../lifecycle/QuitByHand';
import type { SettingsStore } from '../settings/SettingsStore';
import type { OptionalUpdate } from './OptionalUpdate';
import type { UpgradeService } from './UpgradeService';

interface UpdateHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  settings: SettingsStore;
  quitByHand: Pick<QuitByHand, 'mayEnd'>;
  upgradeService: UpgradeService;
  optionalUpdate: OptionalUpdate;
}

/** Serves the client's own updates. */
export function registerUpdateHandlers(needs: UpdateHandlerNeeds): void {
  const { shell, registry, settings, quitByHand, upgradeService, optionalUpdate } = needs;
  const { autoUpdate, app } = channels;

  registry.handle(autoUpdate.checkForUpdates, () => upgradeService.checkForUpdates());
  registry.handle(autoUpdate.downloadUpdate, () => optionalUpdate.download());
  registry.handle(autoUpdate.quitAndInstall, async () => {
    if (await quitByHand.mayEnd()) optionalUpdate.quitAndInstall();
  });
  registry.handle(autoUpdate.getCurrentVersion, () => shell.app.version);
  registry.handle(autoUpdate.getState, () => optionalUpdate.getState());
  registry.listen(autoUpdate.confirmStart, () => void upgradeService.confirmStart());

  registry.handle(app.checkUpdate, () => upgradeService.checkForUpdatesSilent());
  registry.handle(app.getAutoUpdate, () => ({ enabled: settings.getAutoUpdate() }));
  registry.handle(app.setAutoUpdate, (_page, value) => settings.setAutoUpdate(Boolean(Object(value).enable)));
}
