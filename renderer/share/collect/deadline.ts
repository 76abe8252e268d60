import { localDate, twoDigits } from '../../../common/localTime';

/** The heads of a calendar's columns, to be translated. */
export const weekdayLabels = [
  '星期日(简)',
  '星期一(简)',
  '星期二(简)',
  '星期三(简)',
  '星期四(简)',
  '星期五(简)',
  '星期六(简)',
] as const;

/** The cells of a month's calendar: empty ones up to the first day, then the days. January is 0. */
export function monthDayGrid(year: number, month: number): (number | undefined)[] {
  const before = new Date(year, month, 1).getDay();
  const days = new Date(year, month + 1, 0).getDate();
  return [...Array<undefined>(before).fill(undefined), ...Array.from({ length: days }, (_, day) => day + 1)];
}

export function formatDeadlineText(date: Date, hour: number, minute: number): string {
  return `${localDate(date)} ${twoDigits(hour)}:${twoDigits(minute)}`;
}
