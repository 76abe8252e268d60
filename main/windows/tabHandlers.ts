import { channels } from '../../bridge/channels';
import type { TabEvent } from '../../common/bridgeRecords';
import type { Stop } from '../../shell/signal';
import type { ShellPage, ShellWindow } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { stopAll } from '../bridge/stopAll';
import { createMainLogger } from '../log/logger';
import { bringWindowToFront } from './bringWindowToFront';
import type { TabManager } from './TabManager';

const log = createMainLogger('tabs');

interface TabHandlerNeeds {
  registry: BridgeRegistry;
  window: ShellWindow;
  tabs: TabManager;
  tabBar: ShellPage;
}

/** Serves the tab operations of one main window. */
export function registerTabHandlers({ registry, window, tabs, tabBar }: TabHandlerNeeds): Stop {
  const tell = (event: TabEvent) => registry.push(tabBar, channels.tab.eventBroadcast, event);

  /** Does something to the tabs, tells the bar, and then which tab is shown when that has changed. */
  const change = (act: () => void, event: TabEvent) => {
    const before = tabs.getActiveTabId();
    act();
    tell(event);
    const tabId = tabs.getActiveTabId();
    if (tabId !== null && tabId !== before) tell({ type: 'activated', tabId });
  };

  return stopAll([
    registry.listen(channels.tab.setBarVisible, (_page, visible) => tabs.setBarVisible(Boolean(visible))),

    registry.listen(channels.tab.refresh, () => {
      const page = tabs.getActiveTabPage();
      log.info(`[tab.refresh] for page ${page?.id ?? null}`);
      if (page) registry.push(page, channels.tab.refresh);
    }),

    registry.listen(channels.tab.switch, (_page, id) => {
      const tabId = String(id);
      tabs.switchTab(tabId);
      tell({ type: 'activated', tabId });
    }),

    registry.handle(channels.tab.create, (_page, tab) => {
      const { tabId, url, title } = Object(tab);
      if (!isTabAddress(url)) throw new Error(`Forbidden URL: ${url}`);
      if (typeof tabId !== 'string' || !/^[a-z0-9-]+$/.test(tabId))
        throw new Error(`Invalid tabId: ${tabId}`);
      const added = { tabId, url, title: String(title ?? '') };
      const open = () => {
        tabs.createTab(added.tabId, added.url, added.title);
        tabs.switchTab(added.tabId);
      };
      change(open, { type: 'added', ...added });
      return { success: true as const };
    }),

    registry.listen(channels.tab.close, (_page, id) => {
      const tabId = String(id);
      change(() => tabs.closeTab(tabId), { type: 'removed', tabId });
    }),

    registry.handle(channels.tab.list, () => tabs.getTabList()),

    registry.listen(channels.tab.navigate, (_page, route) => {
      const page = tabs.getActiveTabPage();
      if (!page || typeof route !== 'string') return;
      registry.push(page, channels.tab.navigate, route);
      // Another window may have led here, and this one may be hidden.
      bringWindowToFront(window);
    }),
  ]);
}

function isTabAddress(url: unknown): url is string {
  if (typeof url !== 'string' || !URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  if (protocol === 'http:') return hostname === 'localhost' || hostname === '127.0.0.1';
  return protocol === 'app:' || protocol === 'file:';
}
