const digits = (value: number, count = 2) => String(value).padStart(count, '0');

/** YYYY-MM-DD */
export function localDate(at: Date): string {
  return `${at.getFullYear()}-${digits(at.getMonth() + 1)}-${digits(at.getDate())}`;
}

/** HH:MM:SS.mmm */
export function localTime(at: Date): string {
  const clock = [at.getHours(), at.getMinutes(), at.getSeconds()].map(value => digits(value)).join(':');
  return `${clock}.${digits(at.getMilliseconds(), 3)}`;
}
