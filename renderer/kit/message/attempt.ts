import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { showFailure } from './feedbackToast';

/** For `attempt`: tells what failed, and then why. */
export const failed = (what: string) => (reason: string) =>
  reason ? translate('{{what}}：{{reason}}', { what, reason }) : what;

/**
 * Does what a person asked for and answers whether it went well. If not, a notice says why: the text is for when nobody
 * knows, and a function makes another notice of the reason.
 */
export async function attempt(
  action: () => Promise<unknown>,
  notice: string | ((reason: string) => string) = translate('操作失败'),
): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    const reason = messageOf(error);
    showFailure(typeof notice === 'string' ? reason || notice : notice(reason));
    return false;
  }
}
