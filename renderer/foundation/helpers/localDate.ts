/** The day of a moment on this machine's calendar, as YYYY-MM-DD. */
export function localDate(moment: number | Date): string {
  const date = new Date(moment);
  const two = (part: number) => String(part).padStart(2, '0');
  return `${String(date.getFullYear()).padStart(4, '0')}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}
