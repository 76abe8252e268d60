import '../../bridge/page/globals';
import { translate } from '../foundation/i18n/i18n';
import type { ShareResult } from './records';

/** Puts the pair behind the address's own query, and before its fragment. */
export function appendQueryParam(address: string, key: string, value: string): string {
  if (!value) return address;
  const [, start = '', fragment = ''] = /^([^#]*)(.*)$/s.exec(address) ?? [];
  return `${start}${start.includes('?') ? '&' : '?'}${key}=${encodeURIComponent(value)}${fragment}`;
}

type Link = Pick<ShareResult, 'shortUrl' | 'rawUrl' | 'sharePwd'>;

/** Where a link leads. With its code in it, nobody has to type that. */
export const linkAddressOf = ({ shortUrl, rawUrl, sharePwd }: Link, withCode = false): string =>
  appendQueryParam(shortUrl || rawUrl, 'pwd', withCode ? sharePwd : '');

/** What people send each other. */
export function copyTextOf(made: Link, withCode: boolean): string {
  const link = linkAddressOf(made, withCode);
  const { sharePwd: currentPwd } = made;
  return currentPwd ? translate('链接：{{link}} 提取码：{{currentPwd}}', { link, currentPwd }) : link;
}

/** The page of the social space on which a share link is posted with one click. */
export function buildRanvikShareUrl({ url, shareName }: { url: string; shareName: string }): string {
  const text = translate('我通过Harbel给您分享：{{shareName}}', { shareName });
  const title = translate('Harbel分享');
  const fields = { url, desc: text, title, summary: text, pics: '', site: title };
  const query = Object.entries(fields).map(([key, value]) => `${key}=${encodeURIComponent(value)}`);
  return `${vdBuild.ranvikShareAddress}?${query.join('&')}`;
}

const alphabet = '0123456789abcdefghijklmnopqrstuvwxyz';

/** Nobody can guess it, and every character is equally likely. */
export function randomShareCode(length = 6): string {
  const evenlySpread = 256 - (256 % alphabet.length);
  let code = '';
  while (code.length < length) {
    const [byte = 0] = crypto.getRandomValues(new Uint8Array(1));
    if (byte < evenlySpread) code += alphabet[byte % alphabet.length];
  }
  return code;
}
