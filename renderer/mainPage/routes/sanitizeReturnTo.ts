/** Any fixed address would do: a path that leads away from it is refused. */
const base = 'https://page.invalid';

const maxLength = 2048;
const maxDecodings = 5;

/** Parameters that hold secrets, which the next page must not get. */
const sensitiveReturnToKeys: ReadonlySet<string> = new Set([
  'code',
  'state',
  'token',
  'uid_key',
  'access_token',
  'refresh_token',
  'id_token',
  'ticket',
  'pwd_token',
]);
const isSensitive = (key: string) => sensitiveReturnToKeys.has(key.toLowerCase());

/** The path inside the application to which an address may lead back; "/" for anything doubtful. */
export function sanitizeReturnTo(value: unknown): string {
  if (typeof value !== 'string' || !value || value.length > maxLength) return '/';
  try {
    const decoded = decodeFully(value);
    const target = new URL(value, base);
    if (decoded === undefined || target.origin !== base) return '/';
    const path = decodeURIComponent(new URL(decoded, base).pathname).toLowerCase();
    if (/^\/(login|verify-pwd)(\/|$)/.test(path)) return '/';

    for (const key of [...target.searchParams.keys()]) if (isSensitive(key)) target.searchParams.delete(key);
    const fragment = new URLSearchParams(target.hash.slice(1));
    const hash = [...fragment.keys()].some(isSensitive) ? '' : target.hash;
    return target.pathname + target.search + hash;
  } catch {
    return '/';
  }
}

/** Nothing when one of its forms isn't a plain path, or when there is no end to its decoding. */
function decodeFully(value: string): string | undefined {
  let current = value;
  for (let pass = 1; pass <= maxDecodings; pass++) {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: browsers drop them, and "/\t/host" leads elsewhere
    if (!/^\/(?!\/)[^\\\u0000-\u0020\u007f]*$/.test(current)) return undefined;
    const next = decodeURIComponent(current);
    if (next === current) return current;
    current = next;
  }
  return undefined;
}
