import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { fileAnswer } from '../contents/fileAnswer';
import { isCount } from '../isCount';
import { type Answer, redirect } from '../route';
import { makeSharePass } from '../sharePass';
import { signedIn } from '../signedIn';
import type { DriveNode } from '../store/NodeTable';
import type { Share } from '../store/ShareTable';
import { escapeText } from '../web/page';
import { entryList } from './entryList';
import { clientLinks, gone, nameMarkup, visitorPage } from './visitorPage';
import { type VisitorTexts, visitorTexts } from './visitorTexts';

const pageSize = 500;

/** What was shared, or one of the folders in it, page by page. */
export function showFiles(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const texts = visitorTexts(request);
  const { shares, nodes } = cloud.store;
  const asked = request.query.get('dir');
  const shared = shares.nodes(share);
  if (!shared.length) return gone(texts);
  const dir = asked ?? topFolder(shared)?.key;
  const path = dir === undefined ? [] : pathTo(dir, share, cloud);
  if (!path || path.some(node => !node.is_dir)) return gone(texts);

  const from = Number(request.query.get('start'));
  const start = isCount(from) ? from : 0;
  const found = dir === undefined ? shared.slice(start) : nodes.childrenFrom(dir, start, pageSize + 1);
  const files = found.slice(0, pageSize);
  const isFirstLook = asked === null && !start && request.method === 'GET';
  if (isFirstLook && signedIn(request, cloud)?.uid !== share.uid) shares.countView(share);
  const here = `/s/${share.key}?${asked === null ? '' : `dir=${asked}&`}`;
  return visitorPage(texts, {
    title: share.name,
    scripts: ['ownTime.js'],
    body: `${head(share, request, cloud)}
${path.length ? breadcrumb(share, path, texts) : ''}
${files.length ? entryList(files, share.key, texts) : `<p class="empty">${texts.say('这里没有文件')}</p>`}
${turns(here, start, found.length > pageSize, texts)}`,
  });
}

function head(share: Share, request: CloudRequest, cloud: Cloud): string {
  const texts = visitorTexts(request);
  const { nick_name } = cloud.store.accounts.get(share.uid)!.info;
  const giver = texts.say('{{name}}的分享', { name: texts.name(nick_name) });
  const end = share.expires
    ? texts.say('{{time}} 前有效', { time: texts.time(share.expires) })
    : texts.say('永久有效');
  return `<div class="head"><div><h1>${nameMarkup(share.name)}</h1>
<p>${escapeText(giver)} · ${end}</p></div>
${clientLinks(texts, `/s/${share.key}/client`, texts.say('在客户端下载'))}</div>`;
}

/** The pass is made when it is wanted: it doesn't live as long as a page may stay open. */
export function openInClient(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const visitor = signedIn(request, cloud);
  const download = new URLSearchParams({
    share_key: makeSharePass(share, cloud),
    ...(visitor && { uin: String(visitor.uid) }),
  });
  return redirect(`harbel://download?${download}`, { 'referrer-policy': 'no-referrer' });
}

/** A single folder opens at once. */
const topFolder = (shared: readonly DriveNode[]) =>
  shared.length === 1 && shared[0]!.is_dir ? shared[0] : undefined;

/** From the first page down to the folder or document, unless that wasn't shared. */
function pathTo(key: string, share: Share, { store }: Cloud): DriveNode[] | undefined {
  const { shares, nodes } = store;
  const node = shares.holds(share, key) ? nodes.get(key) : undefined;
  if (!node) return undefined;
  const path = [node];
  while (shares.holds(share, path[0]!.parent)) path.unshift(nodes.get(path[0]!.parent)!);
  return path.slice(path[0]!.key === topFolder(shares.nodes(share))?.key ? 1 : 0);
}

function breadcrumb({ key, name }: Share, path: readonly DriveNode[], texts: VisitorTexts): string {
  const above = path.slice(0, -1).map(node => ({ name: node.name, query: `?dir=${node.key}` }));
  const steps = [{ name, query: '' }, ...above].map(
    ({ name, query }) => `<li><a href="/s/${key}${query}">${nameMarkup(name)}</a></li>`,
  );
  const here = `<li aria-current="page">${nameMarkup(path.at(-1)!.name)}</li>`;
  return `<nav aria-label="${texts.say('位置')}"><ol>${steps.join('')}${here}</ol></nav>`;
}

function turns(here: string, start: number, hasMore: boolean, { say }: VisitorTexts): string {
  const link = (to: number, text: string) => `<a href="${here}start=${to}">${text}</a>`;
  const before = start ? link(Math.max(0, start - pageSize), say('上一页')) : '';
  const after = hasMore ? link(start + pageSize, say('下一页')) : '';
  return before || after ? `<nav class="turns">${before}${after}</nav>` : '';
}

export async function sendFile(share: Share, request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const { store } = cloud;
  const id = request.query.get('id') ?? '';
  const node = store.shares.holds(share, id) ? store.nodes.get(id) : undefined;
  if (!node?.sha) return gone(visitorTexts(request));
  if (node.doc_type) return showDocument(share, node, request, cloud);
  const isBeginning = /^(bytes=0-.*)?$/.test(request.headers.range ?? '');
  if (request.method === 'GET' && isBeginning) store.shares.countDownload(share);
  const answer = await fileAnswer(store.blobs.pathOf(node.sha), { ...node, sha: node.sha }, request);
  return { ...answer, headers: { ...answer.headers, 'cache-control': 'no-store' } };
}

/** An online document is no file that somebody could get, so it is read here. */
function showDocument(
  share: Share,
  { key, name, sha }: DriveNode,
  request: CloudRequest,
  cloud: Cloud,
): Answer {
  const texts = visitorTexts(request);
  return visitorPage(texts, {
    title: name,
    body: `<h1>${nameMarkup(name)}</h1>
${breadcrumb(share, pathTo(key, share, cloud)!, texts)}
<pre>${escapeText(cloud.store.blobs.text(sha!))}</pre>`,
  });
}
