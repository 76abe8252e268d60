import type { Channel } from '../../bridge/channel';
import type { Shell, WindowOptions } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createPageWindow, focusOpenWindow, type PageWindow } from './createPageWindow';
import { guardNavigation } from './guardNavigation';
import type { PageAddresses, PageName } from './PageAddresses';
import type { SystemBrowser } from './SystemBrowser';

interface SingleWindowNeeds {
  shell: Shell;
  browser: SystemBrowser;
  registry: BridgeRegistry;
  pages: PageAddresses;
  icon: string;
  frameColour(): string;
}

/** The window of one of the client's own pages, of which there is one at most. */
export class SingleWindow {
  private current: PageWindow | null = null;

  constructor(
    private readonly needs: SingleWindowNeeds,
    private readonly name: PageName,
    private readonly options: Omit<WindowOptions, 'content' | 'background' | 'icon'>,
  ) {}

  /** Answers false when it was open already; then the page hears nothing of the query. */
  open(query?: Record<string, string>): boolean {
    if (this.current && !this.current.window.destroyed) {
      focusOpenWindow(this.current.window);
      return false;
    }
    this.current = this.create(query);
    return true;
  }

  push<Args extends unknown[]>(channel: Channel<'push', Args>, ...args: Args): void {
    if (this.current) this.needs.registry.push(this.current.page, channel, ...args);
  }

  private create(query?: Record<string, string>): PageWindow {
    const { shell, browser, pages, icon, frameColour } = this.needs;
    const created = createPageWindow(shell.windows, {
      ...this.options,
      content: 'own',
      background: frameColour(),
      icon,
    });
    created.window.closed.once(() => {
      if (this.current === created) this.current = null;
    });
    guardNavigation(browser, created.page);
    browser.takeNewWindowsOf(created.page);
    created.page.load(pages.of(this.name, query));
    return created;
  }
}
