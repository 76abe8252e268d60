import type { WebWindowRequest } from '../../common/bridgeRecords';
import type { Shell, ShellWindow } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { createPageWindow, focusOpenWindow } from './createPageWindow';
import type { SystemBrowser } from './SystemBrowser';
import { withoutQuery } from './withoutQuery';

const log = createMainLogger('window:web');

/** Windows for outside pages, which get no bridge. One window a key. */
export class WebWindows {
  private readonly open = new Map<string, ShellWindow>();

  constructor(private readonly needs: { shell: Shell; browser: SystemBrowser; icon: string }) {}

  openWebWindow({ url, title = 'Harbel', width = 800, height = 680, key = url }: WebWindowRequest): void {
    if (!URL.canParse(url)) {
      log.warn('[openWebWindow] 非法 URL，忽略:', withoutQuery(url));
      return;
    }
    const { protocol } = new URL(url);
    if (protocol !== 'http:' && protocol !== 'https:') {
      log.warn('[openWebWindow] 协议不在白名单，忽略:', protocol);
      return;
    }
    const existing = this.open.get(key);
    if (existing && !existing.destroyed) {
      focusOpenWindow(existing);
      return;
    }
    const { shell, browser, icon } = this.needs;
    const { window, page } = createPageWindow(shell.windows, {
      content: 'outside',
      width,
      height,
      title,
      background: '#FFFFFF',
      icon,
    });
    this.open.set(key, window);
    window.closed.once(() => {
      if (this.open.get(key) === window) this.open.delete(key);
    });
    browser.takeNewWindowsOf(page);
    page.loadFailed.on(failure => {
      const address = withoutQuery(failure.url);
      log.error(`[openWebWindow] 加载失败 code=${failure.code} desc=${failure.description} url=${address}`);
    });
    page.load(url);
    log.info(`[openWebWindow] 打开独立窗口: ${withoutQuery(url)}`);
  }
}
