import { createServiceToken } from '../container/ServiceContainer';
import { AuthError, SessionExpiredError, WrongPasswordError } from '../errors';
import { translate } from '../i18n/i18n';
import { createLogger } from '../log';
import type { PlatformAdapter } from '../platform/PlatformAdapter';
import type { AppDispatch } from '../store/appState';
import type { AuthApi, Ticket } from './AuthApi';
import { authActions } from './authSlice';
import type { LoginType, SessionUser, UserInfo } from './records';
import {
  accountKindOf,
  channelTicketJson,
  type LoginProvider,
  loginProviderOf,
  type SessionCredential,
  sealTicket,
} from './sessionCredential';
import type { UserApi, UserInfoReply } from './UserApi';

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

export interface LoginPayload {
  code?: string;
  appId?: string;
  token?: string;
  uin?: string;
}

type NamedUser = Pick<UserInfo, 'nickName' | 'avatarUrl'>;

export interface AuthServiceOptions {
  authApi: Pick<AuthApi, 'verifyCode' | 'getTicket' | 'genHarbelCode'>;
  userApi: Pick<UserApi, 'getUserInfo'>;
  platform: PlatformAdapter;
  dispatch: AppDispatch;
  settings: SignInSettings;
  userScopedStorage?: { setUid(uid: string): void };
  onLogout?(): void;
  onLoginSuccess?(uid: string): void;
  /** Heard once a session, when the service has accepted it. */
  onDesktopSessionVerified?(uid: string): void;
  fetchUserInfo?(): Promise<NamedUser>;
  webSession?: { getUserInfo(): Promise<UserInfoReply>; logout(): Promise<void> };
  getWebSessionKey?(): string;
  getWebLoginProvider?(): LoginProvider | null;
  onWebSessionRestored?(reply: UserInfoReply): void;
}

export const authServiceToken = createServiceToken<AuthService>('AuthService');

/**
 * Owns the page's signed-in session. The host holds the credential and signs people in and out; the page finds the
 * session at its start, confirms it and ends it when the service refuses it. Sessions are numbered: whatever comes
 * back for an older number changes nothing.
 */
export class AuthService {
  private credential: SessionCredential | null = null;
  private currentLoginType: LoginType | null = null;
  private readonly credentialListeners = new Set<(credential: SessionCredential | null) => void>();
  private sessionGeneration = 0;
  private pendingRestore?: Promise<boolean>;
  private retryTimer?: ReturnType<typeof setTimeout>;
  private isSessionExpiring = false;
  private sessionGraceUntil = 0;
  private verifiedGeneration?: number;
  private disposed = false;

  private webUser: (SessionUser & { sessionKey: string }) | null = null;
  private webLogoutRequired = false;
  private pendingWebLogout?: Promise<void>;

  constructor(private readonly options: AuthServiceOptions) {}

  /** Signs in inside the page. On the desktop the host's sign-in window does that. */
  async login(loginType: LoginType, payload: LoginPayload): Promise<SessionUser> {
    const { dispatch } = this.options;
    const generation = this.invalidateSessionWork();
    dispatch(authActions.loginStarted({ loginType }));
    try {
      const { credential, user } = await this.signIn(loginType, payload, generation);
      if (!this.isCurrent(generation)) throw sessionChanged();
      this.isSessionExpiring = false;
      this.sessionGraceUntil = 0;
      this.setCredential(credential, loginType);
      dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType }));
      this.switchUserScope(user.uin);
      return user;
    } catch (cause) {
      const error =
        cause instanceof AuthError
          ? cause
          : new AuthError({ code: 'auth/login_failed', message: translate('登录失败'), cause });
      if (this.isCurrent(generation)) dispatch(authActions.loginRejected(error.message));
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

  private acceptTicket({ uid, uidKey, nickname, avatarUrl, expiresIn }: Ticket, generation: number) {
    if (!this.isCurrent(generation)) throw sessionChanged();
    const cookie = {
      domain: this.options.settings.cookieDomain,
      path: '/',
      maxAge: expiresIn,
      secure: globalThis.location?.protocol === 'https:',
      sameSite: 'Lax',
    };
    this.options.platform.cookie.set('uid', uid, cookie);
    this.options.platform.cookie.set('uid_key', uidKey, cookie);
    const credential = { token: uidKey, uid, uidKey, expiresAt: Date.now() + expiresIn * 1000 };
    return { credential, user: { uin: uid, nickname, avatarUrl } };
  }

  async logout(): Promise<void> {
    const { dispatch, onLogout, platform, webSession } = this.options;
    if (platform.runtime.is('web') && webSession) {
      this.pendingWebLogout ??= this.logOutOfWeb(webSession).finally(() => {
        this.pendingWebLogout = undefined;
      });
      return this.pendingWebLogout;
    }
    this.clearCredential();
    this.clearSignInCookies();
    if (platform.runtime.is('desktop')) {
      await platform.auth.logout();
      return;
    }
    onLogout?.();
    dispatch(authActions.loggedOut());
  }

  private async logOutOfWeb(webSession: NonNullable<AuthServiceOptions['webSession']>): Promise<void> {
    const { dispatch, onLogout } = this.options;
    this.webLogoutRequired = true;
    this.isSessionExpiring = true;
    this.resetWebSession();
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
    this.webLogoutRequired = false;
    this.isSessionExpiring = false;
    dispatch(authActions.loggedOut());
  }

  async refreshToken(): Promise<void> {
    if (!this.credential || this.currentLoginType !== 'token') return;
    const generation = this.sessionGeneration;
    const credential = await this.options.platform.auth.getCredential();
    if (credential && this.isCurrent(generation)) this.setCredential(credential, 'token');
  }

  async verifyPassword(_password: string): Promise<never> {
    throw this.credential ? new WrongPasswordError() : new SessionExpiredError();
  }

  async getCredential(): Promise<SessionCredential | null> {
    return this.credential;
  }

  getSessionGeneration = (): number => this.sessionGeneration;

  confirmDesktopSession(generation: number): void {
    const uid = this.credential?.uid;
    if (!this.options.platform.runtime.is('desktop') || !uid) return;
    if (!this.isCurrent(generation) || this.verifiedGeneration === generation) return;
    this.verifiedGeneration = generation;
    this.options.onDesktopSessionVerified?.(uid);
  }

  getSessionUid(): string | undefined {
    if (this.webUser && this.webUser.sessionKey !== this.webSessionKey()) this.handleSessionExpired();
    return this.webUser?.uin ?? this.credential?.uid;
  }

  getWebLogoutRequired(): boolean {
    return this.webLogoutRequired;
  }

  getLoginProvider(): LoginProvider | null {
    if (this.webUser) return this.options.getWebLoginProvider?.() ?? null;
    return loginProviderOf(this.credential, this.currentLoginType);
  }

  getAccountKind(): LoginProvider | null {
    return accountKindOf(this.credential, this.currentLoginType);
  }

  /** An address of the web site under which the person is signed in there; the address itself when that fails. */
  async buildAuthJumpUrl(address: string): Promise<string> {
    const { credential } = this;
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
      if (this.isSessionExpiring) return;
      this.isSessionExpiring = true;
      this.resetWebSession();
      dispatch(authActions.sessionExpired());
      return;
    }
    if (this.isSessionExpiring) {
      log.info('[AuthService] handleSessionExpired: 已在踢登录流程中，忽略重入');
      return;
    }
    if (Date.now() < this.sessionGraceUntil) {
      log.info('[AuthService] handleSessionExpired: 兜底宽限期内，忽略 -3000，由重试机制顶住');
      return;
    }
    this.isSessionExpiring = true;
    this.sessionGraceUntil = 0;
    this.clearCredential();
    this.clearSignInCookies();
    if (!platform.runtime.is('desktop')) {
      dispatch(authActions.sessionExpired());
      return;
    }
    // The host closes this page's window and opens the sign-in window.
    platform.auth.logout().catch(error => log.error('[AuthService] logout failed:', error));
  };

  subscribeCredential(listener: (credential: SessionCredential | null) => void): () => void {
    this.credentialListeners.add(listener);
    listener(this.credential);
    return () => this.credentialListeners.delete(listener);
  }

  dispose(): void {
    this.disposed = true;
    this.invalidateSessionWork();
    this.credentialListeners.clear();
  }

  /** Finds the session of the account that is signed in; false when there is none. Never fails. */
  async restoreSession(): Promise<boolean> {
    if (this.disposed || this.webLogoutRequired) return false;
    if (this.options.platform.runtime.is('web')) {
      if (this.webUser?.sessionKey === this.webSessionKey() && this.webUser) return true;
      if (this.webUser) {
        this.resetWebSession();
        this.options.dispatch(authActions.loggedOut());
        this.isSessionExpiring = false;
      }
    } else {
      if (this.isSessionExpiring) return false;
      if (this.credential) return true;
    }
    if (this.pendingRestore) return this.pendingRestore;

    const restore = this.restore(this.invalidateSessionWork()).finally(() => {
      if (this.pendingRestore === restore) this.pendingRestore = undefined;
    });
    this.pendingRestore = restore;
    return restore;
  }

  private async restore(generation: number): Promise<boolean> {
    const { runtime } = this.options.platform;
    try {
      if (runtime.is('desktop')) return await this.restoreDesktopSession(generation);
      return this.options.webSession
        ? await this.restoreWebSession(this.options.webSession, generation)
        : await this.restoreCookieSession(generation);
    } catch (error) {
      log.error('[AuthService] restoreSession: 恢复登录态失败', error);
      return false;
    }
  }

  private async restoreDesktopSession(generation: number): Promise<boolean> {
    const { platform, userApi } = this.options;
    const credential = await platform.auth.getCredential();
    if (!credential || !this.isCurrent(generation)) return false;
    const uin = credential.uid ?? '';
    this.setCredential(credential, 'token');
    try {
      const { nickName, avatarUrl } = await userApi.getUserInfo();
      if (!this.isCurrent(generation)) return false;
      this.enter({ uin, nickname: nickName, avatarUrl });
      this.confirmDesktopSession(generation);
      log.info('[AuthService] restoreSession: Desktop 端登录态验证通过，进入主界面');
    } catch (error) {
      if (!this.isCurrent(generation)) return false;
      if (error instanceof SessionExpiredError) {
        log.info('[AuthService] restoreSession: 登录态已失效，回到登录页');
        this.handleSessionExpired();
        return false;
      }
      // A service that can't be reached doesn't lock anybody out.
      this.enter({ uin, nickname: '', avatarUrl: '' });
    }
    this.sessionGraceUntil = Date.now() + restoreGraceMs;
    void this.fillUserInfo(uin, 0, generation);
    return true;
  }

  /** The store empties the lists of the account before; only then are those of this one restored into them. */
  private enter(user: SessionUser): void {
    this.options.dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType: 'token' }));
    this.switchUserScope(user.uin);
  }

  private async fillUserInfo(uin: string, attempt: number, generation: number): Promise<void> {
    if (!this.isCurrent(generation)) return;
    const { dispatch, fetchUserInfo, userApi } = this.options;
    try {
      const { nickName: nickname, avatarUrl } = await (fetchUserInfo ?? (() => userApi.getUserInfo()))();
      if (!this.isCurrent(generation)) return;
      dispatch(authActions.userPatched({ uin, nickname, avatarUrl }));
      this.confirmDesktopSession(generation);
    } catch {
      const delay = userInfoRetriesMs[attempt];
      if (!this.isCurrent(generation) || delay === undefined) return;
      this.retryTimer = setTimeout(() => void this.fillUserInfo(uin, attempt + 1, generation), delay);
    }
  }

  private async restoreWebSession(
    webSession: NonNullable<AuthServiceOptions['webSession']>,
    generation: number,
  ): Promise<boolean> {
    const sessionKey = this.webSessionKey();
    const isCurrent = () => this.isCurrent(generation) && this.webSessionKey() === sessionKey;
    try {
      const reply = await webSession.getUserInfo();
      if (!isCurrent()) return false;
      const user = { uin: reply.uin ?? '', nickname: reply.nickName, avatarUrl: reply.avatarUrl };
      this.webUser = { ...user, sessionKey };
      this.options.dispatch(authActions.loginFulfilled({ uin: user.uin, user, loginType: 'token' }));
      this.options.onWebSessionRestored?.(reply);
      this.switchUserScope(user.uin);
      this.notifyListeners(null);
      return true;
    } catch (error) {
      if (!isCurrent()) return false;
      if (error instanceof SessionExpiredError) this.handleSessionExpired();
      else {
        this.options.dispatch(authActions.loginRejected(translate('无法恢复登录状态，请重新登录或重试')));
      }
      return false;
    }
  }

  private async restoreCookieSession(generation: number): Promise<boolean> {
    const [uid, uidKey] = [readCookie('uid'), readCookie('uid_key')];
    if (!uid || !uidKey) return false;
    const { nickName, avatarUrl } = await this.options.userApi.getUserInfo();
    if (!this.isCurrent(generation)) return false;
    this.setCredential({ token: uidKey, uid, uidKey, expiresAt: 0 }, 'token');
    this.enter({ uin: uid, nickname: nickName, avatarUrl });
    return true;
  }

  private setCredential(credential: SessionCredential, loginType: LoginType): void {
    this.credential = { ...credential, refreshAt: Date.now() };
    this.currentLoginType = loginType;
    this.notifyListeners(this.credential);
  }

  private clearCredential(): void {
    this.invalidateSessionWork();
    this.credential = null;
    this.currentLoginType = null;
    this.notifyListeners(null);
  }

  private notifyListeners(credential: SessionCredential | null): void {
    for (const listener of this.credentialListeners) listener(credential);
  }

  private clearSignInCookies(): void {
    const { platform, settings } = this.options;
    const place = { domain: settings.cookieDomain, path: '/' };
    platform.cookie.delete('uid', place);
    platform.cookie.delete('uid_key', place);
  }

  private resetWebSession(): void {
    this.webUser = null;
    this.clearCredential();
    this.options.userScopedStorage?.setUid('');
  }

  private webSessionKey(): string {
    return this.options.getWebSessionKey?.() ?? '';
  }

  /** Ends all that runs for the session so far, and answers the number of the next one. */
  private invalidateSessionWork(): number {
    clearTimeout(this.retryTimer);
    this.pendingRestore = undefined;
    return ++this.sessionGeneration;
  }

  private isCurrent(generation: number): boolean {
    return !this.disposed && generation === this.sessionGeneration;
  }

  private switchUserScope(uin: string): void {
    if (!uin) return;
    this.options.userScopedStorage?.setUid(uin);
    this.options.onLoginSuccess?.(uin);
  }
}

const sessionChanged = () =>
  new AuthError({ code: 'auth/session_changed', message: translate('登录会话已变化，请重试') });

function readCookie(name: string): string | undefined {
  const value = new RegExp(`(?:^|; )${name}=([^;]*)`).exec(globalThis.document?.cookie ?? '')?.[1];
  return value && decodeURIComponent(value);
}
