import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';

/** Puts a link on the clipboard and says how it went. */
export async function copyWithNotice(copy: () => Promise<unknown>): Promise<void> {
  const isCopied = await attempt(copy, translate('复制失败'));
  if (isCopied) showToast(translate('链接已复制'));
}
