import { createReadStream } from 'node:fs';
import { PassThrough, type Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { Refusal } from '../refusal';
import { type Answer, type Route, refuse } from '../route';
import { freeName } from '../store/freeName';
import type { DriveNode } from '../store/NodeTable';

const goodFor = 10 * 60 * 1000;
const cookieName = 'harbel_download';

interface FileLink {
  sha: string;
  size: number;
  name: string;
  until: number;
}

interface PackLink {
  uid: number;
  keys: string[];
  until: number;
}

/** The content that a file has now, at an address of its own. */
export function downloadLink(uid: number, key: string, cloud: Cloud) {
  const node = cloud.store.drive.find(uid, key);
  if (!node?.sha || node.doc_type) throw new Refusal(1020);
  const { sha, size, name } = node;
  const content: FileLink = { sha, size, name, until: Date.now() + goodFor };
  return {
    filename: name,
    file_size: size,
    file_sha: sha,
    org_speed: 0,
    ...linkFields('download', { ...content, key }, cloud),
  };
}

export function packLink(uid: number, keys: string[], cloud: Cloud) {
  for (const key of keys) if (!cloud.store.drive.find(uid, key)) throw new Refusal(1020);
  return linkFields('pack', { uid, keys, until: Date.now() + goodFor } satisfies PackLink, cloud);
}

function linkFields(use: 'download' | 'pack', content: object, { links, config }: Cloud) {
  const link = links.make(use, content);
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
    run(request) {
      const link = readLink<FileLink>(request, 'download', cloud);
      return link ? fileAnswer(link, request, cloud) : refuse(403, 'This address is no longer good.');
    },
  },
  {
    host,
    method: 'GET',
    path: '/pack/*',
    run(request) {
      const link = readLink<PackLink>(request, 'pack', cloud);
      if (!link) return refuse(403, 'This address is no longer good.');
      return { headers: { 'content-type': 'application/zip' }, body: zipOf(link, cloud) };
    },
  },
];

function readLink<Link extends { until: number }>(request: CloudRequest, use: string, { links }: Cloud) {
  const text = request.after(`/${use}/`);
  const link = links.read<Link>(use, text);
  const isGood = link && link.until > Date.now() && links.isCookieOf(text, request.cookies.get(cookieName));
  return isGood ? link : undefined;
}

function fileAnswer({ sha, size, name }: FileLink, { headers }: CloudRequest, { store }: Cloud): Answer {
  const etag = `"${sha}"`;
  const common = {
    etag,
    'accept-ranges': 'bytes',
    'content-type': 'application/octet-stream',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
  };
  const isSame = headers['if-range'] === undefined || headers['if-range'] === etag;
  const range = isSame ? readRange(headers.range, size) : undefined;
  if (range === 'outside') {
    return { status: 416, headers: { ...common, 'content-range': `bytes */${size}` } };
  }
  const { from, to } = range ?? { from: 0, to: size - 1 };
  const path = store.blobs.pathOf(sha);
  return {
    status: range ? 206 : 200,
    headers: {
      ...common,
      'content-length': String(to - from + 1),
      ...(range && { 'content-range': `bytes ${from}-${to}/${size}` }),
    },
    body: size ? createReadStream(path, { start: from, end: to }) : '',
  };
}

/** One range; whoever asks for several gets the whole. */
function readRange(
  header: string | undefined,
  size: number,
): { from: number; to: number } | 'outside' | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return undefined;
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return from > to ? 'outside' : { from, to };
}

function zipOf({ uid, keys }: PackLink, { store }: Cloud): Readable {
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
  for (const key of keys) {
    const node = store.drive.find(uid, key);
    if (!node) continue;
    // Entries of several folders may have one name.
    const name = freeName(node.name, Boolean(node.is_dir), other => taken.has(other));
    taken.add(name);
    add(node, name);
  }
  zip.end();
  return zip.outputStream.pipe(output);
}
