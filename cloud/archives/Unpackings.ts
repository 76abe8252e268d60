import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import type { WorkPace } from '../control/WorkPace';
import { Refusal } from '../refusal';
import { diskRoom } from '../store/diskRoom';
import type { Store } from '../store/Store';
import { sha1Of } from '../store/sha1Of';
import type { OpenedArchive } from './ArchiveShelf';
import type { ListedEntry } from './listedEntries';
import { placeEntries, type UnpackedFile } from './placeEntries';

export interface UnpackingOrder {
  uid: number;
  archive: OpenedArchive;
  /** Those of these paths; without them, all. */
  paths?: string[];
  /** The key of the folder that they go to. */
  target: string;
  right: 'add' | 'safe';
  password?: string;
}

interface Unpacking {
  uid: number;
  state: 'running' | 'done' | 'failed';
  /** Why it failed, if the user can do something about it. */
  refusal?: Refusal;
  files: ListedEntry[];
  size: number;
  done: UnpackedFile[];
  /** For what isn't in the drive yet. */
  folder: string;
  started: number;
  stop: AbortController;
  ended: Promise<void>;
}

const sizeOf = (files: readonly { size: number }[]) => files.reduce((sum, { size }) => sum + size, 0);

/** Unpacks archives into the drive. What is stopped, or fails, leaves nothing there. */
export class Unpackings {
  private readonly tasks = new Map<string, Unpacking>();

  constructor(
    private readonly store: Store,
    private readonly folder: string,
    private readonly pace: WorkPace,
  ) {}

  /** Removes what a killed cloud has left. Answers the stop. */
  start(): () => void {
    rmSync(this.folder, { recursive: true, force: true });
    mkdirSync(this.folder, { recursive: true });
    return () => {
      for (const { stop } of this.tasks.values()) stop.abort();
    };
  }

  /** Answers the task's id. */
  async add(order: UnpackingOrder): Promise<string> {
    const { uid, archive, paths, target, right, password } = order;
    const { drive, rights } = this.store;
    const folder = rights.folder(right, uid, target);
    const chosen = paths && new Set(paths);
    const wanted = archive.listed.filter(({ path }) => !chosen || chosen.has(path));
    // Another archive has taken the place of the one that was listed.
    if (chosen && wanted.length < chosen.size) throw new Refusal(1020, 'not in the archive');
    const files = wanted.filter(({ isDir }) => !isDir);
    if (!password && files.some(({ isEncrypted }) => isEncrypted)) throw new Refusal(156318);
    const size = sizeOf(files);
    if (size > Math.min(drive.freeSpace(folder.uid), diskRoom(this.folder))) throw new Refusal(22081);

    const id = randomUUID();
    const task: Unpacking = {
      uid,
      state: 'running',
      files,
      size,
      done: [],
      folder: path.join(this.folder, id),
      started: Date.now(),
      stop: new AbortController(),
      ended: Promise.resolve(),
    };
    const folders = wanted.filter(({ isDir }) => isDir).map(({ path }) => path);
    task.ended = this.store.keepingContents(() => this.run(task, order, folders));
    this.tasks.set(id, task);
    return id;
  }

  async progress(uid: number, id: string) {
    const { state, refusal, files, size, done, folder, started } = this.find(uid, id);
    if (refusal) throw refusal;
    const total = files.length;
    if (state === 'done') return { state, percent: 100, total, done: total };
    if (state === 'failed') return { state, percent: 0, total, done: 0 };
    const part = size ? (sizeOf(done) + (await sizeBelow(folder))) / size : 0;
    const shown = Math.min(part, this.pace.reached(started));
    // What is there all at once at the end isn't done before.
    return { state, percent: Math.min(99, shown * 100), total, done: Math.floor(shown * total) };
  }

  /** After the answer nothing more of it reaches the drive. */
  async cancel(uid: number, id: string): Promise<void> {
    const { stop, ended } = this.find(uid, id);
    stop.abort();
    await ended;
  }

  private find(uid: number, id: string): Unpacking {
    const task = this.tasks.get(id);
    if (task?.uid !== uid) throw new Refusal(1020, 'no task');
    return task;
  }

  private async run(task: Unpacking, order: UnpackingOrder, folders: string[]): Promise<void> {
    const { signal } = task.stop;
    try {
      await this.unpack(task, order);
      await this.pace.rest(task.started, signal);
      signal.throwIfAborted();
      placeEntries(order, { folders, files: task.done }, this.store);
      task.state = 'done';
    } catch (error) {
      task.state = 'failed';
      if (!signal.aborted) task.refusal = refusalOf(error, task.files[task.done.length]);
      if (!signal.aborted && !task.refusal) console.error('An archive could not be unpacked:', error);
    }
    await rm(task.folder, { recursive: true, force: true }).catch(() => {});
  }

  private async unpack(task: Unpacking, { archive, password = '' }: UnpackingOrder): Promise<void> {
    const { files, folder, done, stop } = task;
    const { signal } = stop;
    await mkdir(folder);
    const byPlace = new Map(files.map(file => [file.place!, file]));
    const extraction = { wanted: new Set(byPlace.keys()), folder, password, signal };
    for await (const place of archive.extract(extraction)) {
      const draft = path.join(folder, String(place));
      const sha = await sha1Of(draft, signal);
      // Some formats tell only now that an entry is a link.
      if (!sha) continue;
      const { size } = await stat(draft);
      this.store.blobs.keep(draft, sha);
      await rm(draft);
      done.push({ path: byPlace.get(place)!.path, sha, size });
    }
  }
}

async function sizeBelow(folder: string): Promise<number> {
  const names = await readdir(folder).catch(() => []);
  const files = names.map(name => stat(path.join(folder, name)).catch(() => ({ size: 0 })));
  return sizeOf(await Promise.all(files));
}

/** Nothing when the user can't do anything about it. Old formats can't tell a wrong password from damaged data. */
function refusalOf(error: unknown, file: ListedEntry | undefined): Refusal | undefined {
  const code = (error as Refusal | NodeJS.ErrnoException).code;
  if (code === 1053 || code === 'ENOSPC' || code === 'SQLITE_FULL') return new Refusal(22081);
  return file?.isEncrypted ? new Refusal(156336) : undefined;
}
