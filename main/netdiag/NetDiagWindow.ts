import type { Channel } from '../../bridge/channel';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createPageWindow, focusOpenWindow, type PageWindow } from '../windows/createPageWindow';
import { guardNavigation } from '../windows/guardNavigation';
import type { PageAddresses } from '../windows/PageAddresses';
import type { SystemBrowser } from '../windows/SystemBrowser';

interface NetDiagWindowNeeds {
  shell: Shell;
  browser: SystemBrowser;
  registry: BridgeRegistry;
  pages: PageAddresses;
  icon: string;
  frameColour(): string;
}

/** There is one at most. Runs go on without it. */
export class NetDiagWindow {
  private open: PageWindow | null = null;

  constructor(private readonly needs: NetDiagWindowNeeds) {}

  openNetworkDiagWindow(): void {
    if (this.open && !this.open.window.destroyed) focusOpenWindow(this.open.window);
    else this.open = this.create();
  }

  pushNetDiagEvent<Args extends unknown[]>(channel: Channel<'push', Args>, ...args: Args): void {
    if (this.open) this.needs.registry.push(this.open.page, channel, ...args);
  }

  private create(): PageWindow {
    const { shell, browser, pages, icon, frameColour } = this.needs;
    const created = createPageWindow(shell.windows, {
      content: 'own',
      width: 860,
      height: 680,
      title: '网络诊断',
      background: frameColour(),
      icon,
    });
    created.window.closed.once(() => {
      if (this.open === created) this.open = null;
    });
    guardNavigation(browser, created.page);
    browser.takeNewWindowsOf(created.page);
    created.page.load(pages.of('network-diag'));
    return created;
  }
}
