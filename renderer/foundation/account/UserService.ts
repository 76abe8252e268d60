import { createServiceToken } from '../container/ServiceContainer';
import { DomainError, messageOf } from '../errors';
import { translate } from '../i18n/i18n';
import { withReason } from '../network/failureText';
import type { AppDispatch } from '../store/appState';
import type { UserInfo } from './records';
import { type PwdVerification, toUserInfo, type UserApi, type UserInfoReply } from './UserApi';
import { userActions } from './userSlice';

const USER_INFO_MAX_FAILURES = 3;
const USER_INFO_COOLDOWN_MS = 60_000;

export class UserError extends DomainError {
  override name = 'UserError';
}

type SessionKey = number | string | undefined;

export interface UserServiceOptions {
  api: Pick<UserApi, 'getUserInfo' | 'verifyPwd' | 'cloudConfigGet' | 'cloudConfigSet'>;
  dispatch: AppDispatch;
  /** Changes whenever a session starts or ends; an answer for another key is worthless. */
  getSessionKey?(): SessionKey;
  onUserInfoVerified?(sessionKey: SessionKey): void;
  onPwdVerified?(reply: PwdVerification): void;
}

export const userServiceToken = createServiceToken<UserService>('UserService');

/** The one source of the account's information. Screens read it from the store. */
export class UserService {
  private disposed = false;
  private userInfoFailureCount = 0;
  private userInfoCircuitOpenedAt = Number.NEGATIVE_INFINITY;
  private pending?: { sessionKey: SessionKey; fetching: Promise<UserInfo> };
  private activeSession?: { key: SessionKey };

  constructor(private readonly options: UserServiceOptions) {}

  /**
   * Callers of one session share one request. After three failures in a row nobody is asked for a minute; a trial
   * passes all the same, once.
   */
  fetchUserInfo = async ({ trial = false } = {}): Promise<UserInfo> => {
    const sessionKey = this.sessionKey();
    this.checkSession(sessionKey);
    if (!this.activeSession || this.activeSession.key !== sessionKey) {
      this.activeSession = { key: sessionKey };
      this.closeCircuit();
    }
    if (this.pending && this.pending.sessionKey === sessionKey) return this.pending.fetching;

    const fetching = this.fetchThroughCircuit(sessionKey, trial);
    const pending = { sessionKey, fetching };
    this.pending = pending;
    try {
      const info = await fetching;
      if (this.isCurrent(sessionKey)) this.options.onUserInfoVerified?.(sessionKey);
      return info;
    } finally {
      if (this.pending === pending) this.pending = undefined;
    }
  };

  private async fetchThroughCircuit(sessionKey: SessionKey, trial: boolean): Promise<UserInfo> {
    const { api, dispatch } = this.options;
    if (this.userInfoFailureCount >= USER_INFO_MAX_FAILURES) {
      if (!trial && performance.now() - this.userInfoCircuitOpenedAt < USER_INFO_COOLDOWN_MS) {
        const message = translate('获取用户信息失败（已连续失败 {{userInfoFailureCount}} 次，暂停重试）', {
          userInfoFailureCount: this.userInfoFailureCount,
        });
        throw new UserError({ code: 'user/fetch_info_failed', message, recoverable: false });
      }
      this.userInfoFailureCount = USER_INFO_MAX_FAILURES - 1;
    }
    dispatch(userActions.userStarted());
    let reply: UserInfoReply;
    try {
      reply = await api.getUserInfo();
    } catch (cause) {
      this.checkSession(sessionKey);
      const failed = translate('获取用户信息失败');
      dispatch(userActions.userRejected(messageOf(cause) || failed));
      this.userInfoFailureCount += 1;
      if (this.userInfoFailureCount >= USER_INFO_MAX_FAILURES)
        this.userInfoCircuitOpenedAt = performance.now();
      const message = withReason(failed, cause);
      throw new UserError({ code: 'user/fetch_info_failed', message, cause, recoverable: false });
    }
    this.checkSession(sessionKey);
    const info = toUserInfo(reply);
    dispatch(userActions.userFulfilled(info));
    this.closeCircuit();
    return info;
  }

  async verifyPwd(pwdMd5: string): Promise<PwdVerification> {
    const sessionKey = this.sessionKey();
    this.checkSession(sessionKey);
    const { api, dispatch, onPwdVerified } = this.options;
    try {
      const reply = await api.verifyPwd(pwdMd5, false);
      this.checkSession(sessionKey);
      onPwdVerified?.(reply);
      dispatch(userActions.secondaryPwdPassed());
      return reply;
    } catch (cause) {
      const message = translate('独立密码验证失败');
      throw new UserError({ code: 'user/pwd_verify_failed', message, cause, recoverable: false });
    }
  }

  async cloudConfigGet(key: string): Promise<string> {
    const { items } = await this.options.api.cloudConfigGet([key]);
    return items[0]?.value ?? '';
  }

  async cloudConfigSet(key: string, value: string): Promise<void> {
    await this.options.api.cloudConfigSet([{ key, value }]);
  }

  dispose(): void {
    this.disposed = true;
    this.pending = undefined;
  }

  private sessionKey(): SessionKey {
    return this.options.getSessionKey?.();
  }

  private isCurrent(sessionKey: SessionKey): boolean {
    return !this.disposed && this.sessionKey() === sessionKey;
  }

  private checkSession(sessionKey: SessionKey): void {
    if (this.isCurrent(sessionKey)) return;
    throw new UserError({ code: 'user/session_changed', message: '用户会话已变化，请重试' });
  }

  private closeCircuit(): void {
    this.userInfoFailureCount = 0;
    this.userInfoCircuitOpenedAt = Number.NEGATIVE_INFINITY;
  }
}
