import type { Cookie } from '../../types';
import type { Extension } from '../extension';
import { readSetCookie } from './readSetCookie';

interface BrowserCookie extends Omit<Cookie, 'sameSite' | 'expires'> {
  sameSite: string;
  expirationDate?: number;
}

const sameSites = { strict: 'Strict', lax: 'Lax', no_restriction: 'None' } as const;

/** The browser's cookies. Only the browser decides which ones an address gets and which ones may be stored. */
export class BrowserCookies {
  /** Its answers, by address, until any cookie changes. */
  private readonly known = new Map<string, Promise<Cookie[]>>();

  constructor(private readonly extension: Extension) {
    extension.told.on(name => name === 'cookies' && this.known.clear());
    extension.lost.on(() => this.known.clear());
  }

  async of(url: string): Promise<Cookie[]> {
    const place = url.replace(/[?#].*/, '');
    let asked = this.known.get(place);
    if (!asked) {
      asked = this.ask(place);
      this.known.set(place, asked);
      asked.catch(() => this.known.delete(place));
    }
    const now = Date.now() / 1000;
    // The browser tells of an end only when somebody asks it for the cookie.
    return (await asked).filter(({ expires = Infinity }) => expires > now);
  }

  async set(cookie: Cookie): Promise<void> {
    await this.change('Storage.setCookies', { cookies: [cookie] });
  }

  async clear(): Promise<void> {
    await this.change('Storage.clearCookies');
  }

  /** What an answer of this address wants to have kept, as lines of its Set-Cookie headers. */
  async keep(url: string, lines: string[]): Promise<void> {
    const cookies = lines.map(line => readSetCookie(line, url)).filter(Boolean);
    await this.extension.call('setCookies', cookies);
    this.known.clear();
  }

  private async ask(url: string): Promise<Cookie[]> {
    const cookies = await this.extension.call<BrowserCookie[]>('cookiesFor', url);
    return cookies.map(({ name, value, domain, path, secure, httpOnly, sameSite, expirationDate }) => ({
      name,
      value,
      domain,
      path,
      secure,
      httpOnly,
      sameSite: sameSites[sameSite as keyof typeof sameSites],
      expires: expirationDate,
    }));
  }

  private async change(method: string, params?: Record<string, unknown>): Promise<void> {
    // Who asks from now on is answered after the change.
    this.known.clear();
    const worker = await this.extension.worker;
    await worker.send(method, params);
    this.known.clear();
  }
}
