import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, redirect, refuse } from '../route';
import type { Account, AccountInfo } from '../store/AccountTable';
import { forAccount } from '../web/forAccount';
import { page } from '../web/page';
import { type SiteText, siteTexts } from '../web/siteTexts';
import { membership, userInfoOf } from './userInfo';

const gigabyte = 1024 ** 3;

interface Offer {
  label: SiteText;
  /** What it does to the account. */
  buy(info: AccountInfo, now: number): Partial<AccountInfo>;
}

const offers: Record<string, Offer> = {
  superMember: { label: '开通超级会员（一年）', buy: (info, now) => membership('superMember', now, info) },
  member: { label: '开通会员（一年）', buy: (info, now) => membership('member', now, info) },
  none: { label: '结束会员', buy: (info, now) => membership('none', now, info) },
  capacity: {
    label: '增加 100 GB 空间',
    buy: ({ total_space }) => ({ total_space: total_space + 100 * gigabyte }),
  },
};

const titles: Record<string, SiteText> = {
  '/vip': '会员中心',
  '/vip/privilege': '会员特权',
  '/vip/capacity': '存储空间',
};
const tiers: SiteText[] = ['未开通会员', 'Harbel会员', 'Harbel超级会员'];

/** Nothing is paid: a click is enough. */
export const membershipRoutes = (cloud: Cloud, host: string): Route[] =>
  Object.entries(titles).flatMap(([path, title]) => [
    {
      host,
      method: 'GET',
      path,
      run: request => forAccount(request, cloud, account => show(request, title, account, cloud)),
    },
    {
      host,
      method: 'POST',
      path,
      run: request => forAccount(request, cloud, account => buy(request, account, cloud)),
    },
  ]);

function show(request: CloudRequest, title: SiteText, account: Account, cloud: Cloud): Answer {
  const { lang, text } = siteTexts(request);
  const { nick_name, harbel_flag, used_space, total_space } = userInfoOf(account, cloud);
  const size = (bytes: number) => `${(bytes / gigabyte).toFixed(1)} GB`;
  const buttons = Object.entries(offers).map(
    ([name, { label }], at) =>
      `<button name="offer" value="${name}"${at ? '' : ' class="main"'}>${text(label)}</button>`,
  );
  return page({
    title: text(title),
    lang,
    body: `<main><h1>${text(title)}</h1>
<p>${escapeHtml(nick_name)} · ${text(tiers[harbel_flag]!)} · ${size(used_space)} / ${size(total_space)}</p>
<form method="post" class="row">${buttons.join('\n')}</form></main>`,
  });
}

async function buy(request: CloudRequest, { uid, info }: Account, { store }: Cloud): Promise<Answer> {
  const offer = offers[(await request.form()).get('offer') ?? ''];
  if (!offer) return refuse(400, 'There is no such offer.');
  store.accounts.setInfo(uid, { ...info, ...offer.buy(info, store.clock.now()) });
  return redirect(request.path);
}
