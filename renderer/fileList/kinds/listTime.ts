import { clockOf, localDate } from '../../../common/localTime';
import { translate } from '../../foundation/i18n/i18n';

/** Moments of the calendar in milliseconds. A list takes them once for all its rows. */
export interface DayBounds {
  yesterdayStart: number;
  todayStart: number;
  todayEnd: number;
  year: number;
}

export function dayBounds(now: number | Date = Date.now()): DayBounds {
  const date = new Date(now);
  // Days of 23 or 25 hours come out right, as the calendar does the counting.
  const midnight = (days: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime();
  return {
    yesterdayStart: midnight(-1),
    todayStart: midnight(0),
    todayEnd: midnight(1),
    year: date.getFullYear(),
  };
}

/** "今天 09:05", "12-24", "2025-12-24": with the clock time of today and yesterday only. */
export const formatListTime = (time: number | Date, bounds = dayBounds()): string =>
  recentText(time, bounds) ?? dateText(time, bounds);

/** "今天 09:05", "12-24 09:05", "2025-12-24 09:05". */
export const formatListDateTime = (time: number | Date, bounds = dayBounds()): string =>
  recentText(time, bounds) ?? `${dateText(time, bounds)} ${clockOf(time).join(':')}`;

function recentText(time: number | Date, bounds: DayBounds): string | undefined {
  const moment = Number(time);
  // Later than today is a clock ahead of ours, and no day has a word for that.
  if (moment < bounds.yesterdayStart || moment >= bounds.todayEnd) return undefined;
  const [hh, mm] = clockOf(time);
  return moment >= bounds.todayStart
    ? translate('今天 {{hh}}:{{mm}}', { hh, mm })
    : translate('昨天 {{hh}}:{{mm}}', { hh, mm });
}

function dateText(time: number | Date, { year }: DayBounds): string {
  const date = localDate(time);
  return new Date(time).getFullYear() === year ? date.slice(-5) : date;
}
