/*
 * Makes download addresses and answers them, with one file or with a zip of several entries. The
 * address itself carries what is to be sent, and the store keeps an id that tells whether it is
 * still good. `linkFields` also makes a cookie from the address, and `readLink` wants both back.
 * While a body is being sent, `keepingGood` reports the id as in use.
 */
import { open } from 'node:fs/promises';
import { PassThrough, type Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import type { Cloud } from '../Cloud';
import type { CloudRequest } from '../CloudRequest';
import { Refusal } from '../refusal';
import { type Answer, type Route, refuse } from '../route';
import { freeName } from '../store/freeName';
import type { DriveNode } from '../store/NodeTable';

const cookieName = 'harbel_download';
/** Two to three times as fast as the usual 64 KiB. */
const readAtOnce = 256 * 1024;

/**
 * Names the content as it was when the address was made: if the file is changed later, this still
 * sends the old content. A pack holds keys instead and takes what the entries contain when it is
 * fetched.
 */
interface FileLink {
  id: string;
  sha: string;
  size: number;
  name: string;
}

interface PackLink {
  id: string;
  uid: number;
  keys: string[];
}

/** The content that a file has now, at an address of its own. */
export function downloadLink(uid: number, key: string, cloud: Cloud, goodFor?: number) {
  const node = cloud.store.drive.find(uid, key);
  // Folders have no content and online documents are no files, so neither gets an address.
  if (!node?.sha || node.doc_type) throw new Refusal(1020);
  const { sha, size, name } = node;
  return {
    filename: name,
    file_size: size,
    file_sha: sha,
    org_speed: 0,
    outside_download_ip: '127.0.0.1',
    ...linkFields('download', { sha, size, name }, cloud, goodFor),
  };
}

export function packLink(uid: number, keys: string[], cloud: Cloud) {
  // One key that isn't found refuses the whole pack, before an id is stored.
  for (const key of keys) if (!cloud.store.drive.find(uid, key)) throw new Refusal(1020);
  return linkFields('pack', { uid, keys }, cloud);
}

function linkFields(
  use: 'download' | 'pack',
  content: Omit<FileLink, 'id'> | Omit<PackLink, 'id'>,
  { links, config, store }: Cloud,
  goodFor?: number,
) {
  const link = links.make(use, { id: store.links.add(goodFor), ...content });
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
      // No length is given, because the zip is made while it is sent.
      const headers = { 'content-type': 'application/zip' };
      return { headers, body: keepingGood(link, zipOf(link, cloud), cloud) };
    },
  },
];

function readLink<Link extends { id: string }>(request: CloudRequest, use: string, { links, store }: Cloud) {
  const text = request.after(`/${use}/`);
  const link = links.read<Link>(use, text);
  // The cookie was made from the text of the address, so the one for another download doesn't fit.
  const isGood =
    link && store.links.isGood(link.id) && links.isCookieOf(text, request.cookies.get(cookieName));
  return isGood ? link : undefined;
}

/** While an address is in use it stays good, and the next part can still be asked for. */
function keepingGood({ id }: { id: string }, body: Readable, { store }: Cloud): Readable {
  const use = () => store.links.use(id);
  // A long transfer is reported once a minute, and once more at its end. `close` also comes when
  // the stream is destroyed early, so the timer doesn't run on.
  const timer = setInterval(use, 60_000);
  return body.once('close', () => {
    clearInterval(timer);
    use();
  });
}

async function fileAnswer(link: FileLink, { headers }: CloudRequest, cloud: Cloud): Promise<Answer> {
  const { sha, size, name } = link;
  const etag = `"${sha}"`;
  const common = {
    etag,
    'accept-ranges': 'bytes',
    'content-type': 'application/octet-stream',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name)}`,
  };
  // Whoever resumes names the content they have a part of. If it is another one, they get the
  // whole file, since a range would join two different contents.
  const isSame = headers['if-range'] === undefined || headers['if-range'] === etag;
  const range = isSame ? readRange(headers.range, size) : undefined;
  if (range === 'outside') {
    return { status: 416, headers: { ...common, 'content-range': `bytes */${size}` } };
  }
  // An empty file gives `to` -1 and so a length of 0, and nothing is opened.
  const { from, to } = range ?? { from: 0, to: size - 1 };
  // Opened before the answer is made, so that missing content can still become a 404; a stream
  // would find out after the headers.
  const file = size ? await open(cloud.store.blobs.pathOf(sha)).catch(missing) : undefined;
  if (size && !file) return refuse(404, 'This content is gone.');
  const stream = file?.createReadStream({ start: from, end: to, highWaterMark: readAtOnce });
  return {
    status: range ? 206 : 200,
    headers: {
      ...common,
      'content-length': String(to - from + 1),
      ...(range && { 'content-range': `bytes ${from}-${to}/${size}` }),
    },
    body: stream && keepingGood(link, stream, cloud),
  };
}

function missing(error: NodeJS.ErrnoException): undefined {
  // Other errors, such as too many open files, don't mean that the content is gone, and are thrown
  // on.
  if (error.code !== 'ENOENT') throw error;
}

/** One range; whoever asks for several gets the whole. */
function readRange(
  header: string | undefined,
  size: number,
): { from: number; to: number } | 'outside' | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!first && !last) return undefined;
  // Of 1200 bytes, `bytes=-500` gives 700 to 1199, and `bytes=-5000` all of them.
  const from = first ? Number(first) : Math.max(0, size - Number(last));
  // The end is cut to the file: `bytes=1000-5000` gives 1000 to 1199. `bytes=1200-` starts behind
  // the last byte, so it is outside.
  const to = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return from > to ? 'outside' : { from, to };
}

function zipOf({ uid, keys }: PackLink, { store }: Cloud): Readable {
  const zip = new ZipFile();
  const output = new PassThrough();
  // `pipe` doesn't pass errors on; without this the answer would never end when a file can't be
  // read.
  zip.on('error', error => output.destroy(error as Error));
  // Calls itself for what a folder contains. The folder gets an entry of its own, so that empty
  // ones are kept; documents are left out.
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
    // An entry may have been deleted since the address was made; the others are still packed.
    if (!node) continue;
    // Entries of several folders may have one name.
    const name = freeName(node.name, Boolean(node.is_dir), other => taken.has(other));
    taken.add(name);
    add(node, name);
  }
  // Says that no more entries follow, without which the zip would never be finished.
  zip.end();
  return zip.outputStream.pipe(output);
}
