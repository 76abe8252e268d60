import { escapeHtml } from '../../common/escapeHtml';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { Refusal } from '../refusal';
import { type Answer, type Route, redirect, refuse } from '../route';
import { signedIn } from '../signedIn';
import type { Account } from '../store/AccountTable';
import { flush } from '../store/flush';
import type { DriveNode } from '../store/NodeTable';
import { page, signInFirst } from '../web/page';
import { siteTexts } from '../web/siteTexts';
import { gone, mayStillRead, type Reader, readerOf } from './reader';

const style =
  'pre { margin: 16px 0 0; padding-top: 16px; border-top: 1px solid var(--line); font: inherit; white-space: pre-wrap; }';

/** The kinds of documents. The client reads them from the addresses, which begin with them. */
export const onlineDocumentNames = {
  doc: '在线文档',
  sheet: '在线表格',
  slide: '在线幻灯片',
  form: '在线收集表',
  mind: '在线思维导图',
  smartsheet: '在线智能表格',
  smartdoc: '在线智能文档',
};

/** Those that the client can make. */
const newDocuments = new Map<string | null, { kind: keyof typeof onlineDocumentNames; name: string }>([
  ['tdoc', { kind: 'doc', name: '未命名文档' }],
  ['txls', { kind: 'sheet', name: '未命名表格' }],
]);

export const docAddress = ({ key, doc_type }: DriveNode, { config }: Cloud) =>
  `${config.siteAddress}/${doc_type}/${key}`;

/**
 * Leads to the document, and signs the browser in on its way: once, so the address is worth nothing afterwards. One in
 * the safe box opens for the session that has the box open, once too.
 */
export function openAddress({ uid }: Account, key: string, session: string, cloud: Cloud): string {
  const { rights, unlocks, sessions } = cloud.store;
  const unlock = unlocks.find(uid, session);
  const inSafeBox = unlock && rights.find('safe', uid, key);
  const node = inSafeBox || rights.find('add', uid, key);
  if (!node?.doc_type) throw new Refusal(1020);
  const address = docAddress(node, cloud);
  const query = new URLSearchParams({
    code: sessions.makeCode(uid),
    s_url: inSafeBox ? withPass(address, readerOf(uid, node, unlock), cloud) : address,
  });
  return `${cloud.config.siteAddress}/jump/?${query}`;
}

/** Browsers keep the whole page for the way back. */
const reloading =
  "<script>addEventListener('pageshow', ({ persisted }) => persisted && location.reload())</script>";

const withPass = (address: string, reader: Reader, { documentPasses }: Cloud) =>
  `${address}?pass=${documentPasses.give(reader)}`;

export const onlineDocumentRoutes = (cloud: Cloud, host: string): Route[] => [
  { host, method: 'GET', path: '/create', isAction: true, run: request => create(request, cloud) },
  ...Object.keys(onlineDocumentNames).flatMap((kind): Route[] => [
    { host, method: 'GET', path: `/${kind}/*`, run: request => show(request, cloud) },
    { host, method: 'POST', path: `/${kind}/*`, run: request => save(request, cloud) },
  ]),
];

function create(request: CloudRequest, cloud: Cloud): Answer {
  const account = signedIn(request, cloud);
  if (!account) return signInFirst(request, cloud);
  const made = newDocuments.get(request.query.get('type'));
  const { drive, blobs, activity, rights } = cloud.store;
  const folder = rights.find('add', account.uid, request.query.get('pdirKey') || account.main);
  if (!made || !folder?.is_dir) return refuse(400, 'There is no such kind or folder.');
  const now = cloud.store.clock.now();
  const node = cloud.store.whole(() => {
    const node = drive.add({
      uid: account.uid,
      parent: folder.key,
      name: drive.freeName(folder.key, made.name, false),
      is_dir: 0,
      doc_type: made.kind,
      sha: blobs.add(''),
      created: now,
      modified: now,
    });
    activity.record(account.uid, 'create', 'web', node);
    return node;
  });
  return redirect(docAddress(node, cloud));
}

function show(request: CloudRequest, cloud: Cloud): Answer {
  const pass = request.query.get('pass');
  const reader = pass ? cloud.documentPasses.take(pass) : undefined;
  const found = documentOf(request, reader, cloud);
  if (!found) return pass && signedIn(request, cloud) ? gone() : signInFirst(request, cloud);
  return editor(request, found, reader, cloud);
}

/** With `unsaved`, a text of somebody who hasn't seen what the document holds now. */
function editor(
  request: CloudRequest,
  found: DriveNode,
  reader: Reader | undefined,
  cloud: Cloud,
  unsaved?: string,
): Answer {
  const { lang, text } = siteTexts(request);
  const content = escapeHtml(cloud.store.blobs.text(found.sha!));
  // The open page can be saved as long as the box is open.
  const key = reader
    ? `<input type="hidden" name="key" value="${cloud.links.make('document', reader)}">`
    : '';
  // Browsers keep the title and what was typed, too.
  const title = reader ? onlineDocumentNames[found.doc_type as keyof typeof onlineDocumentNames] : found.name;
  const attributes = reader ? ' autocomplete="off"' : '';
  // Browsers bring back what was typed, also into a page with a newer text. What it was typed on has to come with it.
  const typing = 'form.typedOn.value ||= form.base.value';
  return page({
    title,
    lang,
    style,
    body: `${reader ? reloading : ''}<main><h1>${escapeHtml(found.name)}</h1>${
      unsaved === undefined
        ? ''
        : `<p role="alert">${text('这份文档刚被修改过，现在的正文在下面。再次保存会以您的正文替换它。')}</p>`
    }<form method="post" action="${docAddress(found, cloud)}"${attributes}>${key}<input type="hidden" name="base" value="${found.sha}"><input name="typedOn" hidden>
<textarea name="text" aria-label="${text('正文')}" oninput="${typing}">\n${unsaved === undefined ? content : escapeHtml(unsaved)}</textarea>
<p role="alert" hidden>${text('网络不通，正文尚未保存。请稍后再保存。')}</p>
<button class="main">${text('保存')}</button></form>${unsaved === undefined ? '' : `<pre>\n${content}</pre>`}</main>
<script type="module" src="/pages/onlineDocument.js"></script>`,
  });
}

/** For whoever has written in a document that can't be changed any more: nowhere else is the text. */
function onlyText(request: CloudRequest, written: string, isFromSafeBox: boolean, reason?: string): Answer {
  const { lang, text } = siteTexts(request);
  const notice = text('无法保存：这份文档已被删除，或不再对您开放。请复制您的正文，以免丢失。');
  const body = `<main><p role="alert">${reason ?? notice}</p><pre>\n${escapeHtml(written)}</pre></main>`;
  return {
    ...page({ title: text('无法保存'), lang, style, body: isFromSafeBox ? reloading + body : body }),
    status: 403,
  };
}

async function save(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const account = signedIn(request, cloud);
  if (!account) return signInFirst(request, cloud);
  const form = await request.form();
  const reader = cloud.links.read<Reader>('document', form.get('key') ?? '');
  const found = documentOf(request, reader, cloud);
  // Forms send other line ends than the documents have: a text that nobody has changed must stay the same.
  const text = (form.get('text') ?? '').replaceAll('\r\n', '\n');
  if (!found) return onlyText(request, text, reader !== undefined);
  const base = form.get('typedOn') || form.get('base');
  const { store } = cloud;
  const { blobs, drive, activity, nodes } = store;
  let others: DriveNode | undefined;
  try {
    await store.keepingContents(async () => {
      const content = { sha: blobs.add(text), size: Buffer.byteLength(text) };
      await flush(blobs.pathOf(content.sha));
      store.whole(() => {
        const there = nodes.get(found.key);
        if (base !== null && there && ![base, content.sha].includes(there.sha!)) {
          others = there;
          return;
        }
        const right = found.in_safe_box ? 'safe' : 'add';
        drive.setContent(account.uid, found.key, content, store.clock.now(), right);
        activity.record(account.uid, 'edit', 'web', found);
      });
    });
  } catch (error) {
    if (!(error instanceof Refusal) || error.code !== 1053) throw error;
    return { ...onlyText(request, text, reader !== undefined, error.message), status: 413 };
  }
  if (others) return editor(request, others, reader, cloud, text);
  const address = docAddress(found, cloud);
  return redirect(reader ? withPass(address, reader, cloud) : address);
}

/** For whoever may write in the document: of one in the safe box, only for who has opened it from there. */
function documentOf(request: CloudRequest, reader: Reader | undefined, cloud: Cloud): DriveNode | undefined {
  const account = signedIn(request, cloud);
  if (!account) return undefined;
  const key = request.path.split('/')[2] ?? '';
  const isOpen = reader?.uid === account.uid && reader.key === key && mayStillRead(reader, cloud);
  const node = cloud.store.rights.find(isOpen ? 'safe' : 'add', account.uid, key);
  return node?.doc_type ? node : undefined;
}
