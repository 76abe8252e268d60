import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, type Route, redirect } from '../route';
import { makeSharePass } from '../sharePass';
import { signedIn } from '../signedIn';
import type { DriveNode } from '../store/NodeTable';
import type { Share } from '../store/ShareTable';
import { fileAnswer } from '../web/fileAnswer';
import { escapeText } from '../web/page';
import { entryList } from './entryList';
import { join, showInvitation, signInToJoin } from './invitationPage';
import { gone, visitorPage } from './visitorPage';
import { type VisitorTexts, visitorTexts } from './visitorTexts';

const cookieName = 'harbel_share';
const pageSize = 500;

/** What people see who have been given a share link. They need no account. */
export const sharePageRoutes = (cloud: Cloud, host: string): Route[] => [
  { host, method: 'GET', path: '/s/*', run: request => visit(request, cloud) },
  { host, method: 'POST', path: '/s/*', run: request => enter(request, cloud) },
];

/** The share that the address names, and what is asked of it. */
function read(request: CloudRequest, { store }: Cloud) {
  const [key = '', ...action] = request.after('/s/').split('/');
  return { share: store.shares.get(key), action: action.join('/') };
}

function visit(request: CloudRequest, cloud: Cloud): Answer | Promise<Answer> {
  const texts = visitorTexts(request);
  const { share, action } = read(request, cloud);
  if (!share) return gone(texts);
  const code = request.query.get('pwd');
  if (code !== null) return tryCode(share, code, texts, cloud);
  if (!isOpen(share, request, cloud)) return askCode(share, texts, action === 'file' ? 403 : 200);
  const answers = share.is_invitation
    ? { '': showInvitation, join: signInToJoin }
    : { '': showFiles, file: sendFile };
  const answer = new Map(Object.entries(answers)).get(action);
  return answer ? answer(share, request, cloud) : gone(texts);
}

async function enter(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const texts = visitorTexts(request);
  const code = (await request.form()).get('pwd') ?? '';
  const { share, action } = read(request, cloud);
  if (share && action === 'code') return tryCode(share, code.trim(), texts, cloud);
  const isJoin = share?.is_invitation && action === 'join' && isOpen(share, request, cloud);
  return isJoin ? join(share, request, cloud) : gone(texts);
}

/** Good until the code is changed. */
const cookieOf = ({ key, edition, pwd }: Share, { links }: Cloud) =>
  links.cookieOf(`${key} ${edition} ${pwd}`);

const isOpen = (share: Share, { cookies }: CloudRequest, cloud: Cloud) =>
  !share.pwd || cookies.get(cookieName) === cookieOf(share, cloud);

/** The page that follows has a clean address, which tells nobody the code. */
function tryCode(share: Share, code: string, texts: VisitorTexts, cloud: Cloud): Answer {
  switch (cloud.codes.check(share, code)) {
    case 'right': {
      const path = `/s/${share.key}`;
      const cookie = `${cookieName}=${cookieOf(share, cloud)}; Path=${path}; HttpOnly; SameSite=Lax`;
      return redirect(path, { 'set-cookie': cookie, 'referrer-policy': 'no-referrer' });
    }
    case 'wrong':
      return askCode(share, texts, 403, texts.say('提取码有误，请重新输入'));
    case 'too many':
      return askCode(share, texts, 429, texts.say('错误次数过多，请一分钟后再试'));
  }
}

const askCode = ({ key }: Share, texts: VisitorTexts, status: number, error = ''): Answer =>
  visitorPage(texts, {
    title: 'Harbel',
    status,
    body: `<form method="post" action="/s/${key}/code">
<h1><label for="pwd">${texts.say('请输入提取码')}</label></h1>
<div class="row"><input id="pwd" name="pwd" required autofocus maxlength="8" autocomplete="off" autocapitalize="none"
  spellcheck="false"${error && ' aria-invalid="true" aria-describedby="error"'}>
<button class="main">${texts.say('查看文件')}</button></div>
${error && `<p id="error" role="alert">${error}</p>`}</form>`,
  });

function showFiles(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const texts = visitorTexts(request);
  const { shares, accounts, nodes } = cloud.store;
  const visitor = signedIn(request, cloud);
  const asked = request.query.get('dir');
  const shared = shares.nodes(share);
  // A single folder opens at once.
  const top = shared.length === 1 && shared[0]!.is_dir ? shared[0]!.key : undefined;
  const dir = asked ?? top;
  const path = dir === undefined ? [] : pathTo(dir, share, cloud);
  if (!path) return gone(texts);
  if (path[0]?.key === top) path.shift();

  const start = Math.max(0, Math.floor(Number(request.query.get('start'))) || 0);
  const found = dir === undefined ? shared.slice(start) : nodes.childrenFrom(dir, start, pageSize + 1);
  const isFirstLook = asked === null && !start && request.method === 'GET';
  if (isFirstLook && visitor?.uid !== share.uid) shares.countView(share);

  const files = found.slice(0, pageSize).filter(node => !node.doc_type);
  const here = `/s/${share.key}?${asked === null ? '' : `dir=${asked}&`}start=`;
  const turns = [
    start > 0 && `<a href="${here}${Math.max(0, start - pageSize)}">${texts.say('上一页')}</a>`,
    found.length > pageSize && `<a href="${here}${start + pageSize}">${texts.say('下一页')}</a>`,
  ].filter(Boolean);
  const giver = texts.say('{{name}}的分享', {
    name: texts.name(accounts.get(share.uid)!.info.nick_name),
  });
  const end = share.expires
    ? texts.say('{{time}} 前有效', { time: texts.time(share.expires) })
    : texts.say('永久有效');
  const client = new URLSearchParams({
    share_key: makeSharePass(share, cloud),
    ...(visitor && { uin: String(visitor.uid) }),
  });
  return visitorPage(texts, {
    title: share.name,
    body: `<div class="head"><div><h1><bdi>${escapeText(share.name)}</bdi></h1>
<p>${escapeText(giver)} · ${end}</p></div>
<a class="main" href="harbel://download?${escapeText(client.toString())}">${texts.say('在客户端下载')}</a></div>
${path.length ? breadcrumb(share, path, texts) : ''}
${files.length ? entryList(files, share.key) : `<p class="empty">${texts.say('这里没有文件')}</p>`}
${turns.length ? `<nav class="turns">${turns.join('')}</nav>` : ''}`,
  });
}

/** From what was shared down to the folder, unless that lies outside. */
function pathTo(dir: string, share: Share, { store }: Cloud): DriveNode[] | undefined {
  const node = store.shares.holds(share, dir) ? store.nodes.get(dir) : undefined;
  if (!node?.is_dir) return undefined;
  const path = [node];
  while (store.shares.holds(share, path[0]!.parent)) path.unshift(store.nodes.get(path[0]!.parent)!);
  return path;
}

function breadcrumb({ key, name }: Share, path: readonly DriveNode[], texts: VisitorTexts): string {
  const links = path.slice(0, -1).map(node => ({ name: node.name, to: `?dir=${node.key}` }));
  const steps = [{ name, to: '' }, ...links].map(
    ({ name, to }) => `<li><a href="/s/${key}${to}"><bdi>${escapeText(name)}</bdi></a></li>`,
  );
  const here = `<li aria-current="page"><bdi>${escapeText(path.at(-1)!.name)}</bdi></li>`;
  return `<nav aria-label="${texts.say('位置')}"><ol>${steps.join('')}${here}</ol></nav>`;
}

async function sendFile(share: Share, request: CloudRequest, { store }: Cloud): Promise<Answer> {
  const id = request.query.get('id') ?? '';
  const node = store.shares.holds(share, id) ? store.nodes.get(id) : undefined;
  if (!node?.sha || node.doc_type) return gone(visitorTexts(request));
  const isBeginning = /^(bytes=0-.*)?$/.test(request.headers.range ?? '');
  if (request.method === 'GET' && isBeginning) store.shares.countDownload(share);
  const answer = await fileAnswer(store.blobs.pathOf(node.sha), { ...node, sha: node.sha }, request);
  return { ...answer, headers: { ...answer.headers, 'cache-control': 'no-store' } };
}
