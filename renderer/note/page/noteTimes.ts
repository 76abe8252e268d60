import { clockOf, localDate } from '../../../common/localTime';
import { type DayBounds, dayBounds } from '../../fileList/kinds/listTime';
import { translate } from '../../foundation/i18n/i18n';

const day = 86_400_000;

/** "今天 09:05", "12-24 09:05". */
export function formatNoteListTime(time: number, { todayStart, todayEnd }: DayBounds = dayBounds()): string {
  const [hour, minute] = clockOf(time);
  return time >= todayStart && time < todayEnd
    ? translate('今天 {{hour}}:{{minute}}', { hour, minute })
    : `${localDate(time).slice(-5)} ${hour}:${minute}`;
}

/** How long a deleted note can still be restored. */
export function noteDaysLeftLabel(clearTime: number | undefined, now = Date.now()): string {
  if (!clearTime) return '';
  const remaining = Math.max(Math.ceil((clearTime - now) / day), 0);
  return translate('{{remaining}}天后自动删除', { remaining });
}
