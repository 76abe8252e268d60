import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { showToast } from './feedbackToast';

/** For `attempt`: tells what failed, and then why. */
export const failed = (what: string) => (reason: string) =>
  reason ? translate('{{what}}：{{reason}}', { what, reason }) : what;

/** Does what a person asked for and answers whether it went well. If not, a notice says why. */
export async function attempt(
  action: () => Promise<unknown>,
  describe = (reason: string) => reason || translate('操作失败'),
): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    showToast(describe(messageOf(error)));
    return false;
  }
}
