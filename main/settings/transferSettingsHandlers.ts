import { channels } from '../../bridge/channels';
import type { TransferSettings } from '../../common/settings';
import type { Shell } from '../../shell/types';
import { record } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { tellPages } from '../bridge/tellPages';
import type { SettingsStore } from './SettingsStore';

interface TransferSettingsNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  settings: SettingsStore;
  engines: {
    applyDownloadSpeedLimit(settings: TransferSettings): void;
    applyUploadSpeedLimit(settings: TransferSettings): void;
    applyUploadPoolSize(): unknown;
    applyDownloadPoolSize(): Promise<unknown>;
    applyPreventSleep(): void;
  };
}

/** Serves the transfer settings; what is about running transfers acts at once. */
export function registerTransferSettingsHandlers(needs: TransferSettingsNeeds): void {
  const { registry, settings } = needs;
  let lastChange: Promise<unknown> = Promise.resolve();

  registry.handle(channels.settings.getTransfer, () => settings.getTransfer());
  registry.handle(channels.settings.setTransfer, (_page, transfer) => {
    record(transfer);
    // One after the other, or an earlier change could reach an engine last.
    const change = lastChange.then(() => changeTransferSettings(needs, transfer));
    lastChange = change.catch(() => {});
    return change;
  });
}

async function changeTransferSettings(
  { shell, registry, settings, engines }: TransferSettingsNeeds,
  transfer: TransferSettings,
): Promise<void> {
  const before = settings.getTransfer();
  const changed = (...fields: (keyof TransferSettings)[]) =>
    fields.some(field => transfer[field] !== before[field]);
  const downloadLimit = changed('downloadSpeedLimitType', 'downloadSpeedLimitValue');
  const uploadLimit = changed('uploadSpeedLimitType', 'uploadSpeedLimitValue');
  const uploadCount = changed('uploadParallelTasks');
  const downloadCount = changed('downloadParallelTasks');
  const sleep = changed('preventSleep');

  settings.setTransfer(transfer);
  if (sleep) engines.applyPreventSleep();
  if (downloadLimit) engines.applyDownloadSpeedLimit(transfer);
  if (uploadLimit) engines.applyUploadSpeedLimit(transfer);
  if (uploadCount) engines.applyUploadPoolSize();
  if (downloadCount) await engines.applyDownloadPoolSize();
  if (downloadLimit || uploadLimit || uploadCount || downloadCount) {
    tellPages({ app: shell.app, registry }, channels.settings.transferChanged, transfer);
  }
}
