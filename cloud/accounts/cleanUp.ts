import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import { type Route, redirect } from '../route';
import { forAccount } from '../web/forAccount';
import { page } from '../web/page';
import { siteTexts } from '../web/siteTexts';
import { sizeText } from '../web/sizeText';
import { userInfoOf } from './userInfo';

const path = '/disk/cleardir';
const mostFiles = 50;

const style = `
  ul { margin: 0 0 16px; padding: 0; list-style: none; }
  label { display: flex; gap: 8px; padding: 8px 0; cursor: pointer; }
  label span { margin-left: auto; color: var(--text-soft); white-space: nowrap; }`;

/** Makes room in the drive, beginning with what takes most of it. */
export const cleanUpRoutes = (cloud: Cloud, host: string): Route[] => [
  {
    host,
    method: 'GET',
    path,
    run: request =>
      forAccount(request, cloud, account => {
        const { lang, text } = siteTexts(request);
        const { nick_name, used_space, total_space } = userInfoOf(account, cloud);
        const rows = cloud.store.library.largest(account.uid, mostFiles).map(
          ({ key, name, size }) =>
            `<li><label><input type="checkbox" name="file" value="${key}"> ${escapeHtml(name)}
<span>${sizeText(size)}</span></label></li>`,
        );
        return page({
          title: text('清理存储空间'),
          lang,
          style,
          body: `<main><h1>${text('清理存储空间')}</h1>
<p>${escapeHtml(nick_name)} · ${sizeText(used_space)} / ${sizeText(total_space)}</p>
<form method="post"><ul>${rows.join('')}</ul>
<button class="main">${text('永久删除所选文件')}</button></form></main>`,
        });
      }),
  },
  {
    host,
    method: 'POST',
    path,
    run: request =>
      forAccount(request, cloud, async ({ uid }) => {
        const { drive, rights } = cloud.store;
        const chosen = (await request.form()).getAll('file');
        // The page may have stood open for long: some may be gone.
        const there = chosen.filter(key => rights.find('change', uid, key)?.is_dir === 0);
        drive.erase(uid, there, 'change');
        return redirect(path);
      }),
  },
];
