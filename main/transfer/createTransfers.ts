import type { Config } from '../../common/config';
import { download, type HashThreads, upload } from '../../engine';
import type { ShellApp, ShellSystem } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { Monitor } from '../monitor/Monitor';
import type { SettingsStore } from '../settings/SettingsStore';
import { DownloadStartQueue } from './DownloadStartQueue';
import { DownloadService } from './download/DownloadService';
import {
  allDownloadTargets,
  forgetDownloadTargets,
  type JournalOwner,
  openDownloadTargetJournal,
} from './download/openDownloadTargetJournal';
import { PageDownloads } from './download/PageDownloads';
import { registerDownloadHandlers } from './downloadHandlers';
import { ProxyClient } from './http/ProxyClient';
import { TransferBroadcast } from './TransferBroadcast';
import { TransferMembership } from './TransferMembership';
import { TransferPowerSave } from './TransferPowerSave';
import { TransferSdkManager } from './TransferSdkManager';
import { registerTransferCancelHandlers } from './transferCancelHandlers';
import { PageUploads } from './upload/PageUploads';
import { UploadService } from './upload/UploadService';
import { registerUploadHandlers } from './uploadHandlers';

interface TransfersNeeds {
  app: Pick<ShellApp, 'pageGone' | 'version'>;
  system: Pick<ShellSystem, 'blockSuspension' | 'proxyFor'>;
  registry: BridgeRegistry;
  settings: Pick<SettingsStore, 'getTransfer' | 'getDownloadPath'>;
  monitor: Monitor;
  hashThreads: HashThreads;
  config: Pick<Config, 'webDomain' | 'storageHosts'>;
  isOnline(): boolean;
  /** Whose downloads are noted down, and where. */
  journalOwner(): JournalOwner;
  /** An edited copy goes up. */
  rememberEditPath(file: string): void;
}

/** All that moves files for pages: the engines with what guards, orders and remembers their tasks. */
export function createTransfers(needs: TransfersNeeds) {
  const { app, system, registry, settings, monitor, hashThreads, config, isOnline } = needs;
  const { version } = app;
  const domains = [config.webDomain, ...config.storageHosts];
  const powerSave = new TransferPowerSave(system, () => settings.getTransfer().preventSleep);
  const transferMembership = new TransferMembership();
  const engines = new TransferSdkManager({
    settings,
    powerSave,
    createUploadService: pool =>
      new UploadService({ engine: upload(hashThreads), monitor, version, ...pool }),
    createDownloadService: pool =>
      new DownloadService({
        engine: download(hashThreads),
        hashThreads,
        proxyClient: new ProxyClient({ version, domains, systemProxy: url => system.proxyFor(url) }),
        monitor,
        isOnline,
        version,
        ...pool,
      }),
  });
  const account = { membership: transferMembership, powerSave };
  const downloads = new PageDownloads({
    ...account,
    engines,
    broadcast: new TransferBroadcast(registry),
    settings,
    openJournal: (taskId, sourceFileId) =>
      openDownloadTargetJournal(needs.journalOwner(), taskId, sourceFileId),
    forgetTargets: taskIds =>
      forgetDownloadTargets(needs.journalOwner(), taskIds, (taskId, target) =>
        engines.discardLeftovers(taskId, target),
      ),
  });
  const uploads = new PageUploads({
    ...account,
    engines,
    broadcast: new TransferBroadcast(registry),
    rememberEditPath: needs.rememberEditPath,
  });
  const downloadStartQueue = new DownloadStartQueue({ app, stop: taskId => downloads.stop(taskId) });
  /** Nothing of the account goes on. */
  const endAccount = () => {
    downloadStartQueue.reset();
    downloads.stopAll();
    uploads.stopAll();
  };
  const served = { registry, monitor, engines, transferMembership, downloads, uploads, downloadStartQueue };
  return {
    engines,
    transferMembership,
    downloads,
    uploads,
    downloadStartQueue,
    endAccount,
    /** Nobody will know of any transfer. What was half loaded leaves the disk, whoever's it is. */
    async discardTransfers(): Promise<void> {
      const { uid = '', storage } = needs.journalOwner();
      endAccount();
      // Else pages would start the next ones.
      engines.clearTransferSdkContext();
      await engines.getDownloadService().discardAll(storage ? allDownloadTargets(storage) : []);
      engines.setContext({ uin: uid });
    },
    serve(): void {
      registerDownloadHandlers(served);
      registerUploadHandlers(served);
      registerTransferCancelHandlers(served);
    },
  };
}
