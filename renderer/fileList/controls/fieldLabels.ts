import { translate } from '../../foundation/i18n/i18n';
import type { SortField } from '../kinds/itemOrder';

export const fieldLabels = (): Record<SortField, string> => ({
  name: translate('名称'),
  modifyTime: translate('修改时间'),
  size: translate('大小'),
  type: translate('类型'),
});
