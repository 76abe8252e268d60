import { messageOf, NetworkOfflineError } from '../errors';
import { translate } from '../i18n/i18n';
import { isOfflineError } from './useAsyncAction';

/** What to tell people of a failure. */
export function failureText(failure: unknown): string {
  if (isOfflineError(failure)) return new NetworkOfflineError().message;
  return messageOf(failure) || (typeof failure === 'string' && failure) || translate('操作失败，请稍后重试');
}

/** What failed, and then why. */
export const withReason = (what: string, failure: unknown): string =>
  translate('{{what}}：{{reason}}', { what, reason: failureText(failure) });
