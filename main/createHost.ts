import path from 'node:path';
import { HashThreads } from '../engine';
import type { Shell } from '../shell/types';
import { CredentialStore } from './account/CredentialStore';
import { DeviceIdStore } from './account/DeviceIdStore';
import { MachineIdentity } from './account/MachineIdentity';
import { MachineSeal } from './account/MachineSeal';
import { BridgeRegistry } from './bridge/registry';
import { DirectoryCache } from './diskCache/DirectoryCache';
import { BrowserFailures } from './lifecycle/BrowserFailures';
import { DeepLinks } from './lifecycle/DeepLinks';
import { GracefulQuit } from './lifecycle/GracefulQuit';
import { QuitByHand } from './lifecycle/QuitByHand';
import { StartupTrace } from './lifecycle/StartupTrace';
import { settledWithin } from './lifecycle/settledWithin';
import { isDevelopment } from './log/development';
import { createMainLogger } from './log/logger';
import { LogExporter } from './logExport/LogExporter';
import { LogFiles } from './logExport/LogFiles';
import { connectMonitor } from './monitor/connectMonitor';
import type { Monitor } from './monitor/Monitor';
import { MonitorStart } from './monitor/MonitorStart';
import { TransferLifecycleLock } from './monitor/TransferLifecycleLock';
import { EditStorage } from './nativeOpen/EditStorage';
import { NativeEdit } from './nativeOpen/NativeEdit';
import { OpenHelper } from './nativeOpen/programs/OpenHelper';
import { SafeBoxCopies } from './nativeOpen/SafeBoxCopies';
import { createNetDiag } from './netdiag/createNetDiag';
import { registerNetDiagHandlers } from './netdiag/netDiagHandlers';
import { isServiceOnline } from './network/isServiceOnline';
import { PictureCaching } from './network/PictureCaching';
import { PictureStore } from './network/PictureStore';
import { SessionProxy } from './network/SessionProxy';
import { WebRequestProxy } from './network/WebRequestProxy';
import { buildOf, iconOf, type ShellPlace } from './openShell';
import { NativePlayer } from './player/NativePlayer';
import { buildPlayerLoginInfo } from './player/playerLogin';
import { playerPlaceOf } from './player/playerPlace';
import { registerBridgeHandlers } from './registerBridgeHandlers';
import { SettingsStore } from './settings/SettingsStore';
import { AccountSignals } from './signIn/AccountSignals';
import { createSignIn } from './signIn/createSignIn';
import { restoreSignInCookies } from './signIn/signInCookies';
import { AppStorage } from './storage/AppStorage';
import { createTransfers } from './transfer/createTransfers';
import { TransferRecoveryCoordinator } from './transfer/TransferRecoveryCoordinator';
import { createUpdates } from './update/createUpdates';
import { createWindows } from './windows/createWindows';
import { PageAddresses } from './windows/PageAddresses';
import { pageColours } from './windows/pageColours';
import { SystemBrowser } from './windows/SystemBrowser';

const log = createMainLogger('main');
/** So long a quit waits for a collector. */
const longestReportMs = 1000;

export interface HostOptions extends Pick<ShellPlace, 'application' | 'userData'> {
  shell: Shell;
  logFolder: string;
  monitor: Monitor;
}

export type Host = ReturnType<typeof createHost>;

/** Makes the objects of the host process and hands them to each other. Nothing has started yet. */
export function createHost({ shell, application, userData, logFolder, monitor }: HostOptions) {
  const trace = new StartupTrace();
  const { installation, config } = buildOf(application);
  const inApplication = (name: string) => path.join(application, name);
  const resources = inApplication('resources');
  const icon = iconOf(application);
  const pages = new PageAddresses(inApplication('renderer'), process.env.VD_PAGE_SERVER);
  const registry = new BridgeRegistry();

  const deviceId = new DeviceIdStore(userData);
  const machine = new MachineIdentity(() => deviceId.loadOrCreateDeviceId());
  const seal = new MachineSeal({ machine, userData, secret: process.env.VD_CREDENTIAL_SECRET ?? '' });
  const credentials = new CredentialStore(seal, userData);
  const settings = new SettingsStore({
    userData,
    downloadsFolder: shell.app.folder('downloads'),
    seal,
  });
  const theme = () => settings.getTheme();
  const frameColour = () => pageColours[theme()].frame;
  const directoryCache = new DirectoryCache(path.join(userData, 'disk.db'));
  const deepLinks = new DeepLinks({ app: shell.app, registry, args: process.argv.slice(2) });
  const webRequests = new WebRequestProxy({
    session: shell.session,
    config,
    loadCredential: () => credentials.loadCredential(),
    isDevelopment,
  });

  const appStorage = new AppStorage(userData);
  const hashThreads = new HashThreads();
  const editStorage = new EditStorage(userData, hashThreads);
  const isOnline = () => isServiceOnline(shell.system, config.siteAddress);
  const transfers = createTransfers({
    app: shell.app,
    system: shell.system,
    registry,
    settings,
    monitor,
    hashThreads,
    isOnline,
    journalOwner: () => ({ uid: credentials.loadCredential()?.uid, storage: appStorage.database }),
    rememberEditPath: file => editStorage.folders.rememberEditPath(file),
  });
  const { engines, transferMembership, downloadStartQueue } = transfers;
  const recovery = new TransferRecoveryCoordinator({
    app: shell.app,
    getAppStorage: () => appStorage.database,
    getUid: () => credentials.loadCredential()?.uid,
  });
  const nativeEdit = new NativeEdit({
    storage: editStorage,
    shell,
    registry,
    pages,
    credentials,
    engines,
    membership: transferMembership,
    recovery,
    language: () => settings.getLanguage(),
  });
  const safeBoxCopies = new SafeBoxCopies({
    folder: path.join(userData, 'safeOpen'),
    registry,
    engines,
    membership: transferMembership,
    openHelper: new OpenHelper({ ...shell, language: () => settings.getLanguage() }),
  });
  const player = new NativePlayer({
    findPlace: () => playerPlaceOf({ application, userData, program: config.playerProgram }),
    loginInfo: () => buildPlayerLoginInfo(credentials.loadCredential()),
  });
  const lifecycleLock = new TransferLifecycleLock(userData);

  const giveBrowserCookies = () => {
    const credential = credentials.loadCredential();
    if (!credential) return;
    restoreSignInCookies(shell.session, config, credential).catch(error =>
      log.warn("the account's cookies are missing:", error),
    );
  };
  const netDiag = createNetDiag({
    shell,
    config,
    settings,
    credentials,
    webRequests,
    engines,
    membership: transferMembership,
    userData,
  });
  const { speedTests } = netDiag;

  const account = new AccountSignals();
  account.began.on(uid => {
    monitor.setMonitorUid(uid);
    engines.setContext({ uin: uid });
    giveBrowserCookies();
  });
  account.ended.on(() => {
    monitor.setMonitorUid('');
    void speedTests.stopAll();
    transfers.endAccount();
    nativeEdit.disposeNativeEdit();
    safeBoxCopies.removeAll();
    player.destroy();
    engines.clearTransferSdkContext();
    directoryCache.reset();
    webRequests.forgetSessionToken();
    shell.session
      .clearCookies()
      .catch(error => log.error('[startAccountSwitch] 清除 session 数据失败:', error));
  });

  const quit = new GracefulQuit(shell.app, {
    isBusy: () => speedTests.isRunning,
    begin() {
      void speedTests.stopAll();
      downloadStartQueue.beginQuit();
      engines.beginTransferSdkClose();
      recovery.beginQuit();
    },
    async shutdown() {
      const [isConfirmed] = await Promise.all([
        engines.shutdownTransferSdk(),
        speedTests.stopAll(),
        settledWithin(webRequests.reportsSent(), longestReportMs),
      ]);
      return isConfirmed;
    },
    checkpointSaved: () => recovery.finishQuit(),
  });
  const updates = createUpdates({
    shell,
    registry,
    config,
    credentials,
    deviceId,
    settings,
    quit,
    installation,
    icon,
    lookFolder: path.join(resources, 'look'),
    theme,
    frameColour,
  });
  const { upgradeService } = updates;
  const monitorStart = new MonitorStart({
    monitor,
    credentials,
    trace,
    isQuitting: () => quit.isQuitting(),
    connect: uid =>
      connectMonitor(uid, {
        session: shell.session,
        config,
        application,
        version: __APP_VERSION__,
        isDevelopment,
      }),
  });

  const browser = new SystemBrowser({
    desktop: shell.desktop,
    dialogs: shell.dialogs,
    language: () => settings.getLanguage(),
  });
  const quitByHand = new QuitByHand({
    shell,
    quit,
    appStorage,
    language: () => settings.getLanguage(),
  });
  const ownPages = { shell, browser, registry, pages, icon, frameColour };
  const windows = createWindows({
    ...ownPages,
    config,
    resources,
    theme,
    trace,
    quit,
    deepLinks,
    recovery,
    upgradeService,
    settings,
    player,
    logExporter: new LogExporter(shell, new LogFiles(logFolder)),
    quitByHand,
    // The account switch needs the main window, which needs to know of it.
    isSwitchingAccount: () => accountSwitch.isSwitching(),
    startAccountSwitch: () => accountSwitch.startAccountSwitch(),
  });
  const { mainWindow, notificationPopup, openStartupWindow } = windows;
  const { signIn, yelkSignInWindow, accountSwitch } = createSignIn({
    ...ownPages,
    config,
    credentials,
    settings,
    account,
    mainWindow,
  });
  const sessionProxy = new SessionProxy(shell.session);

  const pictureCaching = new PictureCaching({
    store: new PictureStore(path.join(userData, 'pictures')),
    config,
  });
  return {
    userData,
    config,
    shell,
    registry,
    trace,
    deviceId,
    credentials,
    settings,
    appStorage,
    editStorage,
    directoryCache,
    deepLinks,
    sessionProxy,
    engines,
    recovery,
    lifecycleLock,
    safeBoxCopies,
    monitor,
    monitorStart,
    quit,
    pictureCaching,
    browserFailures: new BrowserFailures({
      app: shell.app,
      userData,
      notificationPopup,
      isQuitting: () => quit.isQuitting(),
      language: () => settings.getLanguage(),
    }),
    upgradeService,
    runVersionGuard: updates.runVersionGuard,
    openStartupWindow,
    mainWindow,
    notificationPopup,
    signIn,
    accountSwitch,
    giveBrowserCookies,
    /** Serves pages all that is bound to no window. */
    serveBridge(): void {
      registerBridgeHandlers({
        ...transfers,
        ...updates,
        ...windows,
        signIn,
        yelkSignInWindow,
        accountSwitch,
        userData,
        config,
        isDevelopment,
        shell,
        registry,
        credentials,
        settings,
        appStorage,
        editStorage,
        directoryCache,
        webRequests,
        pictureCaching,
        isOnline,
        sessionProxy,
        recovery,
        lifecycleLock,
        quitByHand,
        nativeEdit,
        safeBoxCopies,
        monitor,
        account,
      });
      registerNetDiagHandlers({
        ...netDiag,
        registry,
        shell,
        config,
        userData,
        account,
        netDiagWindow: windows.netDiagWindow,
      });
    },
    /** Ends what would outlive a quit. */
    endWork(): void {
      nativeEdit.disposeNativeEdit();
      player.destroy();
      directoryCache.close();
      engines.destroyTransferSdk();
      safeBoxCopies.removeAll();
      windows.tray.destroyTray();
    },
  };
}
