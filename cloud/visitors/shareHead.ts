/*
 * Makes the markup at the top of share pages: the head with name, giver and end date, and the
 * breadcrumb below it. Both give back strings that go into a page's body as they are, so names are
 * escaped here.
 */
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import type { Share } from '../store/ShareTable';
import { clientLinks, nameMarkup } from './visitorPage';
import { type VisitorTexts, visitorTexts } from './visitorTexts';

/** What was shared, by whom and how long. Clients download files, no notes. */
export function shareHead(share: Share, request: CloudRequest, { store }: Cloud): string {
  const texts = visitorTexts(request);
  const { nick_name } = store.accounts.get(share.uid)!.info;
  const giver = texts.say('{{name}}的分享', { name: texts.name(nick_name) });
  // Without an end date the share stays open. `end` may hold a `<time>` element and must not be
  // escaped, while `giver` is plain text and must be.
  const end = share.expires
    ? texts.say('{{time}} 前有效', { time: texts.time(share.expires) })
    : texts.say('永久有效');
  const hasFiles = store.shares.nodes(share).length > 0;
  return `<div class="head"><div><h1>${nameMarkup(share.name)}</h1>
<p>${escapeHtml(giver)} · ${end}</p></div>
${hasFiles ? clientLinks(texts, `/s/${share.key}/client`, texts.say('在客户端下载')) : ''}</div>`;
}

/** From the first page down to what is shown. */
export function breadcrumb(
  { key, name }: Share,
  path: readonly { key: string; name: string }[],
  texts: VisitorTexts,
): string {
  // The last step is where the visitor is, so it gets no link: [A, B] in share S gives links to S
  // and A, then B as text. The path must not be empty.
  const above = path.slice(0, -1).map(node => ({ name: node.name, query: `?dir=${node.key}` }));
  const steps = [{ name, query: '' }, ...above].map(
    ({ name, query }) => `<li><a href="/s/${key}${query}">${nameMarkup(name)}</a></li>`,
  );
  const here = `<li aria-current="page">${nameMarkup(path.at(-1)!.name)}</li>`;
  return `<nav aria-label="${texts.say('位置')}"><ol>${steps.join('')}${here}</ol></nav>`;
}
