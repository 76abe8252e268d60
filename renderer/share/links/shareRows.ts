import { localDate } from '../../../common/localTime';
import { type DayBounds, dayBounds, formatListDateTime } from '../../fileList/kinds/listTime';
import { translate } from '../../foundation/i18n/i18n';
import type { ShareItem } from '../records';
import { linkAddressOf } from '../shareLinks';

/** What the list shows of one link. */
export interface ShareRow {
  name: string;
  address: string;
  viewCount: string;
  downloadCount: string;
  shareTime: string;
  expireTime: string;
  sharePwd: string;
  isExpired: boolean;
}

export const toShareRow = (item: ShareItem, bounds?: DayBounds): ShareRow => ({
  name: item.shareName || translate('分享链接已失效'),
  address: linkAddressOf(item),
  viewCount: String(item.viewCnt),
  downloadCount: String(item.downCnt),
  shareTime: item.createTime ? localDate(item.createTime * 1000) : '',
  expireTime: shareExpiryText(item.expiredTime, item.remainTime, bounds),
  sharePwd: item.sharePwd,
  isExpired: item.remainTime === 0,
});

/** Both in seconds: when the link ends, and how long it lasts from now. */
export function shareExpiryText(expiredTime: number, remainTime: number, bounds = dayBounds()): string {
  if (expiredTime > 0) return formatListDateTime(expiredTime * 1000, bounds);
  if (remainTime > 0) return formatListDateTime(Date.now() + remainTime * 1000, bounds);
  return remainTime === 0 ? translate('已过期') : translate('永久有效');
}
