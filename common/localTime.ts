export const twoDigits = (part: number): string => String(part).padStart(2, '0');

/** A moment's day on this machine's calendar, as YYYY-MM-DD. */
export function localDate(moment: number | Date): string {
  const date = new Date(moment);
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** A moment on this machine's clock, as HH:MM:SS.mmm. Most callers cut off what they don't show. */
export function localTime(moment: number | Date): string {
  const date = new Date(moment);
  const clock = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${clock}.${String(date.getMilliseconds()).padStart(3, '0')}`;
}

/** Hours and minutes, for texts that put them where the language wants them. */
export const clockOf = (moment: number | Date) =>
  localTime(moment).slice(0, 5).split(':') as [string, string];
