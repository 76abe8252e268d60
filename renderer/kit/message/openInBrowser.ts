import { translate } from '../../foundation/i18n/i18n';
import { attempt } from './attempt';

/** Some desktops have no browser that opens links. Without a word, the click would seem lost. */
export const openInBrowser = (
  open: () => Promise<unknown>,
  notice = translate('无法打开链接，请检查系统的默认浏览器'),
): Promise<boolean> => attempt(open, () => notice);
