import { createHmac } from 'node:crypto';
import { isSame } from './store/secrets';

/** Addresses that nobody can guess or alter. They say themselves what they lead to, so they outlive a restart. */
export class SignedLinks {
  constructor(private readonly secret: Buffer) {}

  /** The same content always has the same link. */
  make(use: string, content: object): string {
    const text = Buffer.from(JSON.stringify(content)).toString('base64url');
    return `${text}.${this.sign(use, text)}`;
  }

  read<Content>(use: string, link: string): Content | undefined {
    const [text = '', signature = ''] = link.split('.');
    if (!isSame(signature, this.sign(use, text))) return undefined;
    return JSON.parse(Buffer.from(text, 'base64url').toString());
  }

  /** What a caller shows beside the link. */
  cookieOf(link: string): string {
    return this.sign('cookie', link);
  }

  isCookieOf(link: string, cookie = ''): boolean {
    return isSame(cookie, this.cookieOf(link));
  }

  private sign(use: string, text: string): string {
    return createHmac('sha256', this.secret).update(`${use} ${text}`).digest('base64url');
  }
}
