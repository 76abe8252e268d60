import { channels } from '../../bridge/channels';
import type { Point, Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { isDevelopment } from '../log/development';
import { createPageWindow, type PageWindow } from '../windows/createPageWindow';
import { onDevToolsKey, toggleDevTools } from '../windows/devToolsKey';
import type { PageAddresses } from '../windows/PageAddresses';
import type { SystemBrowser } from '../windows/SystemBrowser';

export interface SignInWindowNeeds {
  shell: Shell;
  browser: SystemBrowser;
  registry: BridgeRegistry;
  pages: PageAddresses;
  icon: string;
  frameColour(): string;
}

/** It has no navigation guard: signing in leads through pages of other providers. */
export function createSignInWindow(
  { shell, browser, registry, pages, icon, frameColour }: SignInWindowNeeds,
  position?: Point,
): PageWindow {
  const created = createPageWindow(shell.windows, {
    content: 'own',
    width: 1280,
    height: 800,
    minimum: { width: 960, height: 600 },
    position,
    title: 'Harbel',
    background: frameColour(),
    icon,
  });
  const { window, page } = created;
  window.maximizedChanged.on(maximized =>
    registry.push(page, channels.window.eventBroadcast, maximized ? 'maximize' : 'unmaximize'),
  );
  const tellFailure = () => registry.push(page, channels.window.eventBroadcast, 'frame-failed');
  page.frameFailed.on(tellFailure);
  window.watchNavigations({
    onRequest() {},
    // A service in trouble may send words of its own, and they lead nowhere. A provider's page can do without its frames.
    onResponse: (_url, _setCookies, status, isInner) => status >= 500 && !isInner && tellFailure(),
  });
  browser.takeNewWindowsOf(page);
  if (isDevelopment) onDevToolsKey(page, () => toggleDevTools(page));
  page.load(pages.of('login'));
  if (isDevelopment && pages.fromServer) page.openDevTools();
  return created;
}
