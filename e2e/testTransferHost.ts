import path from 'node:path';
import type { PageTransport } from '../bridge/page/transport';
import { makeVdBridge } from '../bridge/page/vdBridge';
import { makeConfig } from '../common/config';
import { HashThreads } from '../engine';
import { BridgeRegistry } from '../main/bridge/registry';
import { registerFileHandlers } from '../main/localFiles/fileHandlers';
import { registerFolderExpandHandlers } from '../main/localFiles/folderExpandHandlers';
import { Monitor } from '../main/monitor/Monitor';
import type { SettingsStore } from '../main/settings/SettingsStore';
import { AppStorageDatabase } from '../main/storage/AppStorageDatabase';
import { createTransfers } from '../main/transfer/createTransfers';
import type { PlatformAdapter } from '../renderer/foundation/platform/PlatformAdapter';
import { makeProgressBus } from '../renderer/foundation/platform/progressBus';
import { Signal } from '../shell/signal';
import type { Shell, ShellPage } from '../shell/types';

const poolSize = 10;

/** The host's real transfers with one page, and no browser. `folder` keeps its journal, and gets the downloads. */
export function startTestTransferHost(folder: string) {
  const registry = new BridgeRegistry();
  const storage = new AppStorageDatabase(path.join(folder, 'storage.db'));
  const monitor = new Monitor();
  const hashThreads = new HashThreads();
  const settings = {
    getDownloadPath: () => folder,
    getTransfer: () => ({ downloadPath: '', downloadParallelTasks: poolSize, uploadParallelTasks: poolSize }),
  } as unknown as SettingsStore;
  let uid: string | undefined;
  const transfers = createTransfers({
    app: { version: '1.0.0', pageGone: new Signal() },
    system: { blockSuspension: () => () => {}, proxyFor: async () => 'DIRECT' },
    registry,
    settings,
    monitor,
    hashThreads,
    config: makeConfig(0),
    isOnline: () => true,
    journalOwner: () => ({ uid, storage }),
    rememberEditPath: () => {},
  });
  const { engines } = transfers;
  engines.initTransferSdk();
  /** What the host does when an account begins. */
  const beginAccount = () => engines.setContext({ uin: (uid = '7') });
  beginAccount();
  transfers.serve();
  registerFolderExpandHandlers({ registry, userData: path.join(folder, 'client') });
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
      os: { platform: 'linux', arch: 'x64' },
      progressBus: makeProgressBus(bridge.ipc),
    } as unknown as PlatformAdapter,
    beginAccount,
    /** And when it ends. */
    endAccount(): void {
      transfers.endAccount();
      engines.clearTransferSdkContext();
      uid = undefined;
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
