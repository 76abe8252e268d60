import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import { type Route, redirect } from '../route';
import { forAccount } from '../web/forAccount';
import { page } from '../web/page';
import { siteTexts } from '../web/siteTexts';
import { membership, normalSpace } from './userInfo';

const path = '/unfreeze';

/** The way out for an account that had more files than room for too long. */
export const unfreezeRoutes = (cloud: Cloud, host: string): Route[] => [
  {
    host,
    method: 'GET',
    path,
    run: request =>
      forAccount(request, cloud, ({ info }) => {
        const { lang, text } = siteTexts(request);
        const isFrozen = info.space_clean_info.user_status === 2;
        const way = isFrozen
          ? `<form method="post"><button class="main">${text('开通超级会员并解冻')}</button></form>`
          : '';
        return page({
          title: text('解冻账号'),
          lang,
          body: `<main><h1>${text('解冻账号')}</h1>
<p>${escapeHtml(info.nick_name)} · ${text(isFrozen ? '账号已冻结' : '账号状态正常')}</p>${way}</main>`,
        });
      }),
  },
  {
    host,
    method: 'POST',
    path,
    run: request =>
      forAccount(request, cloud, ({ uid, info }) => {
        const { accounts, clock } = cloud.store;
        const bought = membership('superMember', clock.now(), info);
        accounts.setInfo(uid, { ...info, ...bought, space_clean_info: normalSpace });
        return redirect(path);
      }),
  },
];
