import type { Config } from '../../common/config';
import type { Shell, ShellWindow } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import { createPageWindow } from '../windows/createPageWindow';
import { guardNavigationByHost, isOnHosts } from '../windows/guardNavigation';
import type { SystemBrowser } from '../windows/SystemBrowser';
import type { CredentialKeeper } from './CredentialKeeper';
import { isSiteAddress, isYelkConnectAddress } from './signInAddresses';
import { awaitCredentialCookies } from './signInCookies';

const log = createMainLogger('ipc:yelkLogin');
const redirectMs = 500;

/** The provider's page leaves room for a title above its sign-in box. */
const style = 'html { scrollbar-width: none } body { margin-top: -50px }';

/** Signs in with Yelk alone, in a window of its own. There is one at most. */
export class YelkSignInWindow {
  private window?: ShellWindow;

  constructor(
    private readonly needs: {
      shell: Shell;
      browser: SystemBrowser;
      keeper: CredentialKeeper;
      config: Config;
      icon: string;
    },
  ) {}

  /** `currentHandOver` is asked after the sign-in: whom it is for may have changed since the window opened. */
  openYelkLogin(address: string, currentHandOver: () => (() => void) | null): void {
    const { shell, browser, keeper, config, icon } = this.needs;
    const hosts = [config.yelkDomain, config.webDomain];
    if (!isOnHosts(address, hosts)) throw new Error('This is no address of the Yelk sign-in');
    log.info('[openYelkLogin] 打开 Yelk 登录窗口');
    this.closeYelkLoginWindow();
    const { window, page } = createPageWindow(shell.windows, {
      content: 'outside',
      width: 540,
      height: 420,
      resizable: false,
      maximizable: false,
      fullScreenable: false,
      title: 'Yelk登录',
      background: '#FFFFFF',
      icon,
    });
    this.window = window;
    window.closed.once(() => {
      if (this.window === window) this.window = undefined;
    });
    guardNavigationByHost(browser, page, hosts);
    page.documentReady.on(() => page.addStyle(style));

    let isDone = false;
    const extractAndComplete = async (trigger: string) => {
      const isOver = () => isDone || window.destroyed;
      if (isOver()) return;
      const credential = await awaitCredentialCookies(shell.session, config.siteAddress, {
        isOver,
        retries: text => log.info(`[extractAndComplete] cookie 未就绪(${trigger})，${text}`),
      });
      if (isOver()) return;
      if (!credential) {
        log.warn('[extractAndComplete] 重试 5 次仍未取到凭证，放弃');
        return;
      }
      isDone = true;
      log.info('[extractAndComplete] 凭证提取成功，关闭窗口');
      const isKept = await keeper.keep(credential, window);
      window.close();
      if (isKept) currentHandOver()?.();
    };
    const extract = (trigger: string) =>
      void extractAndComplete(trigger).catch(error => log.error('[extractAndComplete] 提取失败:', error));

    let hasConnected = false;
    const look = (url: string, trigger: string) => {
      if (isYelkConnectAddress(url, config)) {
        hasConnected = true;
        extract(trigger);
      } else if (hasConnected && isSiteAddress(url, config)) extract(`${trigger}-landing`);
    };
    page.navigated.on(url => look(url, 'did-navigate'));
    page.loaded.on(() => look(page.url, 'did-finish-load'));
    window.watchNavigations({
      onRequest(url) {
        if (!isYelkConnectAddress(url, config)) return;
        hasConnected = true;
        setTimeout(extract, redirectMs, 'will-redirect');
      },
      onResponse() {},
    });
    page.load(address);
  }

  closeYelkLoginWindow(): void {
    this.window?.close();
    this.window = undefined;
  }
}
