import path from 'node:path';
import { HashThreads } from '../engine';
import type { Shell } from '../shell/types';
import { openAccountFiles } from './account/openAccountFiles';
import { BridgeRegistry } from './bridge/registry';
import { registerRetiredHandlers } from './bridge/retiredHandlers';
import { DirectoryCache } from './diskCache/DirectoryCache';
import { serveDiskCache } from './diskCache/serveDiskCache';
import { BrowserFailures } from './lifecycle/BrowserFailures';
import { createQuit } from './lifecycle/createQuit';
import { DeepLinks } from './lifecycle/DeepLinks';
import { StartupTrace } from './lifecycle/StartupTrace';
import { serveLocalFiles } from './localFiles/serveLocalFiles';
import { LogExporter } from './logExport/LogExporter';
import { LogFiles } from './logExport/LogFiles';
import type { Monitor } from './monitor/Monitor';
import { MonitorStart } from './monitor/MonitorStart';
import { TransferLifecycleLock } from './monitor/TransferLifecycleLock';
import { registerClipboardHandlers } from './native/clipboard/clipboardHandlers';
import { createNativeOpen } from './nativeOpen/createNativeOpen';
import { EditStorage } from './nativeOpen/EditStorage';
import { createNetDiag } from './netdiag/createNetDiag';
import { createNetwork } from './network/createNetwork';
import { buildOf, iconOf, type ShellPlace } from './openShell';
import { NativePlayer } from './player/NativePlayer';
import { buildPlayerLoginInfo } from './player/playerLogin';
import { playerPlaceOf } from './player/playerPlace';
import { SettingsStore } from './settings/SettingsStore';
import { serveSettings } from './settings/serveSettings';
import { AccountSignals } from './signIn/AccountSignals';
import { createSignIn } from './signIn/createSignIn';
import { AppStorage } from './storage/AppStorage';
import { createTransfers } from './transfer/createTransfers';
import { TransferRecoveryCoordinator } from './transfer/TransferRecoveryCoordinator';
import { createUpdates } from './update/createUpdates';
import { createWindows } from './windows/createWindows';
import { PageAddresses } from './windows/PageAddresses';
import { pageColours } from './windows/pageColours';
import { SystemBrowser } from './windows/SystemBrowser';

export interface HostOptions extends Pick<ShellPlace, 'application' | 'userData'> {
  shell: Shell;
  logFolder: string;
  monitor: Monitor;
}

export type Host = ReturnType<typeof createHost>;

/** Makes the rooms of the host process and hands them to each other. Nothing has started yet. */
export function createHost({ shell, application, userData, logFolder, monitor }: HostOptions) {
  const { app, system, desktop, dialogs } = shell;
  const { installation, config } = buildOf(application);
  const registry = new BridgeRegistry();
  const account = new AccountSignals();
  const { deviceId, seal, credentials } = openAccountFiles(userData);
  const settings = new SettingsStore({ userData, downloadsFolder: app.folder('downloads'), seal });
  const appStorage = new AppStorage(userData);
  const directoryCache = new DirectoryCache(path.join(userData, 'disk.db'));
  const language = () => settings.getLanguage();
  const theme = () => settings.getTheme();
  const getUid = () => credentials.loadCredential()?.uid;

  const resources = path.join(application, 'resources');
  /** What every room may need. */
  const shared = {
    shell,
    application,
    userData,
    config,
    registry,
    account,
    monitor,
    deviceId,
    credentials,
    settings,
    appStorage,
    trace: new StartupTrace(),
    pages: new PageAddresses(path.join(application, 'renderer'), process.env.VD_PAGE_SERVER),
    browser: new SystemBrowser({ desktop, dialogs, language }),
    deepLinks: new DeepLinks({ app, registry, args: process.argv.slice(2) }),
    icon: iconOf(application),
    language,
    theme,
    frameColour: () => pageColours[theme()].frame,
  };

  const network = createNetwork(shared);
  const { webRequests, collectorPost } = network;
  const hashThreads = new HashThreads();
  const editStorage = new EditStorage(userData, hashThreads);
  const transfers = createTransfers({
    ...shared,
    app,
    system,
    hashThreads,
    isOnline: network.isOnline,
    journalOwner: () => ({ uid: getUid(), storage: appStorage.database }),
    rememberEditPath: file => editStorage.folders.rememberEditPath(file),
  });
  const { engines, transferMembership: membership, downloadStartQueue } = transfers;
  const recovery = new TransferRecoveryCoordinator({
    app,
    getAppStorage: () => appStorage.database,
    getUid,
  });
  const lifecycleLock = new TransferLifecycleLock(userData);
  const nativeOpen = createNativeOpen({ ...shared, storage: editStorage, engines, membership, recovery });
  const { nativeEdit, safeBoxCopies } = nativeOpen;
  const player = new NativePlayer({
    findPlace: () => playerPlaceOf({ application, userData, program: config.playerProgram }),
    loginInfo: () => buildPlayerLoginInfo(credentials.loadCredential()),
  });
  const netDiag = createNetDiag({ ...shared, webRequests, engines, membership });
  const { speedTests } = netDiag;

  const { quit, quitByHand } = createQuit({
    ...shared,
    speedTests,
    downloadStartQueue,
    engines,
    recovery,
    webRequests,
    collectorPost,
  });
  const updates = createUpdates({
    ...shared,
    quit,
    quitByHand,
    installation,
    lookFolder: path.join(resources, 'look'),
  });
  const { upgradeService, runVersionGuard } = updates;
  const windows = createWindows({
    ...shared,
    resources,
    quit,
    quitByHand,
    recovery,
    upgradeService,
    player,
    logExporter: new LogExporter(shell, new LogFiles(logFolder)),
    // The account switch needs the main window, which needs to know of it.
    isSwitchingAccount: () => accountSwitch.isSwitching(),
    startAccountSwitch() {
      // A switch closes all windows, and without the window of a mandatory update the client ends.
      if (!upgradeService.isMandatoryUpdatePending()) accountSwitch.startAccountSwitch();
    },
  });
  const { mainWindow, settingsWindow, notificationPopup } = windows;
  const signingIn = createSignIn({ ...shared, webRequests, mainWindow });
  const { accountSwitch } = signingIn;

  account.began.on(uid => {
    monitor.setMonitorUid(uid);
    engines.setContext({ uin: uid });
  });
  account.ended.on(() => {
    monitor.setMonitorUid('');
    transfers.endAccount();
    nativeEdit.disposeNativeEdit();
    safeBoxCopies.removeAll();
    player.destroy();
    engines.clearTransferSdkContext();
    directoryCache.reset();
    network.endAccount();
  });

  return {
    ...shared,
    network,
    directoryCache,
    engines,
    recovery,
    lifecycleLock,
    editStorage,
    safeBoxCopies,
    quit,
    upgradeService,
    runVersionGuard,
    tray: windows.tray,
    mainWindow,
    notificationPopup,
    openStartupWindow: windows.openStartupWindow,
    signIn: signingIn.signIn,
    accountSwitch,
    giveBrowserCookies: signingIn.giveBrowserCookies,
    monitorStart: new MonitorStart({ ...shared, quit }),
    browserFailures: new BrowserFailures({ ...shared, app, notificationPopup, quit }),
    /** Serves pages all that is bound to no window. */
    serveBridge(): void {
      for (const room of [network, transfers, nativeOpen, updates, windows, signingIn]) room.serve();
      netDiag.serve(windows.netDiagWindow);
      serveLocalFiles({ ...shared, engines });
      registerClipboardHandlers(shared);
      serveDiskCache({ registry, directoryCache, accountSwitch });
      const { sessionProxy } = network;
      const { discardTransfers } = transfers;
      serveSettings({
        ...shared,
        engines,
        sessionProxy,
        settingsWindow,
        directoryCache,
        lifecycleLock,
        quitByHand,
        discardTransfers,
      });
      registerRetiredHandlers(shared);
    },
    /** Ends what would outlive a quit. */
    endWork(): void {
      nativeEdit.disposeNativeEdit();
      player.destroy();
      directoryCache.close();
      engines.destroyTransferSdk();
      safeBoxCopies.removeAll();
    },
  };
}
