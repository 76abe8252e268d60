import { stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { escapeHtml } from '../../common/escapeHtml';
import { textParts } from '../../common/textParts';
import type { DocPreviewAnswer } from '../../common/wire/harbelOrdiskClient';
import { cookieHeaders } from '../accounts/signInCookies';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { MissingProgramError } from '../media/MissingProgramError';
import { readBeginning } from '../media/readBeginning';
import { Refusal } from '../refusal';
import { type Answer, html, type Route, redirect, refuse } from '../route';
import { signedIn } from '../signedIn';
import type { DriveNode } from '../store/NodeTable';
import { signInFirst } from '../web/page';
import { isEnglish } from '../web/signInTexts';
import { keepingGood } from './downloads';
import { fileAnswer } from './fileAnswer';
import { docAddress } from './onlineDocuments';
import { gone, mayStillRead, type Reader, readerOf } from './reader';

const cookieName = 'harbel_document';

interface DocumentLink extends Reader {
  id: string;
  sha: string;
  size: number;
  name: string;
}

const hostOf = ({ config }: Cloud) => `doc.${config.webDomain}`;

/** How a file is looked at without downloading it: a page for documents, and the mere text of all else. */
export function documentPreview(uid: number, key: string, cloud: Cloud): DocPreviewAnswer {
  const node = cloud.store.rights.find('read', uid, key);
  if (!node?.sha || node.doc_type) throw new Refusal(1020);
  if (!/\.(pdf|txt)$/i.test(node.name)) return { preview_url: addressOf('text', uid, node, cloud) };
  return {
    preview_url: addressOf('page', uid, node, cloud),
    cookie_name: cookieName,
    cookie: cookieOf(uid, cloud),
    https_downloaddns: hostOf(cloud),
  };
}

function addressOf(use: 'page' | 'text', uid: number, node: DriveNode, cloud: Cloud): string {
  const { links, store, config } = cloud;
  const { sha, size, name } = node;
  const content = { id: store.links.add(node), ...readerOf(uid, node), sha, size, name };
  const { port } = new URL(config.siteAddress);
  return `http://${hostOf(cloud)}:${port}/${use}/${links.make(use, content)}`;
}

/** One for all documents of an account: several may be open at once. */
const cookieUse = (uid: number) => `documents of ${uid}`;
const cookieOf = (uid: number, { links }: Cloud) => links.cookieOf(cookieUse(uid));

export function documentRoutes(cloud: Cloud, site: string): Route[] {
  const host = hostOf(cloud);
  return [
    { host, method: 'GET', path: '/text/*', run: request => showText(request, cloud) },
    { host, method: 'GET', path: '/page/*', run: request => showPage(request, cloud) },
    { host, method: 'GET', path: '/file/*', run: request => sendFile(request, cloud) },
    { host: site, method: 'GET', path: '/trans', run: request => openInBrowser(request, cloud) },
  ];
}

function readLink(use: 'page' | 'text', text: string, cloud: Cloud): DocumentLink | undefined {
  const link = cloud.links.read<DocumentLink>(use, text);
  return link && cloud.store.links.isGood(link.id) && mayStillRead(link, cloud) ? link : undefined;
}

/** For a page that has a cookie, too. */
function readPageLink(request: CloudRequest, beginning: string, cloud: Cloud): DocumentLink | undefined {
  const link = readLink('page', request.after(beginning), cloud);
  const cookie = request.cookies.get(cookieName);
  return link && cloud.links.isCookieOf(cookieUse(link.uid), cookie) ? link : undefined;
}

async function showText(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const link = readLink('text', request.after('/text/'), cloud);
  const headers = {
    'content-type': 'text/plain; charset=utf-8',
    'x-content-type-options': 'nosniff',
    'cache-control': 'no-store',
  };
  if (!link) return { ...gone(), headers };
  return { headers, body: await readBeginning(cloud.store.blobs.pathOf(link.sha)) };
}

async function showPage(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const link = readPageLink(request, '/page/', cloud);
  if (!link) return gone();
  const isText = /\.txt$/i.test(link.name);
  const text = isText ? await readBeginning(cloud.store.blobs.pathOf(link.sha)) : '';
  const body = isText
    ? `<body><main>${textParts(text)
        .map(part => `<pre>${escapeHtml(part)}</pre>`)
        .join('')}</main>`
    : `<link rel="stylesheet" href="/pdfjs/web/pdf_viewer.css">
<link rel="modulepreload" href="/pdfjs/build/pdf.min.mjs">
<link rel="modulepreload" href="/pdfjs/web/pdf_viewer.mjs">
<body data-file="/file/${request.after('/page/')}">
<div id="pages" tabindex="0"><div class="pdfViewer"></div></div>
<div id="notice" role="status"></div>
<script type="module" src="/pages/document.js"></script>`;
  return html(
    `<!doctype html>
<html lang="${isEnglish(request) ? 'en' : 'zh-CN'}">
<meta charset="utf-8">
<title>${escapeHtml(link.name)}</title>
<link rel="stylesheet" href="/pages/document.css">
<script type="module" src="/pages/keys.js"></script>
${body}`,
    { 'content-security-policy': policy },
  );
}

/** The page draws what somebody has sent to the user. */
const policy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "object-src 'none'",
  "base-uri 'none'",
].join('; ');

/** The PDF behind a page. Of an office file it is made now. */
async function sendFile(request: CloudRequest, cloud: Cloud): Promise<Answer> {
  const link = readPageLink(request, '/file/', cloud);
  if (!link) return gone();
  try {
    const isPdf = /\.pdf$/i.test(link.name);
    const path = isPdf ? cloud.store.blobs.pathOf(link.sha) : await cloud.officePages.pdfOf(link);
    const answer = await fileAnswer(path, { ...link, size: (await stat(path)).size }, request);
    const { body } = answer;
    return {
      ...answer,
      // The browser would keep it on its disk, also when the document has moved into the safe box.
      headers: { ...answer.headers, 'cache-control': 'no-store' },
      body: body instanceof Readable ? keepingGood(link, body, cloud) : body,
    };
  } catch (error) {
    console.error(`${link.name} can't be shown:`, (error as Error).message);
    return refuse(500, error instanceof MissingProgramError ? error.message : '无法打开此文档');
  }
}

/** Where the client sends the system's browser, which may not know the person yet. */
function openInBrowser(request: CloudRequest, cloud: Cloud): Answer {
  const account = signedIn(request, cloud);
  if (!account) return signInFirst(request, cloud);
  const node = cloud.store.rights.find('read', account.uid, request.query.get('fileId') ?? '');
  if (!node?.sha) return refuse(404, '文件可能被移动或删除');
  if (node.doc_type) return redirect(docAddress(node, cloud));
  const cookies = cookieHeaders({ [cookieName]: cookieOf(account.uid, cloud) }, cloud);
  return redirect(addressOf('page', account.uid, node, cloud), { 'set-cookie': cookies });
}
