import { createWriteStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import type { Torrent } from '../store/OfflineTable';
import type { Fetching } from './fetchTask';
import { type Part, piecesOf } from './piecesOf';
import { WebSeeds } from './WebSeeds';

/**
 * Brings the files of the given numbers, else all, or nothing when the torrent has no seeds. The pieces come in their
 * order, so how much the drafts hold tells where to go on.
 */
export async function fetchTorrent(
  torrent: Torrent,
  numbers = [...torrent.files.keys()],
  { task, draftOf, had, signal, save, checkRoom }: Fetching,
): Promise<Map<number, string[]> | undefined> {
  task.name = torrent.name;
  task.size = sizeOf(torrent, numbers);
  save();
  if (!torrent.seeds.length) return undefined;
  for (const file of numbers) await (await open(draftOf(file), 'a')).close();

  const wanted = new Set(numbers);
  const seeds = new WebSeeds(torrent, signal);
  let done = 0;
  for (const [piece, parts] of piecesOf(torrent).entries()) {
    const own = lengthOf(parts.filter(({ file }) => wanted.has(file)));
    if (done + own > Math.max(done, had)) {
      await checkRoom();
      const content = await seeds.fetch(piece, parts, bytes => {
        task.received = done + Math.min(bytes, own);
      });
      let at = 0;
      for (const { file, from, to } of parts) {
        const bytes = content.subarray(at, at + to - from);
        at += to - from;
        if (!wanted.has(file)) continue;
        await pipeline([bytes], createWriteStream(draftOf(file), { flags: 'r+', start: from }));
      }
    }
    done += own;
    task.received = done;
  }
  return new Map(numbers.map(number => [number, torrent.files[number]!.path]));
}

export const sizeOf = ({ files }: Torrent, numbers: number[]) =>
  numbers.reduce((sum, number) => sum + files[number]!.size, 0);

const lengthOf = (parts: Part[]) => parts.reduce((sum, { from, to }) => sum + to - from, 0);
