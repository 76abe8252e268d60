import { open, readFile } from 'node:fs/promises';
import sharp, { type Sharp } from 'sharp';
import { decodeHeic } from './decodeHeic';
import { drawSvg } from './drawSvg';
import { openPicture } from './openPicture';
import { toWebp } from './toWebp';

/** The longer side, in pixels: of a thumbnail in a list, and of a picture that is looked at. */
export const pictureSizes = [256, 1600] as const;
export type PictureSize = (typeof pictureSizes)[number];

export interface ScaledPicture {
  type: string;
  body: Uint8Array;
}

/** A picture that any browser can show: scaled, upright, and without whatever else is in the file. */
export async function scalePicture(file: string, size: PictureSize): Promise<ScaledPicture | undefined> {
  const kind = kindOf(await beginningOf(file));
  // Nothing here reads the one, and the other may move.
  if (kind === 'bmp') return { type: 'image/bmp', body: await readFile(file) };
  if (kind === 'gif' && size > 256) return { type: 'image/gif', body: await readFile(file) };
  try {
    if (kind === 'svg') {
      const body = await drawSvg({ file, size });
      return body && { type: 'image/webp', body };
    }
    const source = kind === 'heic' ? await fromHeic(file) : openPicture(file).rotate();
    return source && { type: 'image/webp', body: await toWebp(source, size) };
  } catch {
    return undefined;
  }
}

async function fromHeic(file: string): Promise<Sharp | undefined> {
  const pixels = await decodeHeic(await readFile(file));
  if (!pixels) return undefined;
  const { width, height, data } = pixels;
  return sharp(data, { raw: { width, height, channels: 4 } });
}

/** By its content: the name of a file says what people want. */
function kindOf(beginning: Buffer): 'bmp' | 'gif' | 'heic' | 'svg' | undefined {
  const text = beginning.toString('latin1');
  if (text.startsWith('BM')) return 'bmp';
  if (text.startsWith('GIF8')) return 'gif';
  if (/^.{4}ftyp(hei[cx]|hev[cx]|mif1|msf1)/s.test(text)) return 'heic';
  return /^(\xef\xbb\xbf)?\s*</.test(text) ? 'svg' : undefined;
}

async function beginningOf(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(64), 0, 64, 0);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
