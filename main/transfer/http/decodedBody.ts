import type { IncomingMessage } from 'node:http';
import { pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';

const decoders: Record<string, () => NodeJS.ReadWriteStream & Readable> = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

/** An encoding that is none, or that `openDecodedBody` can undo. */
export const encodingOf = (response: IncomingMessage): string =>
  response.headers['content-encoding']?.trim().toLowerCase() || 'identity';

export const canDecode = (encoding: string): boolean => encoding === 'identity' || encoding in decoders;

/** An answer that breaks off breaks the body as well. */
export function openDecodedBody(response: IncomingMessage): Readable {
  const decoder = decoders[encodingOf(response)]?.();
  if (!decoder) return response;
  pipeline(response, decoder, () => {}); // told by the decoder
  return decoder;
}
