import { open } from 'node:fs/promises';
import type { CloudRequest } from '../CloudRequest';
import { type Answer, refuse } from '../route';

/** Two to three times as fast as the usual 64 KiB. */
const readAtOnce = 256 * 1024;

/** A content in whole or in part, as bytes that no browser takes for a page. */
export async function fileAnswer(
  path: string,
  { sha, size, name }: { sha: string; size: number; name: string },
  { headers }: CloudRequest,
  /** Hears that the content's last byte has gone out. */
  onEnd = () => {},
): Promise<Answer> {
  const etag = `"${sha}"`;
  const common = {
    etag,
    'accept-ranges': 'bytes',
    'content-type': 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    'content-disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name).replaceAll("'", '%27')}`,
  };
  const isSame = headers['if-range'] === undefined || headers['if-range'] === etag;
  const range = isSame ? readRange(headers.range, size) : undefined;
  if (range === 'outside') {
    return { status: 416, headers: { ...common, 'content-range': `bytes */${size}` } };
  }
  const { from, to } = range ?? { from: 0, to: size - 1 };
  const file = size ? await open(path).catch(missing) : undefined;
  if (size && !file) return refuse(404, 'This content is gone.');
  const body = file?.createReadStream({ start: from, end: to, highWaterMark: readAtOnce });
  if (!body) onEnd();
  else if (to === size - 1) body.once('end', onEnd);
  return {
    status: range ? 206 : 200,
    headers: {
      ...common,
      'content-length': String(to - from + 1),
      ...(range && { 'content-range': `bytes ${from}-${to}/${size}` }),
    },
    body,
  };
}

function missing(error: NodeJS.ErrnoException): undefined {
  if (error.code !== 'ENOENT') throw error;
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
