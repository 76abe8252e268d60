import type { PlatformAdapter } from '../platform/PlatformAdapter';
import type { Ticket } from './AuthApi';

/** How an ordinary browser keeps the session. The desktop's pages have their host, and no cookies. */
export function keepSignInCookies(platform: PlatformAdapter, domain: string, ticket: Ticket): void {
  const cookie = {
    domain,
    path: '/',
    maxAge: ticket.expiresIn,
    secure: globalThis.location?.protocol === 'https:',
    sameSite: 'Lax',
  };
  platform.cookie.set('uid', ticket.uid, cookie);
  platform.cookie.set('uid_key', ticket.uidKey, cookie);
}

export function readSignInCookies(): { uid: string; uidKey: string } | undefined {
  const [uid, uidKey] = [readCookie('uid'), readCookie('uid_key')];
  return uid && uidKey ? { uid, uidKey } : undefined;
}

export function clearSignInCookies(platform: PlatformAdapter, domain: string): void {
  for (const name of ['uid', 'uid_key']) platform.cookie.delete(name, { domain, path: '/' });
}

export function readCookie(name: string): string | undefined {
  const value = new RegExp(`(?:^|; )${name}=([^;]*)`).exec(globalThis.document?.cookie ?? '')?.[1];
  return value && decodeURIComponent(value);
}
