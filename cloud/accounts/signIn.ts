import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, json, type Route, redirect, refuse } from '../route';
import { newKey } from '../store/secrets';
import { page } from '../web/page';
import { cookieHeaders, newToken, secretAnswer } from './signInCookies';

/** What trades a provider's code for a session: in the sign-in frames, and as plain calls. */
export const signInRoutes = (cloud: Cloud): Route[] => {
  const site = new URL(cloud.config.siteAddress).hostname;
  const user = new URL(cloud.config.userAddress).hostname;
  const verifyCode = (request: CloudRequest) => {
    const code = request.query.get('code') ?? '';
    return request.query.get('state') === 'login' ? finishTolvo(code, cloud) : ticket(code, cloud);
  };
  return [
    { host: user, method: 'GET', path: '/login/verify_code', run: verifyCode },
    { host: site, method: 'GET', path: '/login/verify_code', run: verifyCode },
    { host: user, method: 'GET', path: '/login/done', run: () => done('"zt_login_ok"') },
    {
      host: site,
      method: 'GET',
      path: '/yelk_connect',
      run({ headers, query }) {
        // Any other page could send a browser here with a code of its own, and so into another account.
        const isFromProvider = headers.referer === `${cloud.config.yelkAddress}/`;
        if (headers['sec-fetch-site'] && !isFromProvider)
          return refuse(403, 'Sign in on the provider’s page.');
        return finishYelk(query.get('code') ?? '', cloud);
      },
    },
    {
      host: site,
      method: 'POST',
      path: '/api/v3/account/get_ticket',
      async run(request) {
        const body = (await request.json()) as { code?: unknown } | undefined;
        return ticket(String(body?.code), cloud);
      },
    },
  ];
};

/** The client reads the credential from the address of the page that follows. */
function finishTolvo(code: string, cloud: Cloud): Answer {
  const session = startSession(code, cloud);
  if (!session) return expired();
  const credential = new URLSearchParams({
    ...session,
    harbel_zt_openid: newKey(),
    harbel_zt_access_token: newKey(),
    harbel_zt_refresh_token: newKey(),
    hb_uf: '1',
  });
  const headers = { 'set-cookie': cookieHeaders(newToken(), cloud) };
  return secretAnswer(redirect(`${cloud.config.userAddress}/login/done?${credential}`, headers));
}

/** Here the credential is in the cookies, and never in an address. */
function finishYelk(code: string, cloud: Cloud): Answer {
  const session = startSession(code, cloud);
  if (!session) return expired();
  const credential = {
    ...session,
    hb_uf: '1',
    uin: `8${session.uid}`,
    harbel_yelk_openid: newKey(),
    harbel_yelk_access_token: newKey(),
    harbel_yelk_refresh_token: newKey(),

    ...newToken(),
  };
  return done('{ action: "yelk_login_ok" }', { 'set-cookie': cookieHeaders(credential, cloud) });
}

function startSession(code: string, { store }: Cloud): { uid: string; uid_key: string } | undefined {
  const taken = store.sessions.takeCode(code);
  return taken && { uid: String(taken.uid), uid_key: store.sessions.start(taken.uid) };
}

function ticket(code: string, cloud: Cloud): Answer {
  const session = startSession(code, cloud);
  if (!session) return secretAnswer(json({ ret: -1, msg: '登录码无效或已过期' }));
  const { info } = cloud.store.accounts.get(Number(session.uid))!;
  const data = {
    ...session,
    nickname: info.nick_name,
    avatar_url: `${cloud.config.siteAddress}/avatar/${session.uid}.png`,
    expires_in: 30 * 86400,
  };
  return secretAnswer(json({ ret: 0, data }));
}

/** The message names no receiver, because a page from a file has no origin; it holds no secret. */
const done = (message: string, headers: Answer['headers'] = {}): Answer =>
  secretAnswer(
    page({
      title: '登录成功',
      body: `<main><h1>登录成功</h1></main><script>parent.postMessage(${message}, '*')</script>`,
      headers,
    }),
  );

const expired = (): Answer => ({
  ...secretAnswer(
    page({ title: '登录已过期', body: '<main><h1>登录已过期</h1><p>请重新选择账号。</p></main>' }),
  ),
  status: 400,
});
