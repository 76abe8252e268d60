import { channels, deepLinkChannel } from '../../bridge/channels';
import type { DeepLinkEvent } from '../../common/deepLink';
import type { ShellApp, ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('deepLinks');

const scheme = 'harbel';
const anyDownloadMs = 2000;
const sameShareMs = 10_000;
const mostShareKeys = 1000;

/** Links from the browser into the client, and the way to its main window. */
export class DeepLinks {
  private source: () => ShellPage | null = () => null;
  private focuser: () => boolean = () => false;
  private homePending = false;
  /** Only the newest link waits. */
  private linkPending: string | null = null;
  private lastDownload = Number.NEGATIVE_INFINITY;
  private readonly shareKeys = new Map<string, number>();

  constructor(private readonly needs: { app: ShellApp; registry: BridgeRegistry; args: string[] }) {}

  registerDeepLinks(): void {
    const { app, args } = this.needs;
    app
      .registerUrlScheme(scheme)
      .catch(error => log.error('[deepLinks] the browser cannot hand over links:', error));
    app.addressOpened.on(address => this.handleDeepLink(address));
    const handleLinkIn = (found: string[]) => {
      const link = found.find(arg => arg.startsWith(`${scheme}://`));
      if (link) this.handleDeepLink(link);
    };
    app.secondLaunch.on(handleLinkIn);
    handleLinkIn(args);
  }

  handleDeepLink(address: string): void {
    if (isRecentActivity(address)) {
      this.navigateMainTabHome();
    } else if (!this.isRepeatedDownloadLink(address)) {
      this.linkPending = address;
      this.deliverLink();
    }
  }

  /** Browsers and impatient people send one link several times. */
  isRepeatedDownloadLink(address: string): boolean {
    const { action, params } = parseDeepLink(address);
    if (action !== 'download') return false;
    const now = performance.now();
    if (now - this.lastDownload <= anyDownloadMs) return true;
    const { share_key: shareKey } = params;
    if (shareKey && now - (this.shareKeys.get(shareKey) ?? Number.NEGATIVE_INFINITY) <= sameShareMs)
      return true;
    this.lastDownload = now;
    if (shareKey) {
      if (this.shareKeys.size > mostShareKeys) this.shareKeys.clear();
      this.shareKeys.set(shareKey, now);
    }
    return false;
  }

  navigateMainTabHome(): void {
    const page = this.mainPage();
    this.homePending = !page;
    if (page) this.needs.registry.push(page, channels.tab.navigate, '/');
  }

  /** The page that gets the links; null while there is none that listens. */
  setMainTabSource(source: () => ShellPage | null): void {
    this.source = source;
    this.flushPendingDeepLinks();
  }

  flushPendingDeepLinks(): void {
    if (this.homePending) this.navigateMainTabHome();
    this.deliverLink();
  }

  setMainWindowFocuser(focuser: () => boolean): void {
    this.focuser = focuser;
  }

  /** Answers false when there is no main window. */
  focusMainWindow(): boolean {
    return this.focuser();
  }

  private mainPage(): ShellPage | null {
    const page = this.source();
    return page && !page.destroyed ? page : null;
  }

  private deliverLink(): void {
    const page = this.mainPage();
    if (!page || this.linkPending === null) return;
    this.needs.registry.push(page, deepLinkChannel, parseDeepLink(this.linkPending));
    this.linkPending = null;
  }
}

export function parseDeepLink(url: string): DeepLinkEvent {
  if (!URL.canParse(url)) return { url, action: 'unknown', params: {} };
  const { host, searchParams } = new URL(url);
  const action = host === 'download' || host === 'playVideo' ? host : 'unknown';
  return { url, action, params: Object.fromEntries(searchParams) };
}

function isRecentActivity(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { host, pathname } = new URL(address);
  return host === 'action' && pathname.replace(/^\/+/, '') === 'recentfeeds';
}
