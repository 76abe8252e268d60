import { DomainError } from '../../../common/DomainError';
import { translate } from '../i18n/i18n';

export class SessionExpiredError extends DomainError {
  override name = 'SessionExpiredError';

  constructor(cause?: unknown) {
    const message = translate('登录态已失效，请重新登录');
    super({ code: 'auth/session_expired', message, cause, recoverable: false });
  }
}

export class AuthError extends DomainError {
  override name = 'AuthError';
}

export class WrongPasswordError extends AuthError {
  override name = 'WrongPasswordError';

  constructor() {
    super({ code: 'auth/wrong_password', message: translate('密码错误') });
  }
}

/** A sign-in endpoint answered with a return code, or not in the form that it should. */
export class AuthProtocolError extends DomainError {
  override name = 'AuthProtocolError';
  readonly ret: number;
  readonly endpoint: string;

  constructor({ ret, endpoint, message }: { ret: number; endpoint: string; message?: string }) {
    super({
      code: 'auth/protocol_error',
      message: message ?? translate('Auth 协议错误 [{{endpoint}}] ret={{ret}}', { endpoint, ret }),
      recoverable: false,
    });
    this.ret = ret;
    this.endpoint = endpoint;
  }
}
