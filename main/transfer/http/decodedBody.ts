import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { type Duplex, pipeline, type Readable } from 'node:stream';
import { createBrotliDecompress, createGunzip, createInflate } from 'node:zlib';

const decoders: Record<string, () => Duplex> = {
  gzip: createGunzip,
  'x-gzip': createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

/** An encoding that is none, or that `openDecoder` can undo. */
export const encodingOf = (headers: IncomingHttpHeaders): string =>
  headers['content-encoding']?.trim().toLowerCase() || 'identity';

export const canDecode = (encoding: string): boolean => encoding === 'identity' || encoding in decoders;

/** None for what isn't encoded. */
export const openDecoder = (encoding: string): Duplex | undefined => decoders[encoding]?.();

/** An answer that breaks off breaks the body as well. */
export function openDecodedBody(response: IncomingMessage): Readable {
  const decoder = openDecoder(encodingOf(response.headers));
  if (!decoder) return response;
  pipeline(response, decoder, () => {}); // told by the decoder
  return decoder;
}
