import type { Point, Shell, ShellView, ShellWindow } from '../../shell/types';
import type { StartupTrace } from '../lifecycle/StartupTrace';
import { createFrameWindow } from './createFrameWindow';
import { guardNavigation } from './guardNavigation';
import type { PageAddresses } from './PageAddresses';
import type { SystemBrowser } from './SystemBrowser';
import { TabManager } from './TabManager';

interface TabBarNeeds {
  shell: Shell;
  browser: SystemBrowser;
  pages: PageAddresses;
  icon: string;
  frameColour(): string;
  trace: StartupTrace;
}

/** Puts the tab bar into the start-up window, or into a new one. */
export function createTabBarView(
  needs: TabBarNeeds,
  { position, existing }: { position?: Point; existing?: ShellWindow },
): { window: ShellWindow; tabBarView: ShellView } {
  const { browser, pages, trace } = needs;
  const window = existing ?? createFrameWindow(needs, position);
  const tabBarView = window.addView({ content: 'own', place: 'top' });
  const { page } = tabBarView;
  guardNavigation(browser, page);
  browser.takeNewWindowsOf(page);
  tabBarView.setBounds({ x: 0, y: 0, width: window.contentSize.width, height: TabManager.tabBarHeight });
  page.loaded.once(() => trace.markStartup('tab-bar-loaded'));
  page.load(pages.of('tab-bar'));
  return { window, tabBarView };
}
