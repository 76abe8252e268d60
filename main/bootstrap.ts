import path from 'node:path';
import { channels } from '../bridge/channels';
import type { PowerEvent } from '../common/bridgeRecords';
import { noProxy } from '../common/settings';
import type { GuardDecision } from '../common/updatePolicy';
import type { ShellPage, ShellWindow } from '../shell/types';
import { tellPages } from './bridge/tellPages';
import type { Host } from './createHost';
import { logPageConsoles } from './lifecycle/logPageConsoles';
import { settledWithin } from './lifecycle/settledWithin';
import { isDevelopment } from './log/development';
import { createMainLogger, logSink } from './log/logger';
import { startCrashCapture } from './monitor/crashDumps';
import { speakLanguage } from './network/speakLanguage';
import { registerAppEvents } from './registerAppEvents';
import { removeOldDrafts } from './storage/prepareUserData';
import { registerStorageHandlers } from './storage/storageHandlers';
import { applyGuardDecision } from './update/applyGuardDecision';
import { checkLegacyWindowsClient } from './update/legacy/checkLegacyWindowsClient';
import { cleanupLegacyMacClient } from './update/legacy/cleanupLegacyMacClient';
import { legacyMachine } from './update/legacy/LegacyMachine';
import type { StartupWindow } from './windows/createStartupWindow';

const log = createMainLogger('main');

/** A quit has come before the first window. */
class StartGivenUp extends Error {}

/** Brings the client from an empty process to its first window, unless somebody quits before. */
export async function bootstrap(host: Host): Promise<void> {
  try {
    await start(host);
  } catch (error) {
    if (!(error instanceof StartGivenUp)) throw error;
  }
}

/** Each step counts on those before it. */
async function start(host: Host): Promise<void> {
  const { shell, registry, trace, credentials, settings, upgradeService, monitorStart } = host;
  const { app } = shell;
  let quitBegun = false;
  /** After a quit no window may open any more: the start ends with the step under way. */
  const step = async <Answer>(work: Answer | Promise<Answer>): Promise<Answer> => {
    const answer = await work;
    if (quitBegun) throw new StartGivenUp();
    return answer;
  };
  /** The version guard has let the start go on. */
  let mainWindowAllowed = false;
  /** Another window has taken the place of the start-up window; until then, closing it quits. */
  let startupIsOver = false;

  prepare(host);
  trace.markStartup('bootstrap-start');
  const preloadBegan = performance.now();
  const credentialPreloaded = credentials
    .preloadCredential()
    .then(() => trace.markStartup('credential-preloaded', performance.now() - preloadBegan));

  await app.whenReady();
  trace.markStartup('app-ready');
  host.network.pictureCaching.install(shell.session);
  speakLanguage(shell.session, host.config, () => settings.getLanguage());
  if (!(await app.takeSingleInstanceLock())) {
    app.quit();
    return;
  }
  removeOldDrafts(app.folder('userData'));
  host.safeBoxCopies.removeAll();

  host.quit.installGracefulQuit();
  watchProcesses(host);
  pushPowerEvents(host);
  app.willQuit.on(() => host.lifecycleLock.markCleanExit());
  registerAppEvents({
    shell,
    quit: host.quit,
    deepLinks: host.deepLinks,
    tray: host.tray,
    notificationPopup: host.notificationPopup,
    accountSwitch: host.accountSwitch,
    isMainWindowAllowed: () => mainWindowAllowed,
    openSignInWindow: signedIn => host.signIn.openSignInWindow(signedIn),
    openMainWindow: previous => host.mainWindow.openMainWindow({ previous }),
  });
  app.quitRequested.once(() => {
    quitBegun = true;
  });
  cleanUpOnQuit(host);

  await trace.timeStartupStep('app-storage-ready', () => openAppStorage(host));

  const openStartupWindow = (): StartupWindow => {
    const opened = host.openStartupWindow();
    const end = () => {
      quitBegun = true;
      if (!startupIsOver) app.quit();
    };
    // Already when the user asks for it: closing takes a moment, in which the next window could open.
    opened.window.closeRequested.once(end);
    opened.window.closed.once(end);
    return opened;
  };
  const mandatoryUpdate = upgradeService.isMandatoryUpdatePending();
  let startupWindow = credentials.hasCredential() && !mandatoryUpdate ? openStartupWindow() : undefined;
  // The client's own pages say for themselves when they are there. Other windows ask or tell something, and wait.
  shell.windows.shown.on(window => {
    if (window.content === 'outside') void upgradeService.confirmStart();
  });

  host.deepLinks.registerDeepLinks();

  await credentialPreloaded;
  const credentialAtStart = await step(
    trace.timeStartupStep('credential-restored', () => credentials.loadCredential()),
  );
  host.giveBrowserCookies();
  await step(trace.timeStartupStep('session-proxy-ready', () => applyProxy(host)));

  const captureCrashes = () =>
    trace.timeStartupStep('crash-capture-ready', () => startCrashCapture(path.join(host.userData, 'crash')));
  if (mandatoryUpdate) {
    await captureCrashes();
    await monitorStart.startMonitorOnce();
  }
  // A mandatory update may take long to come. Its window takes this one's place.
  const patience = setInterval(() => {
    if (mandatoryUpdate && !quitBegun && !shell.windows.all().length) startupWindow = openStartupWindow();
  }, 1000);
  const mayStart = await step(upgradeService.initUpgradeService().finally(() => clearInterval(patience)));
  if (!mayStart) return;
  if (mandatoryUpdate && credentialAtStart) startupWindow ??= openStartupWindow();

  const guard = startVersionGuard(host);
  await step(Promise.race([guard.policyRequestStarted, guard.outcome]));
  if (startupWindow) await step(settledWithin(Promise.race([startupWindow.shown, guard.outcome]), 500));

  if (!mandatoryUpdate) await captureCrashes();
  const machine = legacyMachine(host);
  cleanupLegacyMacClient(machine);
  void checkLegacyWindowsClient(machine);

  await trace.timeStartupStep('disk-database-ready', () => host.directoryCache.open());
  await startEngines(host, credentialAtStart?.uid);

  registry.answerSync(channels.version.getDeviceId, () => host.deviceId.loadOrCreateDeviceId());
  registry.answerSync(channels.version.getAppVersionSync, () => app.version);
  host.notificationPopup.init();
  host.serveBridge();

  const outcome = await step(guard.outcome);
  // What is said about a disabled version stands before this window.
  if (outcome.ok && outcome.decision.kind === 'disabled') await step(startupWindow?.shown);
  if (!(await step(mayGoOn(host, outcome, startupWindow?.window)))) return;
  mainWindowAllowed = true;
  trace.markStartup('version-guard-allowed');

  const isSignedIn = Boolean(credentials.loadCredential());
  // A credential that was kept may have turned out to be of no use.
  if (!isSignedIn) await step(startupWindow?.shown);
  let firstPage: ShellPage;
  if (isSignedIn) {
    startupIsOver = true;
    firstPage = host.mainWindow.openMainWindow({ startup: startupWindow });
  } else {
    firstPage = openSignIn(host, () => {
      startupIsOver = true;
      startupWindow?.window.destroy();
    });
  }
  monitorStart.scheduleMonitorStart(firstPage);
  host.browserFailures.tell();
  void upgradeService.tellFailedUpdate();
}

/** The start-up window stays until this one can be seen. */
function openSignIn({ shell, signIn, mainWindow, upgradeService }: Host, endStartup: () => void): ShellPage {
  const page = signIn.openSignInWindow(previous => {
    mainWindow.openMainWindow({ previous });
    upgradeService
      .checkForUpdates()
      .catch(error => log.error('[bootstrap] silent checkForUpdates failed:', error));
  });
  const window = shell.windows.of(page);
  window?.readyToShow.once(endStartup);
  // Somebody may close it before it has shown anything.
  window?.closed.once(endStartup);
  return page;
}

/** What has to be there before the first page. */
function prepare({ shell, registry }: Host): void {
  const { app } = shell;
  app.quitRequested.on(() => logSink.closeLogStreams());
  if (isDevelopment) logPageConsoles(app);
  app.serveCalls(registry);
}

function watchProcesses({ shell: { app }, registry, lifecycleLock, browserFailures }: Host): void {
  lifecycleLock.initOnStartup();
  lifecycleLock.serve(registry);
  browserFailures.watch();
  app.pageProcessGone.on((reason, exitCode) =>
    lifecycleLock.dumpOnProcessGone('render-process-gone', reason, exitCode),
  );
  app.childProcessGone.on((_kind, reason, exitCode) =>
    lifecycleLock.dumpOnProcessGone('child-process-gone', reason, exitCode),
  );
}

function pushPowerEvents({ shell: { app, system }, registry }: Host): void {
  const tellAll = (event: PowerEvent) => tellPages({ app, registry }, channels.diag.powerEvent, event);
  system.suspending.on(() => tellAll('suspend'));
  system.resumed.on(() => tellAll('resume'));
}

/** Before any page exists: pages read their entries while they start. */
function openAppStorage(host: Host): void {
  host.appStorage.open();
  registerStorageHandlers(host);
  host.recovery.register(host.registry);
  host.shell.app.willQuit.on(() => host.appStorage.close());
}

/** Runs only when no earlier listener has held the quit: the pages have saved by then. */
function cleanUpOnQuit({ shell, lifecycleLock, endWork }: Host): void {
  shell.app.quitRequested.on(request => {
    if (request.held) return;
    lifecycleLock.markCleanExit();
    endWork();
  });
}

/** A proxy that the browser refuses must not keep the client from starting: it goes on with the system's. */
async function applyProxy({ network: { sessionProxy }, settings }: Host): Promise<void> {
  try {
    await sessionProxy.applySessionProxy(settings.getProxy());
  } catch (error) {
    log.error('[bootstrap] the proxy of the settings cannot be used:', error);
    await sessionProxy.applySessionProxy(noProxy);
  }
}

type GuardOutcome = { ok: true; decision: GuardDecision } | { ok: false; error: unknown };

function startVersionGuard({ trace, runVersionGuard }: Host) {
  trace.markStartup('version-guard-start');
  const began = performance.now();
  const mark = (name: string) => trace.markStartup(name, performance.now() - began);
  let policyRequestIsOut = () => {};
  const policyRequestStarted = new Promise<void>(resolve => {
    policyRequestIsOut = resolve;
  });
  const outcome = runVersionGuard({ onRequestStarted: policyRequestIsOut }).then(
    (decision): GuardOutcome => {
      mark('version-policy-complete');
      return { ok: true, decision };
    },
    (error): GuardOutcome => {
      mark('version-policy-failed');
      return { ok: false, error };
    },
  );
  return { policyRequestStarted, outcome };
}

/** A guard that fails stops nobody from working. */
async function mayGoOn(host: Host, outcome: GuardOutcome, startupWindow?: ShellWindow): Promise<boolean> {
  try {
    if (!outcome.ok) throw outcome.error;
    const { decision } = outcome;
    if (decision.kind === 'disabled') await host.monitorStart.startMonitorOnce();
    if (await applyGuardDecision(decision, host.upgradeService, startupWindow)) return true;
    log.info('[bootstrap] VersionGuard 阻断登录，decision:', decision.kind);
    return false;
  } catch (error) {
    log.error('[bootstrap] VersionGuard 异常，降级放行登录:', error);
    return true;
  }
}

/** Without its engines the client still browses. */
async function startEngines({ trace, engines, settings }: Host, uid: string | undefined): Promise<void> {
  try {
    await trace.timeStartupStep('transfer-sdk-ready', () => engines.initTransferSdk());
    engines.applyProxy(settings.getProxy());
    if (uid !== undefined) engines.setContext({ uin: uid });
    log.info('[bootstrap] TransferSdk initialized');
  } catch (error) {
    log.error('[bootstrap] TransferSdk init failed:', error);
  }
}
