import { isDomainError, messageOf, NetworkOfflineError, RequestProtocolError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { isOfflineError } from '../../foundation/network/useAsyncAction';

/** The service's codes about the independent password, but for the one that refuses too many tries. */
const isPasswordRefused = (code: number) => code >= 1901 && code <= 1916 && code !== 1905;

/** Why a password check has failed. Only the service can say that the password is wrong. */
export function passwordFailureText(failure: unknown): string {
  const cause = failure instanceof Error && isDomainError(failure.cause) ? failure.cause : failure;
  if (cause instanceof RequestProtocolError && isPasswordRefused(cause.ret)) {
    return translate('密码错误，请重新输入');
  }
  if (isOfflineError(cause)) return new NetworkOfflineError().message;
  return messageOf(cause) || translate('独立密码验证失败');
}
