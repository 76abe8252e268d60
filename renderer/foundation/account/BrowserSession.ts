import { AuthError, SessionExpiredError } from '../errors';
import { translate } from '../i18n/i18n';
import type { AppDispatch } from '../store/appState';
import { authActions } from './authSlice';
import type { HeldSession } from './HeldSession';
import type { SessionUser } from './records';
import type { LoginProvider } from './sessionCredential';
import type { UserInfoReply } from './UserApi';

export interface BrowserSessionOptions {
  webSession?: { getUserInfo(): Promise<UserInfoReply>; logout(): Promise<void> };
  getWebSessionKey?(): string;
  getWebLoginProvider?(): LoginProvider | null;
  onWebSessionRestored?(reply: UserInfoReply): void;
}

interface BrowserSessionNeeds {
  session: HeldSession;
  options: BrowserSessionOptions;
  dispatch: AppDispatch;
  userScopedStorage?: { setUid(uid: string): void };
  onLogout?(): void;
  switchUserScope(uin: string): void;
}

/** The session of a page in an ordinary browser, which keeps it in cookies. The desktop's pages have their host. */
export class BrowserSession {
  isLogoutRequired = false;
  private user: (SessionUser & { key: string }) | null = null;
  private pendingLogout?: Promise<void>;

  constructor(private readonly needs: BrowserSessionNeeds) {}

  /** Undefined while the site's own session has no user. */
  findUid(): string | undefined {
    if (this.user && this.user.key !== this.key()) this.expire();
    return this.user?.uin;
  }

  getLoginProvider(): LoginProvider | null | undefined {
    return this.user ? (this.needs.options.getWebLoginProvider?.() ?? null) : undefined;
  }

  /** True when the user is known already. Who was signed in under another key is forgotten. */
  isRestored(): boolean {
    if (!this.user) return false;
    if (this.user.key === this.key()) return true;
    this.reset();
    this.needs.dispatch(authActions.loggedOut());
    this.needs.session.isExpiring = false;
    return false;
  }

  async restore(
    webSession: NonNullable<BrowserSessionOptions['webSession']>,
    generation: number,
  ): Promise<boolean> {
    const { session, options, dispatch, switchUserScope } = this.needs;
    const key = this.key();
    const isCurrent = () => session.isCurrent(generation) && this.key() === key;
    try {
      const reply = await webSession.getUserInfo();
      if (!isCurrent()) return false;
      const user = { uin: reply.uin ?? '', nickname: reply.nickName, avatarUrl: reply.avatarUrl };
      this.user = { ...user, key };
      dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType: 'token' }));
      options.onWebSessionRestored?.(reply);
      switchUserScope(user.uin);
      session.tell();
      return true;
    } catch (error) {
      if (!isCurrent()) return false;
      if (error instanceof SessionExpiredError) this.expire();
      else dispatch(authActions.loginRejected(translate('无法恢复登录状态，请重新登录或重试')));
      return false;
    }
  }

  expire(): void {
    const { session, dispatch } = this.needs;
    if (session.isExpiring) return;
    session.isExpiring = true;
    this.reset();
    dispatch(authActions.sessionExpired());
  }

  logout(webSession: NonNullable<BrowserSessionOptions['webSession']>): Promise<void> {
    this.pendingLogout ??= this.logOutOf(webSession).finally(() => {
      this.pendingLogout = undefined;
    });
    return this.pendingLogout;
  }

  private async logOutOf(webSession: NonNullable<BrowserSessionOptions['webSession']>): Promise<void> {
    const { session, dispatch, onLogout } = this.needs;
    this.isLogoutRequired = true;
    session.isExpiring = true;
    this.reset();
    dispatch(authActions.loggedOut());
    onLogout?.();
    dispatch(authActions.webLogoutStarted());
    try {
      await webSession.logout();
    } catch (cause) {
      const message = translate('退出登录未完成，请重试');
      dispatch(authActions.loginRejected(message));
      throw new AuthError({ code: 'auth/web_logout_failed', message, cause });
    }
    this.isLogoutRequired = false;
    session.isExpiring = false;
    dispatch(authActions.loggedOut());
  }

  private reset(): void {
    this.user = null;
    this.needs.session.forget();
    this.needs.userScopedStorage?.setUid('');
  }

  private key(): string {
    return this.needs.options.getWebSessionKey?.() ?? '';
  }
}
