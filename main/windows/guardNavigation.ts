import { isWithinDomain } from '../../common/hosts';
import type { ShellPage } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import type { SystemBrowser } from './SystemBrowser';
import { withoutQuery } from './withoutQuery';

const log = createMainLogger('security');

/**
 * Keeps a page in the folder (or on the server) of its first document. Only what the page itself starts is judged.
 * Install it before the first load.
 */
export function guardNavigation(browser: SystemBrowser, page: ShellPage): void {
  let trusted: string | undefined;
  page.navigated.once(url => {
    trusted = trustedPrefix(url);
  });
  guard(browser, page, {
    allows: url => trusted !== undefined && url.startsWith(trusted),
    name: () => trusted ?? '(none)',
  });
}

/** Keeps a page of an outside sign-in provider on that provider's hosts. */
export function guardNavigationByHost(browser: SystemBrowser, page: ShellPage, suffixes: string[]): void {
  guard(browser, page, {
    allows: url => isOnHosts(url, suffixes),
    name: () => `host-suffixes:[${suffixes.join(',')}]`,
  });
}

export function isOnHosts(url: string, suffixes: string[]): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return /^https?:$/.test(protocol) && suffixes.some(domain => isWithinDomain(hostname, domain));
}

interface Trust {
  allows(url: string): boolean;
  name(): string;
}

function guard(browser: SystemBrowser, page: ShellPage, trust: Trust): void {
  page.navigationWanted.on((navigation, url, isClicked) => {
    if (url === 'about:blank' || /^(chrome-error|devtools):\/\//.test(url) || trust.allows(url)) return;
    navigation.hold();
    log.warn(
      `[security] navigation blocked: ${withoutQuery(url)} (trusted: ${trust.name()}, page ${page.id})`,
    );
    if (isClicked) browser.open(url);
  });
}

function trustedPrefix(url: string): string | undefined {
  if (!URL.canParse(url)) return undefined;
  const { protocol, host } = new URL(url);
  if (protocol === 'http:' || protocol === 'https:') return `${protocol}//${host}/`;
  if (protocol === 'file:') return /^.*\//s.exec(withoutQuery(url))?.[0];
  return undefined;
}
