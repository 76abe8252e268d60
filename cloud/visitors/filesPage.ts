/*
 * Answers visitors of shared files with a paged listing, a redirect into the client, or the
 * content of one file or document. A key from the address has to pass `shares.holds` before its
 * node is loaded, and one that fails ends at the same `gone` page as an empty share. The
 * extraction code isn't looked at here: `visit` in sharePages.ts does that before it calls these
 * functions.
 */
import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { fileAnswer } from '../contents/fileAnswer';
import { isCount } from '../isCount';
import { type Answer, redirect } from '../route';
import { makeSharePass } from '../sharePass';
import { signedIn } from '../signedIn';
import type { DriveNode } from '../store/NodeTable';
import type { Share } from '../store/ShareTable';
import { entryList } from './entryList';
import { showNote, soleNote } from './notePage';
import { breadcrumb, shareHead } from './shareHead';
import { gone, nameMarkup, visitorPage } from './visitorPage';
import { type VisitorTexts, visitorTexts } from './visitorTexts';

/**
 * A folder is read one entry past this: 501 found means that 500 are shown and a next page is
 * offered.
 */
const pageSize = 500;

/** What was shared, or one of the folders in it, page by page. */
export function showFiles(share: Share, request: CloudRequest, cloud: Cloud): Answer {
  const texts = visitorTexts(request);
  const { shares, nodes, notes } = cloud.store;
  const asked = request.query.get('dir');
  const shared = shares.nodes(share);
  const sharedNotes = shares.notes(share);
  if (!shared.length && !sharedNotes.length) return gone(texts);
  const dir = asked ?? topFolder(share, cloud)?.key;
  // An empty path stands for the share's first page, `undefined` for a key that wasn't shared, so
  // the two must not be confused below.
  const path = dir === undefined ? [] : pathTo(dir, share, cloud);
  if (!path || path.some(node => !node.is_dir)) return gone(texts);

  const from = Number(request.query.get('start'));
  const start = isCount(from) ? from : 0;
  const found = dir === undefined ? shared.slice(start) : nodes.childrenFrom(dir, start, pageSize + 1);
  const files = found.slice(0, pageSize);
  // Turning pages or entering a folder is no new view, nor is the owner's own look. This stands
  // before the sole note is shown, so that its views count too.
  const isFirstLook = asked === null && !start && request.method === 'GET';
  if (isFirstLook && signedIn(request, cloud)?.uid !== share.uid) shares.countView(share);
  const note = soleNote(share, cloud.store);
  if (note) return showNote(share, request, cloud, note);
  // Notes come on top of the page size: 3 notes and 600 files make 503 entries first, then 100.
  // `start` counts files alone.
  const entries = [
    ...(dir === undefined && !start ? sharedNotes.map(id => notes.get(share.uid, id)) : []),
    ...files,
  ];
  const here = `/s/${share.key}?${asked === null ? '' : `dir=${asked}&`}`;
  return visitorPage(texts, {
    title: share.name,
    scripts: ['ownTime.js'],
    body: `${shareHead(share, request, cloud)}
${path.length ? breadcrumb(share, path, texts) : ''}
${entries.length ? entryList(entries, share.key, texts) : `<p class="empty">${texts.say('这里没有文件')}</p>`}
${turns(here, start, found.length > pageSize, texts)}`,
  });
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
function topFolder(share: Share, { store }: Cloud): DriveNode | undefined {
  const [first, ...others] = store.shares.nodes(share);
  // With a second entry or a note beside it the folder stays closed, or the visitor wouldn't see
  // the rest.
  return first?.is_dir && !others.length && !store.shares.notes(share).length ? first : undefined;
}

/** From the first page down to the folder or document, unless that wasn't shared. */
function pathTo(key: string, share: Share, cloud: Cloud): DriveNode[] | undefined {
  const { shares, nodes } = cloud.store;
  // `nodes.get` is told nothing of the share, so `holds` has to come first.
  const node = shares.holds(share, key) ? nodes.get(key) : undefined;
  if (!node) return undefined;
  const path = [node];
  // Climbs as long as the parent is shared too: for C in A/B, with A shared, [C] grows to [B, C]
  // and [A, B, C].
  while (shares.holds(share, path[0]!.parent)) path.unshift(nodes.get(path[0]!.parent)!);
  // If A is all that was shared, its listing is the first page already, so [B, C] is left, and for
  // A itself an empty path.
  return path.slice(path[0]!.key === topFolder(share, cloud)?.key ? 1 : 0);
}

function turns(here: string, start: number, hasMore: boolean, { say }: VisitorTexts): string {
  const link = (to: number, text: string) => `<a href="${here}start=${to}">${text}</a>`;
  // An edited address may start anywhere: from 200 this leads back to 0, not to -300.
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
  // One download may be fetched in several parts, and the part from the first byte counts: no
  // range or `bytes=0-` does, `bytes=500-` doesn't.
  const isBeginning = /^(bytes=0-.*)?$/.test(request.headers.range ?? '');
  if (request.method === 'GET' && isBeginning) store.shares.countDownload(share);
  const answer = await fileAnswer(store.blobs.pathOf(node.sha), { ...node, sha: node.sha }, request);
  // Spread last, this replaces any caching that `fileAnswer` allows, so that no stored copy
  // outlasts the share.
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
  // `sendFile` has found the key in the share and seen a `sha`, on which both `!` rely.
  return visitorPage(texts, {
    title: name,
    body: `<h1>${nameMarkup(name)}</h1>
${breadcrumb(share, pathTo(key, share, cloud)!, texts)}
<pre>${escapeHtml(cloud.store.blobs.text(sha!))}</pre>`,
  });
}
