import { createDecipheriv, createHash } from 'node:crypto';
import { isWithinDomain } from '../../common/hosts';
import type { Cloud } from '../Cloud';
import { json, type Route, redirect, refuse } from '../route';
import { signedIn } from '../signedIn';
import { cookieHeaders, newToken, secretAnswer } from './signInCookies';

const ticketFields = /^harbel_(zt|yelk)_(openid|access_token|refresh_token)$/;

/** Takes a signed-in user from the client to the product's pages in a browser, signed in there as well. */
export const jumpRoutes = (cloud: Cloud, host: string): Route[] => {
  return [
    {
      host,
      method: 'POST',
      path: '/api/v3/account/userlogin/gen_harbel_code',
      run(request) {
        const account = signedIn(request, cloud);
        if (!account) return json({ ret: 190011, msg: '您的登录信息已失效，请重新登录' });
        const ticketKey = createHash('md5').update(request.cookies.get('uid_key')!).digest();
        return json({ ret: 0, result: { code: cloud.store.sessions.makeCode(account.uid, ticketKey) } });
      },
    },
    {
      host,
      method: 'GET',
      path: '/jump/',
      isAction: true,
      run({ query }) {
        const target = query.get('s_url') ?? '';
        if (!isOurs(target, cloud)) return refuse(400, 's_url is not an address of the product.');
        const taken = cloud.store.sessions.takeCode(query.get('code') ?? '');
        const token = query.get('token');
        const ticket = token && taken?.ticketKey ? readTicket(token, taken.ticketKey) : {};
        // The page is still worth showing to someone whose code has run out.
        if (!taken) return secretAnswer(redirect(new URL(target).href));
        if (!ticket) return refuse(400, 'The token is not of this session.');
        const uid_key = cloud.store.sessions.start(taken.uid);
        const cookies = { uid: String(taken.uid), uid_key, ...ticket, ...newToken() };
        return secretAnswer(redirect(new URL(target).href, { 'set-cookie': cookieHeaders(cookies, cloud) }));
      },
    },
  ];
};

function isOurs(address: string, { config }: Cloud): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return /^https?:$/.test(protocol) && isWithinDomain(hostname, config.webDomain);
}

function readTicket(token: string, key: Buffer): Record<string, string> | undefined {
  try {
    const cipher = createDecipheriv('aes-128-ecb', key, null);
    const text = Buffer.concat([cipher.update(token, 'base64'), cipher.final()]).toString();
    const fields = Object.entries(JSON.parse(text) as Record<string, unknown>);
    const isSound = fields.every(
      ([name, value]) => ticketFields.test(name) && /^[\w-]+$/.test(String(value)),
    );
    return isSound ? (Object.fromEntries(fields) as Record<string, string>) : undefined;
  } catch {
    return undefined;
  }
}
