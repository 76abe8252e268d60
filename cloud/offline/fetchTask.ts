import { mkdir, readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { Refusal } from '../refusal';
import { diskRoom } from '../store/diskRoom';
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
  signal: AbortSignal;
  /** Keeps what the task has learnt. */
  save(): void;
  /** Refuses to go on when the account or the disk is full: what comes may have no end. */
  checkRoom(): Promise<void>;
}

/** A file that has come, and where it belongs below the chosen folder. */
export interface FetchedFile {
  path: string[];
  draft: string;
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
  await mkdir(folder, { recursive: true });
  let checked = 0;
  const fetching: Fetching = {
    task,
    draftOf: file => path.join(folder, String(file)),
    had: await sizeOf(folder),
    signal,
    save: () => store.offline.save(task),
    async checkRoom() {
      if (Date.now() < checked + 50) return;
      checked = Date.now();
      const isOver = Math.max(task.received, task.size) > store.drive.freeSpace(task.uid);
      if (isOver || !diskRoom(folder)) throw new Refusal(1053);
    },
  };
  const paths = await fetchSource(fetching, store);
  if (!paths) return undefined;
  const files: FetchedFile[] = [];
  for (const [file, place] of paths) {
    const draft = fetching.draftOf(file);
    const sha = (await sha1Of(draft, signal))!;
    files.push({ path: place, draft, sha, size: (await stat(draft)).size });
  }
  return files;
}

async function fetchSource(fetching: Fetching, { offline }: Store) {
  const { source, uid } = fetching.task;
  if ('torrent' in source) return fetchTorrent(offline.torrent(uid, source.torrent)!, source.files, fetching);
  if (!isMagnet(source.url)) return fetchLink(source.url, fetching);
  return fetchTorrent(await readMagnet(source.url, fetching.signal), undefined, fetching);
}

async function sizeOf(folder: string): Promise<number> {
  const files = await readdir(folder);
  const sizes = await Promise.all(files.map(async file => (await stat(path.join(folder, file))).size));
  return sizes.reduce((sum, size) => sum + size, 0);
}
