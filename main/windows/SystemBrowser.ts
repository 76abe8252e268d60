import type { Language } from '../../common/settings';
import type { ShellDesktop, ShellDialogs, ShellPage } from '../../shell/types';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('browser');

/** Opens links in the system's browser, whichever window they were clicked in. */
export class SystemBrowser {
  private isTelling = false;

  constructor(
    private readonly needs: { desktop: ShellDesktop; dialogs: ShellDialogs; language(): Language },
  ) {}

  /** Only web addresses; any other is left alone. */
  open(url: string): void {
    if (!/^https?:\/\//i.test(url)) return;
    this.needs.desktop.openExternal(url).catch(error => {
      log.error('opening the system browser failed:', error);
      void this.tell();
    });
  }

  /** No page opens windows of its own: what it wants to show comes here. */
  takeNewWindowsOf(page: ShellPage): void {
    page.windowWanted.on(url => this.open(url));
  }

  /** Many links can fail at once, and one window says it for all. */
  private async tell(): Promise<void> {
    if (this.isTelling) return;
    this.isTelling = true;
    const { message, button } = texts[this.needs.language()];
    await this.needs.dialogs.message({ type: 'error', message, buttons: [button] }).catch(() => {});
    this.isTelling = false;
  }
}

const texts: Record<Language, { message: string; button: string }> = {
  'zh-CN': { message: '无法打开链接，请检查系统的默认浏览器', button: '确定' },
  'en-US': { message: "The link can't be opened. Check your system's default browser.", button: 'OK' },
};
