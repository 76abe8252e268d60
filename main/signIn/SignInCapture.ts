import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import { Signal } from '../../shell/signal';
import type { ShellPage, ShellSession, ShellWindow } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { PageWindow } from '../windows/createPageWindow';
import type { CredentialKeeper } from './CredentialKeeper';
import { type CapturedCredential, parseCredentialCookies, parseCredentialFromUrl } from './credentialParsers';
import { isYelkConnectAddress } from './signInAddresses';
import { awaitCredentialCookies } from './signInCookies';

const log = createMainLogger('authInterceptor');

/**
 * Takes the credential out of a sign-in and saves it. The sign-in happens between the provider and the service; its
 * result shows in an address, in cookies, or in the word of the sign-in page. Whichever comes first ends it.
 */
export class SignInCapture {
  private readonly toldComplete = new Signal<[page: ShellPage, result: unknown]>();

  constructor(
    private readonly needs: {
      registry: BridgeRegistry;
      session: ShellSession;
      keeper: CredentialKeeper;
      config: Config;
    },
  ) {
    needs.registry.listen(channels.auth.loginComplete, (page, result) =>
      this.toldComplete.emit(page, result),
    );
  }

  /** Calls back once, when a sign-in in this window has ended. */
  installAuthInterceptor(signIn: PageWindow, completed: () => void): void {
    const { window, page } = signIn;
    const { session, config } = this.needs;
    let isOver = false;

    const complete = async (credential?: CapturedCredential) => {
      if (isOver) return;
      isOver = true;
      stopWatching();
      stopListening();
      if (await this.keep(credential, window)) completed();
      else if (!window.destroyed) this.startAnew(signIn, completed);
    };

    const stopWatching = window.watchNavigations({
      onRequest(url) {
        const credential = parseCredentialFromUrl(url, config);
        if (credential) void complete(credential);
      },
      onResponse(url, setCookies) {
        if (isOver || !isYelkConnectAddress(url, config)) return;
        const credential = parseCredentialCookies(setCookies);
        if (!credential) return;
        log.info('Yelk credential captured from yelk_connect Set-Cookie headers');
        void complete(credential);
      },
    });

    const awaitCookies = async () => {
      const credential = await awaitCredentialCookies(session, config.siteAddress, {
        isOver: () => isOver || window.destroyed,
        retries: text => log.info(`Yelk credential cookies 未就绪，${text}`),
      });
      if (isOver || window.destroyed) return;
      if (!credential)
        log.error('Yelk 登录凭证提取失败（cookie 未就绪），降级为无凭证完成，主窗口将引导重新登录');
      await complete(credential);
    };

    const stopListening = this.toldComplete.on((sender, result) => {
      if (sender !== page) return;
      stopListening();
      const { uid, uidKey, method } = Object(result);
      if (isText(uid) && isText(uidKey)) void complete({ uid, uidKey });
      else if (method === 'yelk') void awaitCookies();
      else void complete();
    });
    window.closed.once(stopListening);
  }

  /** Answers false when there is a credential that can't be saved. */
  private async keep(credential: CapturedCredential | undefined, window: ShellWindow): Promise<boolean> {
    if (!credential) {
      log.info('login complete without a credential');
      return true;
    }
    log.info('login complete, uid:', credential.uid);
    return this.needs.keeper.keep(credential, window);
  }

  /** The page has put its sign-in card away, and its last messages are still on their way. */
  private startAnew(signIn: PageWindow, completed: () => void): void {
    const { page } = signIn;
    page.navigated.once(() => this.installAuthInterceptor(signIn, completed));
    page.reload();
  }
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}
