/** An address as it may be logged: query and fragment can carry the key of a sign-in. */
export function withoutQuery(url: string): string {
  return url.replace(/[?#].*$/s, '');
}
