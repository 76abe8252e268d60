import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, redirect, refuse } from '../route';
import { signedIn } from '../signedIn';
import type { Account, AccountInfo } from '../store/AccountTable';
import { membership, userInfoOf } from '../userInfo';
import { escapeText, page, signInFirst } from './page';

const gigabyte = 1024 ** 3;

/** What can be had here, and what it does to the account. */
const offers: Record<string, { label: string; buy(info: AccountInfo, now: number): Partial<AccountInfo> }> = {
  superMember: { label: '开通超级会员（一年）', buy: (info, now) => membership('superMember', now, info) },
  member: { label: '开通会员（一年）', buy: (info, now) => membership('member', now, info) },
  none: { label: '结束会员', buy: (info, now) => membership('none', now, info) },
  capacity: {
    label: '增加 100 GB 空间',
    buy: ({ total_space }) => ({ total_space: total_space + 100 * gigabyte }),
  },
};

const tiers = ['未开通会员', 'Harbel会员', 'Harbel超级会员'];

/** Nothing is paid: a click is enough. */
export const membershipRoutes = (cloud: Cloud, host: string): Route[] =>
  Object.entries({ '/vip': '会员中心', '/vip/privilege': '会员特权', '/vip/capacity': '存储空间' }).flatMap(
    ([path, title]) => [
      {
        host,
        method: 'GET',
        path,
        run: request => forAccount(request, cloud, account => show(title, account, cloud)),
      },
      {
        host,
        method: 'POST',
        path,
        run: request => forAccount(request, cloud, account => buy(request, account, cloud)),
      },
    ],
  );

function forAccount(
  request: CloudRequest,
  cloud: Cloud,
  run: (account: Account) => Answer | Promise<Answer>,
) {
  const account = signedIn(request, cloud);
  return account ? run(account) : signInFirst(request, cloud);
}

function show(title: string, account: Account, cloud: Cloud): Answer {
  const { nick_name, harbel_flag, used_space, total_space } = userInfoOf(account, cloud);
  const size = (bytes: number) => `${(bytes / gigabyte).toFixed(1)} GB`;
  const buttons = Object.entries(offers).map(
    ([name, { label }], at) =>
      `<button name="offer" value="${name}"${at ? '' : ' class="main"'}>${label}</button>`,
  );
  return page({
    title,
    body: `<main><h1>${title}</h1>
<p>${escapeText(nick_name)}：${tiers[harbel_flag] ?? ''}，已用 ${size(used_space)}，共 ${size(total_space)}</p>
<form method="post" class="row">${buttons.join('\n')}</form></main>`,
  });
}

async function buy(request: CloudRequest, { uid, info }: Account, { store }: Cloud): Promise<Answer> {
  const offer = offers[(await request.form()).get('offer') ?? ''];
  if (!offer) return refuse(400, 'There is no such offer.');
  store.accounts.setInfo(uid, { ...info, ...offer.buy(info, store.clock.now()) });
  return redirect(request.path);
}
