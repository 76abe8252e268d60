import type { Config } from '../../common/config';
import type { Theme } from '../../common/settings';
import type { Shell } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { DeviceIdStore } from '../account/DeviceIdStore';
import type { BridgeRegistry } from '../bridge/registry';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import type { QuitByHand } from '../lifecycle/QuitByHand';
import type { SettingsStore } from '../settings/SettingsStore';
import { MandatoryUpdate } from './MandatoryUpdate';
import { OptionalUpdate } from './OptionalUpdate';
import { showMandatoryUpdateWindow } from './showMandatoryUpdateWindow';
import { UpgradeService } from './UpgradeService';
import { registerUpdateHandlers } from './updateHandlers';
import type { Installation } from './updater/Installation';
import { Updater } from './updater/Updater';
import { VersionFolder } from './VersionFolder';
import { createVersionGuard } from './versionGuard';

interface UpdatesNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  config: Config;
  credentials: CredentialStore;
  deviceId: DeviceIdStore;
  settings: SettingsStore;
  quit: GracefulQuit;
  quitByHand: QuitByHand;
  installation: Installation | undefined;
  icon: string;
  lookFolder: string;
  theme(): Theme;
  frameColour(): string;
}

/** Joins what keeps the client up to date. */
export function createUpdates(needs: UpdatesNeeds) {
  const { shell, config, installation } = needs;
  const { app } = shell;
  const userData = app.folder('userData');
  const versionFolder = new VersionFolder({ userData, version: app.version });
  const updater = new Updater({ ...shell, userData, installation, trustedHosts: config.updateHosts });
  const runVersionGuard = createVersionGuard({ ...needs, versionFolder });
  const shared = { ...needs, app, updater, versionFolder, runVersionGuard };
  const mandatory = new MandatoryUpdate({
    ...shared,
    showWindow: options => showMandatoryUpdateWindow(needs, options),
  });
  const optionalUpdate = new OptionalUpdate({ ...shared, mandatory });
  const upgradeService = new UpgradeService({ ...shared, mandatory, optionalUpdate });
  return {
    runVersionGuard,
    optionalUpdate,
    upgradeService,
    serve: () => registerUpdateHandlers({ ...needs, optionalUpdate, upgradeService }),
  };
}
