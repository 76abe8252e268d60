import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import { Refusal } from '../refusal';
import type { NewTask, OfflineTask } from '../store/OfflineTable';
import type { Store } from '../store/Store';
import { deadLink } from './ask';
import { fetchTask } from './fetchTask';
import { placeFiles } from './placeFiles';

/** For each account: links that never end keep nobody else waiting. */
const atOnce = 10;

interface Run {
  /** Newer than what is stored. */
  task: OfflineTask;
  stop: AbortController;
  ended: Promise<void>;
}

/** Runs the tasks that accounts have given to the service, a few at a time. */
export class OfflineDownloads {
  private readonly runs = new Map<number, Run>();

  constructor(
    private readonly store: Store,
    /** For what hasn't come whole yet. */
    private readonly folder: string,
  ) {}

  /** Goes on with what was open when the last cloud ended. Answers the stop. */
  start(): () => void {
    const { offline, accounts } = this.store;
    mkdirSync(this.folder, { recursive: true });
    const unfinished = offline.unfinished();
    for (const id of readdirSync(this.folder)) {
      if (!unfinished.has(Number(id))) rmSync(path.join(this.folder, id), { recursive: true });
    }
    for (const { uid } of accounts.list()) this.runNext(uid);
    return () => {
      for (const { stop } of this.runs.values()) stop.abort();
    };
  }

  /** The newest first. */
  list(uid: number): OfflineTask[] {
    return this.store.offline.list(uid).map(task => this.runs.get(task.id)?.task ?? task);
  }

  /** Answers the numbers of the tasks. */
  add(uid: number, tasks: NewTask[]): number[] {
    const ids = this.store.whole(() => tasks.map(task => this.store.offline.add(uid, task)));
    this.runNext(uid);
    return ids;
  }

  retry(uid: number, ids: number[]): void {
    for (const id of ids) this.store.offline.reopen(uid, id);
    this.runNext(uid);
  }

  /** Nothing of a removed task reaches the drive any more. */
  async remove(uid: number, ids: number[]): Promise<void> {
    const clear = async (id: number) => {
      const run = this.runs.get(id);
      run?.stop.abort();
      await run?.ended;
      this.runs.delete(id);
      await this.dropDrafts(id);
    };
    await Promise.all(ids.filter(id => this.store.offline.remove(uid, id)).map(clear));
    this.runNext(uid);
  }

  private runNext(uid: number): void {
    const running = [...this.runs.values()].filter(({ task }) => task.uid === uid).length;
    const waiting = this.store.offline.open(uid).filter(({ id }) => !this.runs.has(id));
    for (const task of waiting.slice(0, Math.max(0, atOnce - running))) {
      const stop = new AbortController();
      // Where even its end can't be stored, the task stands there as it ended until the next start.
      const ended = this.run(task, stop.signal).catch(error => console.error('A task was lost:', error));
      this.runs.set(task.id, { task, stop, ended });
    }
  }

  private async run(task: OfflineTask, signal: AbortSignal): Promise<void> {
    const { store } = this;
    try {
      const files = await fetchTask(task, { store, folder: this.draftsOf(task.id), signal });
      signal.throwIfAborted();
      store.whole(() => {
        if (files) task.file = placeFiles(task, files, store);
        store.offline.save(Object.assign(task, { state: files ? 'finished' : 'seedless' }));
      });
    } catch (failure) {
      if (signal.aborted) return;
      const { code, message } = refusalOf(failure);
      Object.assign(task, { state: 'failed', code, message });
    }
    // A link that broke can go on where it was. All others make room first: a full disk takes no notes.
    if (task.code !== 25300) await this.dropDrafts(task.id);
    if (signal.aborted) return;
    store.offline.save(task);
    this.runs.delete(task.id);
    this.runNext(task.uid);
  }

  private draftsOf(id: number): string {
    return path.join(this.folder, String(id));
  }

  /** What can't be removed now goes at the next start. */
  private async dropDrafts(id: number): Promise<void> {
    await rm(this.draftsOf(id), { recursive: true, force: true }).catch(() => {});
  }
}

/** What the user reads. */
function refusalOf(failure: unknown): Refusal {
  if (failure instanceof Refusal) return failure;
  // This is how `fetch` tells of all trouble on its way.
  if (failure instanceof TypeError && failure.cause) return deadLink();
  const { code = '' } = failure as NodeJS.ErrnoException;
  if (['ENOSPC', 'SQLITE_FULL'].includes(code)) return new Refusal(1053);
  console.error('An offline download failed:', failure);
  return new Refusal(1000);
}
