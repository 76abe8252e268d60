import { renderSVG } from 'uqr';
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, redirect, refuse } from '../route';
import type { Account, Provider } from '../store/AccountTable';
import { page } from '../web/page';
import { signInTexts } from '../web/signInTexts';
import { addAccount } from './addAccount';
import { secretAnswer } from './signInCookies';

interface SignInPage {
  provider: Provider;
  title: 'Tolvo登录' | 'Yelk登录';
  host: string;
  path: string;
  /** Where a chosen account may be sent, and nowhere else. */
  target: string;
  /** Whether the address of that place is encoded once more than the query asks for. */
  encoded: boolean;
}

/** Browsers then tell the service that its code comes from here. */
const namesItself = 'origin';

export const providerRoutes = (cloud: Cloud): Route[] => {
  const { tolvoAddress, yelkAddress, userAddress, siteAddress } = cloud.config;
  const pages: SignInPage[] = [
    {
      provider: 'tolvo',
      title: 'Tolvo登录',
      host: new URL(tolvoAddress).hostname,
      path: '/connect/qrconnect',
      target: `${userAddress}/login/verify_code`,
      encoded: false,
    },
    {
      provider: 'yelk',
      title: 'Yelk登录',
      host: new URL(yelkAddress).hostname,
      path: '/connect/',
      target: `${siteAddress}/yelk_connect`,
      encoded: true,
    },
  ];
  return pages.flatMap(each => [
    { host: each.host, method: 'GET', path: each.path, run: request => show(each, request, cloud) },
    { host: each.host, method: 'POST', path: each.path, run: request => choose(each, request, cloud) },
  ]);
};

function show(signIn: SignInPage, request: CloudRequest, { store }: Cloud, refused = false): Answer {
  if (!targetOf(signIn, request)) return refuse(400, 'redirect_uri is not one of the product.');
  const { provider, title, host } = signIn;
  // Both pages offer all accounts; those made here come first.
  const isOwn = (account: Account) => Number(account.provider === provider);
  const accounts = store.accounts.list().sort((a, b) => isOwn(b) - isOwn(a));
  const { lang, text, name } = signInTexts(request);
  const buttons = accounts.map(
    ({ uid, info }) => `<button name="account" value="${uid}">${escapeHtml(name(info.nick_name))}</button>`,
  );
  return secretAnswer(
    page({
      title: text(title),
      lang,
      style: `
        body { display: flex; flex-direction: column; justify-content: center; height: 100vh; padding: 8px;
          background: var(--sheet); text-align: center; }
        svg { flex: 0 1 208px; min-height: 120px; margin-bottom: 12px; }
        p { margin-bottom: 8px; }
        .row { justify-content: center; }`,
      body: `${renderSVG(`http://${host}${signIn.path}`, { border: 0, blackColor: '#152221' })}
<p role="status">${text(refused ? '已拒绝登录，可以重新选择账号' : '或选择本机云上的账号')}</p>
<form method="post" class="row">
${buttons.join('\n')}
<button name="account" value="new">${text('新建账号')}</button>
<button name="account" value="none" class="plain">${text('拒绝')}</button>
</form>`,
    }),
    namesItself,
  );
}

async function choose(signIn: SignInPage, request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const target = targetOf(signIn, request);
  if (!target) return refuse(400, 'redirect_uri is not one of the product.');
  const choice = (await request.form()).get('account');
  if (choice === 'none') return show(signIn, request, cloud, true);
  const { accounts, sessions } = cloud.store;
  const account = choice === 'new' ? addAccount(signIn.provider, cloud.store) : accounts.get(Number(choice));
  if (!account) return refuse(400, 'There is no such account.');
  target.searchParams.set('code', sessions.makeCode(account.uid));
  target.searchParams.set('state', request.query.get('state') ?? '');
  return secretAnswer(redirect(target.href), namesItself);
}

function targetOf({ target, encoded }: SignInPage, { query }: CloudRequest): URL | undefined {
  const given = query.get('redirect_uri') ?? '';
  const text = encoded ? decode(given) : given;
  if (!URL.canParse(text)) return undefined;
  const address = new URL(text);
  return address.origin + address.pathname === target ? address : undefined;
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return '';
  }
}
