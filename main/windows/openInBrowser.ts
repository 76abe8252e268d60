import type { ShellDesktop, ShellPage } from '../../shell/types';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('browser');

/** Hands a web address to the system browser; any other address is left alone. */
export function openInBrowser(desktop: ShellDesktop, url: string): void {
  if (!/^https?:\/\//i.test(url)) return;
  desktop.openExternal(url).catch(error => log.error('opening the system browser failed:', error));
}

/** No page opens windows of its own: what it wants to show goes to the system browser. */
export function sendNewWindowsToBrowser(desktop: ShellDesktop, page: ShellPage): void {
  page.windowWanted.on(url => openInBrowser(desktop, url));
}
