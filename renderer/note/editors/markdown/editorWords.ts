import { translate } from '../../../foundation/i18n/i18n';

/** What the package calls its controls, in the language of the page. */
export const editorWords = (): Record<string, string> => ({
  Find: translate('查找'),
  Replace: translate('替换为'),
  next: translate('下一个'),
  previous: translate('上一个'),
  all: translate('全选'),
  'match case': translate('区分大小写'),
  regexp: translate('正则表达式'),
  'by word': translate('全字匹配'),
  replace: translate('替换'),
  'replace all': translate('全部替换'),
  close: translate('关闭'),
  'current match': translate('当前匹配'),
  'on line': translate('位于行'),
  'replaced match on line $': translate('已替换的匹配位于行 $'),
  'replaced $ matches': translate('已替换 $ 处'),
  'Go to line': translate('转到行'),
  go: translate('转到'),
  'Fold line': translate('折叠'),
  'Unfold line': translate('展开'),
  'folded code': translate('展开'),
  unfold: translate('展开'),
});
