import { mkdir, readdir, stat, statfs } from 'node:fs/promises';
import path from 'node:path';
import type { OfflineTask } from '../store/OfflineTable';
import type { Store } from '../store/Store';
import { sha1Of } from '../store/sha1Of';
import { fetchLink } from './fetchLink';
import { fetchTorrent } from './fetchTorrent';
import { isMagnet, readMagnet } from './readTorrent';

/** How a link or a torrent is fetched. The task itself is told its name, its size and how much has come. */
export interface Fetching {
  task: OfflineTask;
  draftOf(file: number): string;
  /** The bytes of the drafts that are there from before. */
  had: number;
  /** The most bytes that they may have. */
  room: number;
  signal: AbortSignal;
  /** Keeps what the task has learnt. */
  save(): void;
}

/** A file whose content the store has, and where it belongs below the chosen folder. */
export interface FetchedFile {
  path: string[];
  sha: string;
  size: number;
}

interface Needs {
  store: Store;
  /** For the drafts. */
  folder: string;
  signal: AbortSignal;
}

/** Answers nothing when nobody has the files. */
export async function fetchTask(task: OfflineTask, needs: Needs): Promise<FetchedFile[] | undefined> {
  const { store, folder, signal } = needs;
  const { uid, source } = task;
  await mkdir(folder, { recursive: true });
  const had = await sizeOf(folder);
  // What comes may have no end, and the cloud itself needs some of the disk.
  const { bavail, bsize } = await statfs(folder);
  const fetching: Fetching = {
    task,
    draftOf: file => path.join(folder, String(file)),
    had,
    room: Math.min(store.drive.freeSpace(uid), had + bavail * bsize * 0.9),
    signal,
    save: () => store.offline.save(task),
  };
  const paths =
    'torrent' in source
      ? await fetchTorrent(store.offline.torrent(uid, source.torrent)!, source.files, fetching)
      : isMagnet(source.url)
        ? await fetchTorrent(await readMagnet(source.url, signal), undefined, fetching)
        : await fetchLink(source.url, fetching);
  if (!paths) return undefined;
  const files: FetchedFile[] = [];
  for (const [file, place] of paths) {
    const draft = fetching.draftOf(file);
    const sha = (await sha1Of(draft, signal))!;
    store.blobs.keep(draft, sha);
    files.push({ path: place, sha, size: (await stat(draft)).size });
  }
  return files;
}

async function sizeOf(folder: string): Promise<number> {
  const files = await readdir(folder);
  const sizes = await Promise.all(files.map(async file => (await stat(path.join(folder, file))).size));
  return sizes.reduce((sum, size) => sum + size, 0);
}
