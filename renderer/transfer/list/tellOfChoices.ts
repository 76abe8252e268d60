import { translate } from '../../foundation/i18n/i18n';
import { KitMessage } from '../../kit/message/KitMessage';
import { isNewChoice } from '../upload/Replacements';
import type { TransferRowModel } from './model/records';

/** Of several rows that are started together these stay as they are: each says what another try would do. */
export function tellOfChoices(rows: readonly TransferRowModel[]): void {
  const count = rows.filter(({ raw }) => isNewChoice(raw)).length;
  if (count) KitMessage.info(translate('{{count}} 项要替换的文件已有变化，请在列表中逐项重试', { count }));
}
