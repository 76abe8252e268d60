import { PassThrough, Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { Refusal } from '../refusal';
import { type Route, refuse } from '../route';
import { freeName } from '../store/freeName';
import type { DriveNode } from '../store/NodeTable';
import type { Store } from '../store/Store';
import { fileAnswer } from './fileAnswer';
import { mayStillRead, type Reader, readerOf } from './reader';

const cookieName = 'harbel_download';

interface FileLink extends Reader {
  id: string;
  sha: string;
  size: number;
  /** Absent for what lies in the safe box: addresses get into logs. */
  name?: string;
  /** The kind of client whose activity the download is. */
  source?: string;
}

interface PackLink {
  id: string;
  uid: number;
  keys: string[];
}

/** The content that a file has now, at an address of its own. */
export function downloadLink(
  uid: number,
  key: string,
  cloud: Cloud,
  { source, goodFor, unlock }: { source?: string; goodFor?: number; unlock?: string } = {},
) {
  const node = cloud.store.rights.find(unlock ? 'safe' : 'read', uid, key);
  if (!node?.sha || node.doc_type) throw new Refusal(1020);
  const { sha, size, name, version } = node;
  return {
    filename: name,
    file_size: size,
    file_sha: sha,
    file_version: version,
    org_speed: 0,
    outside_download_ip: '127.0.0.1',
    ...linkFields(
      'download',
      { sha, size, ...(!unlock && { name }), ...readerOf(uid, node, unlock), source },
      cloud,
      goodFor,
    ),
  };
}

export function packLink(uid: number, keys: string[], cloud: Cloud) {
  for (const key of keys) if (!cloud.store.rights.find('read', uid, key)) throw new Refusal(1020);
  return linkFields('pack', { uid, keys }, cloud);
}

function linkFields(
  use: 'download' | 'pack',
  content: Omit<FileLink, 'id'> | Omit<PackLink, 'id'>,
  { links, config, store }: Cloud,
  goodFor?: number,
) {
  const link = links.make(use, {
    id: store.links.add('sha' in content ? content : undefined, goodFor),
    ...content,
  });
  return {
    download_url: `${config.siteAddress}/${use}/${link}`,
    cookie_name: cookieName,
    cookie_value: links.cookieOf(link),
  };
}

export const downloadRoutes = (cloud: Cloud, host: string): Route[] => [
  {
    host,
    method: 'GET',
    path: '/download/*',
    async run(request) {
      const link = readLink<FileLink>(request, 'download', cloud);
      if (!link || !mayStillRead(link, cloud)) return noLongerGood();
      const { store } = cloud;
      const { name = store.nodes.get(link.key)?.name ?? '' } = link;
      const answer = await fileAnswer(store.blobs.pathOf(link.sha), { ...link, name }, request, () =>
        noteDown(store, () => {
          const { uid, key, source } = link;
          const node = source && store.rights.find('read', uid, key);
          if (node) store.activity.record(uid, 'download', source, node);
        }),
      );
      if (link.unlock) answer.headers = { ...answer.headers, 'cache-control': 'no-store' };
      const { body } = answer;
      return body instanceof Readable ? { ...answer, body: keepingGood(link, body, cloud) } : answer;
    },
  },
  {
    host,
    method: 'GET',
    path: '/pack/*',
    run(request) {
      const link = readLink<PackLink>(request, 'pack', cloud);
      const nodes = link?.keys.flatMap(key => cloud.store.rights.find('read', link.uid, key) ?? []);
      if (!link || !nodes?.length) return noLongerGood();
      const headers = { 'content-type': 'application/zip' };
      return { headers, body: keepingGood(link, zipOf(nodes, cloud), cloud) };
    },
  },
];

const noLongerGood = () => refuse(403, 'This address is no longer good.');

const readLink = <Link extends { id: string }>(request: CloudRequest, use: string, cloud: Cloud) =>
  goodLink<Link>(use, request.after(`/${use}/`), request.cookies.get(cookieName), cloud);

function goodLink<Link extends { id: string }>(
  use: string,
  text: string,
  cookie: string | undefined,
  { links, store }: Cloud,
): Link | undefined {
  const link = links.read<Link>(use, text);
  return link && store.links.isGood(link.id) && links.isCookieOf(text, cookie) ? link : undefined;
}

/** What a caller could download with this address and cookie. Nothing is fetched from there. */
export function contentAt(
  address: string,
  cookie: string,
  cloud: Cloud,
): Pick<FileLink, 'uid' | 'sha' | 'unlock'> {
  const text = /\/download\/([^/?#]+)$/.exec(address)?.[1] ?? '';
  const link = goodLink<FileLink>('download', text, cookie, cloud);
  if (!link || !mayStillRead(link, cloud) || !cloud.store.blobs.has(link.sha, link.size))
    throw new Refusal(1020);
  return link;
}

/** While an address is in use it stays good, and the next part can still be asked for. */
export function keepingGood(
  { id, unlock }: { id: string; unlock?: string },
  body: Readable,
  { store }: Cloud,
): Readable {
  const use = () =>
    noteDown(store, () => {
      store.links.use(id);
      if (unlock) store.unlocks.use(unlock);
    });
  const timer = setInterval(use, 60_000);
  return body.once('close', () => {
    clearInterval(timer);
    use();
  });
}

/** Beside an answer that is on its way already: a full disk, or the cloud's end, costs the note and nothing else. */
function noteDown(store: Store, write: () => void): void {
  if (!store.isOpen) return;
  try {
    write();
  } catch (error) {
    if ((error as { code?: string }).code !== 'SQLITE_FULL') throw error;
  }
}

function zipOf(nodes: DriveNode[], { store }: Cloud): Readable {
  const zip = new ZipFile();
  const output = new PassThrough();
  zip.on('error', error => output.destroy(error as Error));
  const add = (node: DriveNode, path: string) => {
    const mtime = new Date(node.modified);
    if (node.sha && !node.doc_type) zip.addFile(store.blobs.pathOf(node.sha), path, { mtime });
    if (!node.is_dir) return;
    zip.addEmptyDirectory(path, { mtime });
    for (const child of store.nodes.children(node.key)) add(child, `${path}/${child.name}`);
  };
  const taken = new Set<string>();
  for (const node of nodes) {
    // Entries of several folders may have one name.
    const name = freeName(node.name, Boolean(node.is_dir), other => taken.has(other));
    taken.add(name);
    add(node, name);
  }
  zip.end();
  return zip.outputStream.pipe(output);
}
