import path from 'node:path';
import type { PageTransport } from '../bridge/page/transport';
import { makeVdBridge } from '../bridge/page/vdBridge';
import { download, HashThreads, upload } from '../engine';
import { BridgeRegistry } from '../main/bridge/registry';
import { registerFileHandlers } from '../main/localFiles/fileHandlers';
import { registerFolderExpandHandlers } from '../main/localFiles/folderExpandHandlers';
import { Monitor } from '../main/monitor/Monitor';
import type { SettingsStore } from '../main/settings/SettingsStore';
import { AppStorageDatabase } from '../main/storage/AppStorageDatabase';
import { DownloadStartQueue } from '../main/transfer/DownloadStartQueue';
import { DownloadService } from '../main/transfer/download/DownloadService';
import { openDownloadTargetJournal } from '../main/transfer/download/openDownloadTargetJournal';
import { PageDownloads } from '../main/transfer/download/PageDownloads';
import { registerDownloadHandlers } from '../main/transfer/downloadHandlers';
import { TransferSession } from '../main/transfer/http/TransferSession';
import { TransferBroadcast } from '../main/transfer/TransferBroadcast';
import { TransferMembership } from '../main/transfer/TransferMembership';
import { TransferPowerSave } from '../main/transfer/TransferPowerSave';
import { TransferSdkManager } from '../main/transfer/TransferSdkManager';
import { registerTransferCancelHandlers } from '../main/transfer/transferCancelHandlers';
import { PageUploads } from '../main/transfer/upload/PageUploads';
import { UploadService } from '../main/transfer/upload/UploadService';
import { registerUploadHandlers } from '../main/transfer/uploadHandlers';
import type { PlatformAdapter } from '../renderer/foundation/platform/PlatformAdapter';
import { makeProgressBus } from '../renderer/foundation/platform/progressBus';
import { Signal } from '../shell/signal';
import type { Shell, ShellPage } from '../shell/types';

const version = '1.0.0';
const poolSize = 10;
const uid = '7';

/** The host's real transfers with one page, and no browser. `folder` keeps its journal, and gets the downloads. */
export function startTestTransferHost(folder: string) {
  const registry = new BridgeRegistry();
  const storage = new AppStorageDatabase(path.join(folder, 'storage.db'));
  const monitor = new Monitor();
  const membership = new TransferMembership();
  const powerSave = new TransferPowerSave({ blockSuspension: () => () => {} });
  const hashThreads = new HashThreads();
  const settings = {
    getDownloadPath: () => folder,
    getTransfer: () => ({ downloadPath: '', downloadParallelTasks: poolSize, uploadParallelTasks: poolSize }),
  } as unknown as SettingsStore;
  const engines = new TransferSdkManager({
    settings,
    powerSave,
    createUploadService: pool =>
      new UploadService({ engine: upload(hashThreads), monitor, version, ...pool }),
    createDownloadService: pool =>
      new DownloadService({
        engine: download(),
        hashThreads,
        session: new TransferSession({ version, systemProxy: async () => 'DIRECT' }),
        monitor,
        isOnline: () => true,
        version,
        ...pool,
      }),
  });
  engines.initTransferSdk();
  engines.setContext({ uin: uid });
  const downloads = new PageDownloads({
    engines,
    openJournal: (taskId, fileId) => openDownloadTargetJournal({ uid, storage }, taskId, fileId),
    settings,
    membership,
    broadcast: new TransferBroadcast(registry),
    powerSave,
  });
  const downloadStartQueue = new DownloadStartQueue({
    app: { pageGone: new Signal() },
    stop: taskId => downloads.stop(taskId),
  });
  const uploads = new PageUploads({
    engines,
    membership,
    broadcast: new TransferBroadcast(registry),
    powerSave,
    rememberEditPath: () => {},
  });
  const needs = { registry, engines, monitor, downloads, downloadStartQueue, uploads };
  registerDownloadHandlers({ ...needs, transferMembership: membership });
  registerUploadHandlers(needs);
  registerTransferCancelHandlers(needs);
  registerFolderExpandHandlers({ registry });
  registerFileHandlers({ registry, engines, shell: {} as Shell });

  const pushes = new Signal<[channel: string, args: unknown[]]>();
  const page = {
    id: 1,
    destroyed: false,
    navigated: new Signal<[string]>(),
    closed: new Signal(),
    push: (channel: string, ...args: unknown[]) => pushes.emit(channel, copyOf(args)),
  } as unknown as ShellPage;
  const bridge = makeVdBridge({
    request: async (channel, args) => copyOf(await registry.request(page, channel, copyOf(args))),
    send: (channel, args) => registry.send(page, channel, copyOf(args)),
    sync: (channel, args) => copyOf(registry.sync(page, channel, copyOf(args))),
    onPush: (wanted, listener) =>
      pushes.on((channel, args) => {
        if (channel === wanted) listener(...args);
      }),
  } as PageTransport);
  return {
    platform: {
      ...bridge,
      auth: { getCredential: async () => ({ uid }) },
      os: { platform: 'linux', arch: 'x64' },
      progressBus: makeProgressBus(bridge.ipc),
    } as unknown as PlatformAdapter,
    /** What the host does when the account ends. */
    endAccount() {
      downloadStartQueue.reset();
      downloads.stopAll();
      uploads.stopAll();
    },
    async stop() {
      await engines.shutdownTransferSdk();
      engines.destroyTransferSdk();
      await hashThreads.end();
      storage.close();
    },
  };
}

/** As it comes out at the other end of the bridge. */
const copyOf = <Value>(value: Value): Value =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as Value);
