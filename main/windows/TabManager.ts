import type { TabInfo } from '../../common/bridgeRecords';
import { HostFailure } from '../../common/hostFailure';
import type { ShellPage, ShellView, ShellWindow } from '../../shell/types';
import { onDevToolsKey, toggleDevTools } from './devToolsKey';
import { guardNavigation } from './guardNavigation';
import type { PageAddresses } from './PageAddresses';
import type { SystemBrowser } from './SystemBrowser';

const maxTabs = 12;
const hiddenFrameRate = 1;
const shownFrameRate = 60;

interface Tab extends TabInfo {
  view: ShellView;
}

/** The tabs of one main window, and the bar above them. */
export class TabManager {
  static readonly tabBarHeight = 44;

  private readonly tabs = new Map<string, Tab>();
  private zoomFactor = 1;
  private activeTabId: string | null = null;
  private devToolsShortcut = false;
  private tabBarView: ShellView | null = null;

  constructor(
    private readonly window: ShellWindow,
    private readonly needs: { browser: SystemBrowser; pages: PageAddresses },
  ) {}

  setTabBarView(view: ShellView): void {
    this.tabBarView = view;
  }

  setBarVisible(visible: boolean): void {
    const bar = this.tabBarView;
    if (!bar || bar.page.destroyed || this.window.destroyed) return;
    bar.setVisible(visible);
    if (!visible) return;
    bar.raise();
    this.layOutBar(bar);
  }

  /** Opens a tab without showing it. */
  createTab(tabId: string, url: string, title: string): void {
    if (this.tabs.size >= maxTabs) throw new HostFailure('tabs/full', { count: maxTabs });
    if (this.tabs.has(tabId)) throw new HostFailure('tabs/exists', { tab: tabId });
    // Another local file could command the host if it got the bridge.
    const content = this.needs.pages.isOwn(url) ? 'own' : 'outside';
    const view = this.window.addView({ content, place: 'bottom' });
    guardNavigation(this.needs.browser, view.page);
    this.needs.browser.takeNewWindowsOf(view.page);
    // The dialog that hid the bar is gone with its page.
    view.page.navigated.on(() => {
      if (this.activeTabId === tabId && this.tabBarView?.visible === false) this.setBarVisible(true);
    });
    this.layOutTab(view);
    view.setVisible(false);
    view.page.zoom = this.zoomFactor;
    view.page.load(url);
    if (this.devToolsShortcut) this.attachDevToolsShortcut(view.page);
    this.tabs.set(tabId, { tabId, url, title, view });
  }

  /** Nothing changes when no such tab is open. */
  switchTab(tabId: string): void {
    const tab = this.tabs.get(tabId);
    if (!tab) return;
    const shown = this.activeTab();
    shown?.view.setVisible(false);
    shown?.view.page.setFrameRate(hiddenFrameRate);
    tab.view.setVisible(true);
    tab.view.page.setFrameRate(shownFrameRate);
    tab.view.page.focus();
    this.activeTabId = tabId;
  }

  /** Closing the shown tab shows the newest of the others. */
  closeTab(tabId: string): void {
    const tab = this.tabs.get(tabId);
    if (!tab) return;
    tab.view.remove();
    this.tabs.delete(tabId);
    if (this.activeTabId !== tabId) return;
    this.activeTabId = null;
    const newest = [...this.tabs.keys()].at(-1);
    if (newest !== undefined) this.switchTab(newest);
  }

  /** Of all tabs. */
  get zoom(): number {
    return this.zoomFactor;
  }

  set zoom(factor: number) {
    this.zoomFactor = factor;
    for (const page of this.getAllTabPages()) page.zoom = factor;
  }

  /** In the order of their creation. */
  getTabList(): TabInfo[] {
    return [...this.tabs.values()].map(({ tabId, title, url }) => ({ tabId, title, url }));
  }

  destroyAll(): void {
    for (const { view } of this.tabs.values()) if (!view.page.destroyed) view.remove();
    this.forgetAll();
  }

  /** Each page may still save what it has to. */
  closeAll(): void {
    for (const page of this.getAllTabPages()) page.closeAfterUnload();
    this.forgetAll();
  }

  getAllTabPages(): ShellPage[] {
    return [...this.tabs.values()].map(({ view }) => view.page);
  }

  getActiveTabId(): string | null {
    return this.activeTabId;
  }

  getActiveTabPage(): ShellPage | null {
    return this.activeTab()?.view.page ?? null;
  }

  toggleActiveDevTools(): void {
    const page = this.getActiveTabPage();
    if (page) toggleDevTools(page);
  }

  enableDevToolsShortcut(): void {
    if (this.devToolsShortcut) return;
    this.devToolsShortcut = true;
    for (const page of this.getAllTabPages()) this.attachDevToolsShortcut(page);
  }

  /** Whichever page has the key, the shown tab's tools open. */
  attachDevToolsShortcut(page: ShellPage): void {
    onDevToolsKey(page, () => this.toggleActiveDevTools());
  }

  onResize(): void {
    for (const { view } of this.tabs.values()) this.layOutTab(view);
    if (this.tabBarView) this.layOutBar(this.tabBarView);
  }

  private forgetAll(): void {
    this.tabs.clear();
    this.activeTabId = null;
  }

  private activeTab(): Tab | undefined {
    return this.activeTabId === null ? undefined : this.tabs.get(this.activeTabId);
  }

  private layOutTab(view: ShellView): void {
    const { width, height } = this.window.contentSize;
    view.setBounds({ x: 0, y: 0, width, height: height + 4 });
  }

  private layOutBar(bar: ShellView): void {
    bar.setBounds({ x: 0, y: 0, width: this.window.contentSize.width, height: TabManager.tabBarHeight });
  }
}
