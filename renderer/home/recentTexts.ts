import { localDate } from '../../common/localTime';
import type { FeedAction } from '../feed/records';
import { dayBounds, formatListTime } from '../fileList/kinds/listTime';
import { translate, translateRuntimeText } from '../foundation/i18n/i18n';
import type { UiText } from '../foundation/i18n/uiTexts';

const actions: Record<string, UiText> = {
  1: '上传(动态)',
  2: '下载(动态)',
  3: '分享(动态)',
  4: '查看(动态)',
  5: '移动(动态)',
  6: '重命名(动态)',
  7: '收藏(动态)',
  8: '创建(动态)',
  9: '编辑(动态)',
};
/** What it was done on; a computer goes without saying. */
const sources: Record<string, string> = { pc: '', ios: 'iPhone', android: 'Android', mac: 'Mac' };

/** "iPhone创建". What nobody knows here shows as it came. */
export function recentActionText({ feedType, source }: Partial<FeedAction>): string {
  const known = actions[feedType ?? ''];
  const action = known ? translateRuntimeText(known) : (feedType ?? '');
  const device = source === 'web' ? translate('网页(来源)') : (sources[source ?? ''] ?? source);
  return device ? translate('{{source}}{{action}}', { source: device, action }) : action;
}

/** "今天", "昨天", "12-24" */
export const homeDayLabel = (dayId: number): string =>
  recentDayWord(dayId) ?? localDate(dayId * 1000).slice(-5);

/** "今天", "昨天", "12-24", "2025-12-24" */
export const recentDayLabel = (dayId: number): string => recentDayWord(dayId) ?? formatListTime(dayId * 1000);

function recentDayWord(dayId: number): string | undefined {
  const { todayStart, yesterdayStart, todayEnd } = dayBounds();
  const day = dayId * 1000;
  if (day >= todayStart && day < todayEnd) return translate('今天');
  if (day >= yesterdayStart && day < todayStart) return translate('昨天');
  return undefined;
}
