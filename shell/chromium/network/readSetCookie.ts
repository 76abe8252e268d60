/** As `chrome.cookies.set` takes it. */
export interface NewCookie {
  url: string;
  name: string;
  value: string;
  domain?: string;
  path?: string;
  secure: boolean;
  httpOnly: boolean;
  sameSite: string;
  /** In seconds since 1970. */
  expirationDate?: number;
}

const sameSites: Record<string, string> = { none: 'no_restriction', lax: 'lax', strict: 'strict' };

/** Reads a line of a Set-Cookie header as browsers do. */
export function readSetCookie(line: string, url: string): NewCookie | undefined {
  const [pair = '', ...rest] = Buffer.from(line, 'latin1').toString().split(';');
  const attributes = new Map(
    rest.map(part => {
      const [name = '', ...value] = part.split('=');
      return [name.trim().toLowerCase(), value.join('=').trim()];
    }),
  );
  // A partitioned cookie counts only within one surrounding page, and the host's requests have none.
  if (attributes.has('partitioned')) return undefined;
  const [, name = '', value = ''] = /^(?:([^=]*)=)?(.*)$/s.exec(pair)!;
  const age = Number.parseInt(attributes.get('max-age') ?? '', 10);
  const end = Number.isFinite(age) ? Date.now() + age * 1000 : Date.parse(attributes.get('expires') ?? '');
  const path = attributes.get('path');
  return {
    url,
    name: name.trim(),
    value: value.trim(),
    domain: attributes.get('domain') || undefined,
    path: path?.startsWith('/') ? path : undefined,
    secure: attributes.has('secure'),
    httpOnly: attributes.has('httponly'),
    sameSite: sameSites[attributes.get('samesite')?.toLowerCase() ?? ''] ?? 'unspecified',
    expirationDate: Number.isFinite(end) ? end / 1000 : undefined,
  };
}
