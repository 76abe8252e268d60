import { channels } from '../../bridge/channels';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createPageWindow, focusOpenWindow, type PageWindow } from './createPageWindow';
import { guardNavigation } from './guardNavigation';
import type { PageAddresses } from './PageAddresses';
import type { SystemBrowser } from './SystemBrowser';

interface SettingsWindowNeeds {
  shell: Shell;
  browser: SystemBrowser;
  registry: BridgeRegistry;
  pages: PageAddresses;
  icon: string;
  frameColour(): string;
}

/** There is one settings window at most. */
export class SettingsWindow {
  private open: PageWindow | null = null;

  constructor(private readonly needs: SettingsWindowNeeds) {}

  openSettingsWindow(section?: string): void {
    if (!this.open || this.open.window.destroyed) {
      this.open = this.create(section);
      return;
    }
    focusOpenWindow(this.open.window);
    if (section) this.needs.registry.push(this.open.page, channels.settings.navigate, section);
  }

  private create(section?: string): PageWindow {
    const { shell, browser, pages, icon, frameColour } = this.needs;
    const created = createPageWindow(shell.windows, {
      content: 'own',
      width: 840,
      height: 560,
      title: '设置',
      background: frameColour(),
      icon,
      resizable: false,
      minimizable: false,
      maximizable: false,
      fullScreenable: false,
    });
    created.window.closed.once(() => {
      if (this.open === created) this.open = null;
    });
    guardNavigation(browser, created.page);
    browser.takeNewWindowsOf(created.page);
    created.page.load(pages.of('settings', section ? { section } : {}));
    return created;
  }
}
