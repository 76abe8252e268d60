import type { SortField } from '../../files/kinds/itemOrder';
import { translate } from '../../foundation/i18n/i18n';

export const fieldLabels = (): Record<SortField, string> => ({
  name: translate('名称'),
  modifyTime: translate('修改时间'),
  size: translate('大小'),
  type: translate('类型'),
});
