import { translate } from '../foundation/i18n/i18n';

const longestName = 255;

/** What is wrong with a new name; empty when nothing is. */
export function validateFileName(name: string): string {
  if (!name) return translate('文件名不能为空');
  if (name.length > longestName) return translate('文件名不能超过 255 个字符');
  return /[\\:*?/"<>|]/.test(name) ? translate('文件名不能包含以下字符：\\ : * ? / " < > |') : '';
}
