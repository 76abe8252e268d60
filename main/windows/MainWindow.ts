import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import type { Theme } from '../../common/settings';
import type { Stop } from '../../shell/signal';
import type { Shell, ShellPage, ShellView, ShellWindow } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { stopAll } from '../bridge/stopAll';
import type { DeepLinks } from '../lifecycle/DeepLinks';
import type { GracefulQuit } from '../lifecycle/GracefulQuit';
import type { StartupTrace } from '../lifecycle/StartupTrace';
import { isDevelopment } from '../log/development';
import type { LogExporter } from '../logExport/LogExporter';
import { registerLogHandlers } from '../logExport/logHandlers';
import type { NativePlayer } from '../player/NativePlayer';
import { registerPlayerHandlers } from '../player/playerHandlers';
import type { SettingsStore } from '../settings/SettingsStore';
import type { TransferRecoveryCoordinator } from '../transfer/TransferRecoveryCoordinator';
import type { UpgradeService } from '../update/UpgradeService';
import { bringWindowToFront } from './bringWindowToFront';
import { buildApplicationMenu } from './buildApplicationMenu';
import { registerCloudDirPicker } from './cloudDirPicker';
import { addStartupPage, type StartupWindow } from './createStartupWindow';
import { createTabBarView } from './createTabBarView';
import { followWindow } from './followWindow';
import type { PageAddresses } from './PageAddresses';
import type { SingleWindow } from './SingleWindow';
import type { SystemBrowser } from './SystemBrowser';
import { TabManager } from './TabManager';
import type { Tray } from './Tray';
import { registerTabHandlers } from './tabHandlers';

/** A page's scripts need this long after its load until they listen to links. */
const listeningDelayMs = 500;

export interface MainWindowNeeds {
  shell: Shell;
  browser: SystemBrowser;
  config: Config;
  registry: BridgeRegistry;
  pages: PageAddresses;
  icon: string;
  theme(): Theme;
  frameColour(): string;
  trace: StartupTrace;
  quit: GracefulQuit;
  deepLinks: DeepLinks;
  recovery: TransferRecoveryCoordinator;
  upgradeService: UpgradeService;
  settings: SettingsStore;
  settingsWindow: SingleWindow;
  tray: Tray;
  player: NativePlayer;
  logExporter: LogExporter;
  isSwitchingAccount(): boolean;
  startAccountSwitch(): void;
}

/** Assembles the main window: at the start, and anew after each change of the account. */
export class MainWindow {
  private stopHandlers: Stop = () => {};
  private current?: { window: ShellWindow; tabs: TabManager; tabBarView: ShellView };

  constructor(private readonly needs: MainWindowNeeds) {}

  /** It takes the place of the window before, which closes when this one has drawn. Answers the page of the first tab. */
  openMainWindow({ previous, startup }: { previous?: ShellWindow; startup?: StartupWindow }): ShellPage {
    const { browser, registry, pages, trace, quit, recovery, settings, tray } = this.needs;
    trace.markStartup('main-window-create-start');
    startup?.adopt();
    const position = previous?.destroyed ? undefined : previous?.bounds;
    const { window, tabBarView } = createTabBarView(this.needs, { position, existing: startup?.window });
    const tabBar = tabBarView.page;
    const tabs = new TabManager(window, { browser, pages });
    tabs.setTabBarView(tabBarView);
    tabs.zoom = settings.getZoom();
    this.current = { window, tabs, tabBarView };
    this.serve(window, tabs, tabBar);

    quit.setQuitFlushPages(() => tabs.getAllTabPages());
    window.closed.once(() => {
      tabs.destroyAll();
      if (!tabBar.destroyed) tabBarView.remove();
    });

    this.buildMenu(window, tabs);
    if (isDevelopment) {
      tabs.enableDevToolsShortcut();
      tabs.attachDevToolsShortcut(tabBar);
    }

    tabs.createTab('index', pages.mainTab, 'Harbel');
    tabs.switchTab('index');
    const page = tabs.getActiveTabPage() as ShellPage;
    recovery.setOwner(page);
    const show = () => {
      startup?.dismiss();
      if (!window.destroyed && !window.visible) window.show();
      if (previous) window.replace(previous);
    };
    page.documentReady.once(() => {
      trace.markStartup('content-dom-ready');
      void page.painted().then(show, show);
    });
    page.loadFailed.once(show);
    page.loaded.once(() => trace.markStartup('content-loaded'));
    page.frameFailed.on(() => registry.push(page, channels.window.eventBroadcast, 'frame-failed'));
    this.connectLinks(window, tabs, page);
    tabBar.loaded.on(() => {
      const tabId = tabs.getActiveTabId();
      if (tabId !== null) registry.push(tabBar, channels.tab.eventBroadcast, { type: 'activated', tabId });
    });

    followWindow(window, tabs, event => registry.push(tabBar, channels.window.eventBroadcast, event));
    window.closeRequested.on(request => {
      if (quit.isQuitting() || this.needs.isSwitchingAccount()) return;
      request.hold();
      window.hide();
    });
    tray.createTray(window, this.needs.startAccountSwitch);
    return page;
  }

  /** Ends its pages, which save first, behind the start-up page. That one stays until somebody closes the window. */
  empty(): ShellWindow | undefined {
    if (!this.current || this.current.window.destroyed) return undefined;
    const { window, tabs, tabBarView } = this.current;
    const startupPage = addStartupPage(window, this.needs.shell.app.name, this.needs.theme());
    const { page } = startupPage;
    const letInput = window.blockInput();
    const end = () => {
      letInput();
      tabs.closeAll();
      tabBarView.page.closeAfterUnload();
    };
    page.loaded.once(() => {
      // The tab bar comes to the top whenever a dialog closes.
      startupPage.raise();
      void page.painted().then(end, end);
    });
    page.loadFailed.once(end);
    return window;
  }

  /** Each main window takes the operations over from the one before. */
  private serve(window: ShellWindow, tabs: TabManager, tabBar: ShellPage): void {
    const { shell, registry, logExporter } = this.needs;
    this.stopHandlers();
    this.stopHandlers = stopAll([
      registerTabHandlers({ registry, window, tabs, tabBar }),
      registerLogHandlers(registry, logExporter),
      registerPlayerHandlers(this.needs),
      registerCloudDirPicker({ registry, windows: shell.windows, window, tabs }),
    ]);
  }

  private buildMenu(window: ShellWindow, tabs: TabManager): void {
    const { registry, settings, settingsWindow, upgradeService } = this.needs;
    buildApplicationMenu(this.needs, {
      openSettings: () => settingsWindow.open(),
      checkForUpdates: () => void upgradeService.manualCheck(),
      activePage: () => tabs.getActiveTabPage(),
      refresh: page => registry.push(page, channels.tab.refresh),
      toggleDevTools: () => tabs.toggleActiveDevTools(),
      zoom(change) {
        const tenths = Math.round(10 * change(tabs.zoom));
        tabs.zoom = Math.min(Math.max(tenths, 1), 50) / 10;
        settings.setZoom(tabs.zoom);
      },
      toggleFullScreen() {
        if (window.focused) window.setFullScreen(!window.fullScreen);
      },
    });
  }

  /** Links wait until the main page listens, and then go to the shown tab. */
  private connectLinks(window: ShellWindow, tabs: TabManager, page: ShellPage): void {
    const { deepLinks } = this.needs;
    let listening = false;
    deepLinks.setMainTabSource(() => (listening ? tabs.getActiveTabPage() : null));
    // A change of the language loads it anew, and so does a crash.
    page.navigated.on(() => {
      listening = false;
    });
    page.loaded.on(() =>
      setTimeout(() => {
        listening = true;
        deepLinks.flushPendingDeepLinks();
      }, listeningDelayMs),
    );
    deepLinks.setMainWindowFocuser(() => {
      bringWindowToFront(window);
      return !window.destroyed;
    });
  }
}
