import type { Config } from '../../../common/config';
import { createServiceToken } from '../container/ServiceContainer';
import { AuthError, SessionExpiredError, WrongPasswordError } from '../errors';
import { translate } from '../i18n/i18n';
import { createLogger } from '../log';
import type { PlatformAdapter } from '../platform/PlatformAdapter';
import type { AppDispatch } from '../store/appState';
import type { AuthApi, Ticket } from './AuthApi';
import { authActions } from './authSlice';
import { BrowserSession, type BrowserSessionOptions } from './BrowserSession';
import { HeldSession } from './HeldSession';
import type { LoginType, SessionUser, UserInfo } from './records';
import {
  accountKindOf,
  channelTicketJson,
  type LoginProvider,
  loginProviderOf,
  type SessionCredential,
  sealTicket,
} from './sessionCredential';
import { clearSignInCookies, keepSignInCookies, readSignInCookies } from './signInCookies';
import type { UserApi } from './UserApi';
import { userActions } from './userSlice';

const log = createLogger('AuthService');

/** After a restore, the service may still refuse a session that is good. */
const restoreGraceMs = 15_000;
const userInfoRetriesMs = [1000, 3000, 10_000];

export interface SignInSettings {
  /** The product's registrations at the two sign-in services. */
  tolvoCallbackAppId: string;
  yelkAppId: string;
  cookieDomain: string;
  /** Without a slash at its end. */
  jumpAddress: string;
}

export const signInSettingsOf = (build: Config): SignInSettings => ({
  tolvoCallbackAppId: build.tolvoAppId,
  yelkAppId: build.yelkAppId,
  cookieDomain: build.webDomain,
  jumpAddress: build.jumpAddress || `${build.siteAddress}/jump`,
});

export interface LoginPayload {
  code?: string;
  appId?: string;
  token?: string;
  uin?: string;
}

type NamedUser = Pick<UserInfo, 'nickName' | 'avatarUrl'>;

export interface AuthServiceOptions extends BrowserSessionOptions {
  authApi: Pick<AuthApi, 'verifyCode' | 'getTicket' | 'genHarbelCode'>;
  userApi: Pick<UserApi, 'getUserInfo'>;
  platform: PlatformAdapter;
  dispatch: AppDispatch;
  settings: SignInSettings;
  userScopedStorage?: { setUid(uid: string): void };
  /** What this machine knows of an account that may enter before the service has answered. */
  recallUser?(uid: string): UserInfo | undefined;
  onLogout?(): void;
  onLoginSuccess?(uid: string): void;
  /** Heard once a session, when the service has accepted it. */
  onDesktopSessionVerified?(uid: string): void;
  fetchUserInfo?(): Promise<NamedUser>;
}

export const authServiceToken = createServiceToken<AuthService>('AuthService');

/**
 * Owns the page's signed-in session. The host holds the credential and signs people in and out; the page finds the
 * session at its start, confirms it and ends it when the service refuses it. Sessions are numbered: whatever comes
 * back for an older number changes nothing.
 */
export class AuthService {
  private readonly session = new HeldSession();
  private readonly browser: BrowserSession;
  private pendingRestore?: { generation: number; restored: Promise<boolean> };
  private retryTimer?: ReturnType<typeof setTimeout>;
  private sessionGraceUntil = 0;
  private verifiedGeneration?: number;

  constructor(private readonly options: AuthServiceOptions) {
    const { dispatch, userScopedStorage, onLogout } = options;
    const switchUserScope = (uin: string) => this.switchUserScope(uin);
    const { session } = this;
    this.browser = new BrowserSession({
      session,
      options,
      dispatch,
      userScopedStorage,
      onLogout,
      switchUserScope,
    });
  }

  /** Signs in inside the page. On the desktop the host's sign-in window does that. */
  async login(loginType: LoginType, payload: LoginPayload): Promise<SessionUser> {
    const { dispatch } = this.options;
    const generation = this.session.begin();
    dispatch(authActions.loginStarted({ loginType }));
    try {
      const { credential, user } = await this.signIn(loginType, payload, generation);
      if (!this.session.isCurrent(generation)) throw sessionChanged();
      this.sessionGraceUntil = 0;
      this.session.hold(credential, loginType);
      dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType }));
      this.switchUserScope(user.uin);
      return user;
    } catch (cause) {
      const error =
        cause instanceof AuthError
          ? cause
          : new AuthError({ code: 'auth/login_failed', message: translate('登录失败'), cause });
      if (this.session.isCurrent(generation)) dispatch(authActions.loginRejected(error.message));
      throw error;
    }
  }

  private async signIn(
    loginType: LoginType,
    { code = '', appId, token, uin }: LoginPayload,
    generation: number,
  ) {
    const { authApi, platform, settings, userApi } = this.options;
    if (loginType === 'tolvo') {
      return this.acceptTicket(await authApi.verifyCode(code, settings.tolvoCallbackAppId), generation);
    }
    if (loginType === 'yelk') {
      return this.acceptTicket(
        await authApi.getTicket('yelk', code, appId ?? settings.yelkAppId),
        generation,
      );
    }
    if (loginType !== 'token') {
      const message = translate('不支持的登录类型 {{string}}', { string: String(loginType) });
      throw new AuthError({ code: 'auth/login_failed', message });
    }
    if (platform.runtime.is('web')) {
      throw new AuthError({ code: 'auth/login_failed', message: translate('token 登录由 desktop 端处理') });
    }
    const credential: SessionCredential = (await platform.auth.getCredential()) ?? {
      token,
      uidKey: token,
      uid: uin,
      expiresAt: 0,
    };
    const { nickName } = await userApi.getUserInfo();
    return { credential, user: { uin: credential.uid ?? '', nickname: nickName, avatarUrl: '' } };
  }

  private acceptTicket(ticket: Ticket, generation: number) {
    if (!this.session.isCurrent(generation)) throw sessionChanged();
    const { uid, uidKey, nickname, avatarUrl, expiresIn } = ticket;
    keepSignInCookies(this.options.platform, this.options.settings.cookieDomain, ticket);
    const credential = { token: uidKey, uid, uidKey, expiresAt: Date.now() + expiresIn * 1000 };
    return { credential, user: { uin: uid, nickname, avatarUrl } };
  }

  async logout(): Promise<void> {
    const { dispatch, onLogout, platform, webSession } = this.options;
    if (platform.runtime.is('web') && webSession) return this.browser.logout(webSession);
    this.forgetSession();
    if (platform.runtime.is('desktop')) {
      await platform.auth.logout();
      return;
    }
    onLogout?.();
    dispatch(authActions.loggedOut());
  }

  async refreshToken(): Promise<void> {
    const { generation, loginType } = this.session;
    if (!this.session.credential || loginType !== 'token') return;
    const credential = await this.options.platform.auth.getCredential();
    if (credential && this.session.isCurrent(generation)) this.session.hold(credential, 'token');
  }

  async verifyPassword(_password: string): Promise<never> {
    throw this.session.credential ? new WrongPasswordError() : new SessionExpiredError();
  }

  async getCredential(): Promise<SessionCredential | null> {
    return this.session.credential;
  }

  getSessionGeneration = (): number => this.session.generation;

  confirmDesktopSession(generation: number): void {
    const uid = this.session.credential?.uid;
    if (!this.options.platform.runtime.is('desktop') || !uid) return;
    if (!this.session.isCurrent(generation) || this.verifiedGeneration === generation) return;
    this.verifiedGeneration = generation;
    this.options.onDesktopSessionVerified?.(uid);
  }

  getSessionUid(): string | undefined {
    return this.browser.findUid() ?? this.session.credential?.uid;
  }

  getWebLogoutRequired(): boolean {
    return this.browser.isLogoutRequired;
  }

  getLoginProvider(): LoginProvider | null {
    const { credential, loginType } = this.session;
    const provider = this.browser.getLoginProvider();
    return provider === undefined ? loginProviderOf(credential, loginType) : provider;
  }

  getAccountKind(): LoginProvider | null {
    return accountKindOf(this.session.credential, this.session.loginType);
  }

  /** An address of the web site under which the person is signed in there; the address itself when that fails. */
  async buildAuthJumpUrl(address: string): Promise<string> {
    const { credential } = this.session;
    if (!credential?.uid || !credential.uidKey) return address;
    try {
      const code = await this.options.authApi.genHarbelCode();
      const query = new URLSearchParams({ from: '3004', s_url: address, code });
      const ticket = this.buildChannelTicketJson(credential);
      if (ticket) query.set('token', sealTicket(ticket, credential.uidKey));
      return `${this.options.settings.jumpAddress}/?${query}`;
    } catch (error) {
      log.warn('[AuthService] buildAuthJumpUrl failed:', error);
      return address;
    }
  }

  buildChannelTicketJson(credential: SessionCredential): string | null {
    return channelTicketJson(credential, this.getAccountKind());
  }

  /** The service has refused the session. */
  handleSessionExpired = (): void => {
    const { dispatch, platform } = this.options;
    if (platform.runtime.is('web')) {
      this.browser.expire();
      return;
    }
    if (this.session.isExpiring) {
      log.info('[AuthService] handleSessionExpired: 已在踢登录流程中，忽略重入');
      return;
    }
    if (performance.now() < this.sessionGraceUntil) {
      log.info('[AuthService] handleSessionExpired: 兜底宽限期内，忽略 -3000，由重试机制顶住');
      return;
    }
    this.session.isExpiring = true;
    this.sessionGraceUntil = 0;
    this.forgetSession();
    if (!platform.runtime.is('desktop')) {
      dispatch(authActions.sessionExpired());
      return;
    }
    // The host closes this page's window and opens the sign-in window.
    platform.auth.logout().catch(error => log.error('[AuthService] logout failed:', error));
  };

  subscribeCredential(listener: (credential: SessionCredential | null) => void): () => void {
    return this.session.subscribe(listener);
  }

  dispose(): void {
    clearTimeout(this.retryTimer);
    this.session.dispose();
  }

  /** Finds the session of the account that is signed in; false when there is none. Never fails. */
  async restoreSession(): Promise<boolean> {
    const { session, browser } = this;
    if (session.isDisposed || browser.isLogoutRequired) return false;
    if (this.options.platform.runtime.is('web')) {
      if (browser.isRestored()) return true;
    } else {
      if (session.isExpiring) return false;
      // While it runs, the credential is held already, and the service may still refuse it.
      if (session.credential && this.pendingRestore?.generation !== session.generation) return true;
    }
    if (this.pendingRestore?.generation !== session.generation) {
      const generation = session.begin();
      const restored = this.restore(generation).finally(() => {
        if (this.pendingRestore?.generation === generation) this.pendingRestore = undefined;
      });
      this.pendingRestore = { generation, restored };
    }
    return this.pendingRestore.restored;
  }

  private async restore(generation: number): Promise<boolean> {
    const { runtime } = this.options.platform;
    try {
      if (runtime.is('desktop')) return await this.restoreDesktopSession(generation);
      return this.options.webSession
        ? await this.browser.restore(this.options.webSession, generation)
        : await this.restoreCookieSession(generation);
    } catch (error) {
      log.error('[AuthService] restoreSession: 恢复登录态失败', error);
      return false;
    }
  }

  private async restoreDesktopSession(generation: number): Promise<boolean> {
    const credential = await this.options.platform.auth.getCredential();
    if (!credential || !this.session.isCurrent(generation)) return false;
    const uin = credential.uid ?? '';
    this.session.hold(credential, 'token');
    const known = this.options.recallUser?.(uin);
    if (!known) return this.confirmRestored(uin, generation, user => this.enter(user));
    this.enter({ uin, nickname: known.nickName, avatarUrl: known.avatarUrl }, known);
    this.sessionGraceUntil = performance.now() + restoreGraceMs;
    void this.confirmRestored(uin, generation);
    return true;
  }

  private async confirmRestored(
    uin: string,
    generation: number,
    enter?: (user: SessionUser) => void,
  ): Promise<boolean> {
    try {
      const { nickName, avatarUrl } = await this.options.userApi.getUserInfo();
      if (!this.session.isCurrent(generation)) return false;
      enter?.({ uin, nickname: nickName, avatarUrl });
      this.confirmDesktopSession(generation);
      log.info('[AuthService] restoreSession: Desktop 端登录态验证通过，进入主界面');
    } catch (error) {
      if (!this.session.isCurrent(generation)) return false;
      if (error instanceof SessionExpiredError) {
        log.info('[AuthService] restoreSession: 登录态已失效，回到登录页');
        // The check itself decides at once. Refusals of other requests count only after a time of grace: they may be wrong.
        this.sessionGraceUntil = 0;
        this.handleSessionExpired();
        return false;
      }
      // A service that can't be reached doesn't lock anybody out.
      enter?.({ uin, nickname: '', avatarUrl: '' });
    }
    this.sessionGraceUntil = performance.now() + restoreGraceMs;
    void this.fillUserInfo(uin, 0, generation);
    return true;
  }

  /** The store empties the lists of the account before; only then are those of this one restored into them. */
  private enter(user: SessionUser, known?: UserInfo): void {
    this.options.dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType: 'token' }));
    if (known) this.options.dispatch(userActions.userRecalled(known));
    this.switchUserScope(user.uin);
  }

  private async fillUserInfo(uin: string, attempt: number, generation: number): Promise<void> {
    if (!this.session.isCurrent(generation)) return;
    const { dispatch, fetchUserInfo, userApi } = this.options;
    try {
      const { nickName: nickname, avatarUrl } = await (fetchUserInfo ?? (() => userApi.getUserInfo()))();
      if (!this.session.isCurrent(generation)) return;
      dispatch(authActions.userPatched({ uin, nickname, avatarUrl }));
      this.confirmDesktopSession(generation);
    } catch {
      const delay = userInfoRetriesMs[attempt];
      if (!this.session.isCurrent(generation) || delay === undefined) return;
      this.retryTimer = setTimeout(() => void this.fillUserInfo(uin, attempt + 1, generation), delay);
    }
  }

  private async restoreCookieSession(generation: number): Promise<boolean> {
    const kept = readSignInCookies();
    if (!kept) return false;
    const { nickName, avatarUrl } = await this.options.userApi.getUserInfo();
    if (!this.session.isCurrent(generation)) return false;
    this.session.hold({ token: kept.uidKey, ...kept, expiresAt: 0 }, 'token');
    this.enter({ uin: kept.uid, nickname: nickName, avatarUrl });
    return true;
  }

  private forgetSession(): void {
    this.session.forget();
    clearSignInCookies(this.options.platform, this.options.settings.cookieDomain);
  }

  private switchUserScope(uin: string): void {
    if (!uin) return;
    this.options.userScopedStorage?.setUid(uin);
    this.options.onLoginSuccess?.(uin);
  }
}

const sessionChanged = () =>
  new AuthError({ code: 'auth/session_changed', message: translate('登录会话已变化，请重试') });
