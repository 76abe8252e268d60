import path from 'node:path';
import parseTorrent from 'parse-torrent';
import { signalAfter } from '../../common/limit';
import { isCount } from '../isCount';
import { Refusal } from '../refusal';
import type { Torrent } from '../store/OfflineTable';
import { ask } from './ask';

const mebibyte = 1024 * 1024;
const longestFile = 10 * mebibyte;
/** A piece is checked in memory. */
const longestPiece = 128 * mebibyte;

export const isMagnet = (link: string) => link.startsWith('magnet:');

/** Refuses what isn't a torrent file, or contradicts itself. */
export async function readTorrent(file: Buffer): Promise<Torrent> {
  const parsed = await parseTorrent(file).catch(() => undefined);
  if (!parsed?.files) throw new Refusal(25300);
  const { infoHash: hash, name = '', info, length = 0, pieceLength = 0, pieces = [], urlList = [] } = parsed;
  const files = parsed.files.map(({ path: place, length: size, offset }) => {
    return { path: place.split(path.sep), size, offset };
  });
  const isSound =
    files.every(({ path: [top], size }) => top === name && isCount(size)) &&
    isCount(pieceLength) &&
    pieceLength <= longestPiece &&
    pieces.length === Math.ceil(length / pieceLength);
  if (!isSound) throw new Refusal(25300);
  return { hash, name, hasDir: info.files !== undefined, files, pieceLength, pieces, seeds: urlList };
}

/** A magnet link says where its torrent file lies. Somebody waits for the answer, so it has to come soon. */
export async function readMagnet(link: string, signal?: AbortSignal): Promise<Torrent> {
  const { infoHash, xs = [], urlList = [] } = (await parseTorrent(link).catch(() => undefined)) ?? {};
  const soon = AbortSignal.any([signalAfter(10_000), ...(signal ? [signal] : [])]);
  for (const address of [xs].flat()) {
    const torrent = await download(address, soon)
      .then(readTorrent)
      .catch(() => undefined);
    if (torrent && torrent.hash === infoHash) {
      return { ...torrent, seeds: [...new Set([...urlList, ...torrent.seeds])] };
    }
  }
  throw new Refusal(25300);
}

async function download(address: string, signal: AbortSignal): Promise<Buffer> {
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of (await ask(address, signal)).body ?? []) {
    length += part.length;
    if (length > longestFile) throw new Refusal(25300);
    parts.push(part);
  }
  return Buffer.concat(parts);
}
