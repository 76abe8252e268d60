import type { Worker } from 'node:worker_threads';
import { Batch } from '../Batch';
import { startThread } from '../startThread';
import type { FileClock, FileContent, FileVersion, HashOrder, HashReport, ReadFile } from './messages';

export interface HashOptions {
  /** Where the SHA-1 so far is wanted, too; only at the end when absent. */
  blockSize?: number;
  signal?: AbortSignal;
  /** At most every 100 ms. */
  onProgress?: (hashed: number, size: number) => void;
}

/** A file that is still being written, while it is hashed. */
export interface GrowingHash {
  /** The file won't change any more up to here; Infinity when it is whole. */
  reach(bytes: number): void;
  whole: Promise<FileHash>;
}

export interface FileHash {
  /** Of the whole file, in lower-case hex. */
  sha1: string;
  /** From the beginning of the file to the end of each block; the last is `sha1`. */
  shas: string[];
  size: number;
  /** Before it was read. */
  version: FileVersion;
}

interface Thread {
  worker: Worker;
  orders: Batch<HashOrder>;
  runs: Map<number, (report: HashReport) => void>;
  clock: FileClock;
}

const threadCount = 4;
/** Together with threads that are held by a file on a drive that no longer answers. */
const mostThreads = 16;
/** A file that is read for so long without a pause holds its thread: others go to another one. */
const heldAfterMs = 2000;

/** Hashes any number of files at once: all begin at once, and those of a thread take turns. */
export class HashThreads {
  private readonly threads: Thread[] = [];
  private lastId = 0;

  /**
   * `file` is a path or an open descriptor, which stays open and keeps its position. When the promise has settled,
   * also after an abort, nothing reads the file any more.
   */
  hashFile(file: string | number, options: HashOptions = {}): Promise<FileHash> {
    return this.hash(this.leastBusy(), { id: ++this.lastId, file }, options);
  }

  /** The same for a file that is still being written: as far as it is there. */
  hashGrowing(file: number, options: HashOptions): GrowingHash {
    const thread = this.leastBusy();
    const id = ++this.lastId;
    return {
      reach: there => thread.orders.add({ id, there }),
      whole: this.hash(thread, { id, file, there: 0 }, options),
    };
  }

  private hash(
    { orders, runs }: Thread,
    run: { id: number; file: string | number; there?: number },
    { blockSize = Infinity, signal, onProgress }: HashOptions,
  ): Promise<FileHash> {
    const { id } = run;
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted();
      const stop = () => orders.add({ stop: id });
      runs.set(id, report => {
        if (report.state === 'running') {
          if (!signal?.aborted) onProgress?.(report.hashed, report.size);
          return;
        }
        runs.delete(id);
        signal?.removeEventListener('abort', stop);
        if (signal?.aborted) reject(signal.reason);
        else if (report.state === 'done') {
          const { shas, size, version } = report;
          resolve({ sha1: shas.at(-1)!, shas, size, version });
        } else if (report.state === 'failed') reject(failureOf(report));
      });
      signal?.addEventListener('abort', stop);
      orders.add({ ...run, blockSize });
    });
  }

  /** For small files. Answers nothing for what isn't one, or is being changed. */
  async readBack(file: string): Promise<FileContent | undefined> {
    const report = await this.ask({ id: ++this.lastId, readBack: file });
    return report.state === 'readBack' ? report.content : undefined;
  }

  /** A small file as a whole, if it has this size. */
  async read(file: string, size: number): Promise<ReadFile> {
    const report = await this.ask({ id: ++this.lastId, read: file, size });
    if (report.state === 'read') return report.read;
    throw failureOf(report);
  }

  /** What is still being hashed fails. */
  async end(): Promise<void> {
    await Promise.all(this.threads.map(thread => thread.worker.terminate()));
  }

  /**
   * What is asked in one turn goes in one go: each message to a thread costs more than a small file. Another thread is
   * asked when somebody else's file holds the first.
   */
  private ask(order: HashOrder & { id: number }): Promise<HashReport> {
    const { id } = order;
    const thread = this.threads.find(isFree) ?? this.leastBusy();
    const { clock, orders, runs } = thread;
    return new Promise(resolve => {
      const look = setInterval(() => {
        if (isFree(thread) || clock[0] === id || !this.hasFree()) return;
        clearInterval(look);
        resolve(this.ask(order));
      }, heldAfterMs / 4).unref();
      runs.set(id, report => {
        clearInterval(look);
        runs.delete(id);
        resolve(report);
      });
      orders.add(order);
    });
  }

  private hasFree(): boolean {
    return this.threads.length < mostThreads || this.threads.some(isFree);
  }

  private leastBusy(): Thread {
    const free = this.threads.filter(isFree);
    const idle = free.find(thread => thread.runs.size === 0);
    if (idle) return idle;
    if (free.length < threadCount && this.threads.length < mostThreads) return this.startOne();
    const able = free.length ? free : this.threads;
    return able.reduce((best, thread) => (thread.runs.size < best.runs.size ? thread : best));
  }

  private startOne(): Thread {
    const worker = startThread(new URL('./hashWorker.ts', import.meta.url));
    const orders = new Batch<HashOrder>(all => worker.postMessage(all));
    const clock: FileClock = new Float64Array(new SharedArrayBuffer(2 * Float64Array.BYTES_PER_ELEMENT));
    const thread: Thread = { worker, orders, runs: new Map(), clock };
    orders.add({ clock });
    let failure = 'The thread has ended';
    worker.unref();
    worker.on('message', (reports: HashReport[]) => {
      for (const report of reports) thread.runs.get(report.id)?.(report);
    });
    worker.on('error', error => {
      failure = String(error);
    });
    worker.on('exit', () => {
      this.threads.splice(this.threads.indexOf(thread), 1);
      for (const [id, report] of thread.runs) report({ id, state: 'failed', message: failure });
    });
    this.threads.push(thread);
    return thread;
  }
}

/** No file holds it. */
function isFree({ clock }: Thread): boolean {
  const since = clock[1]!;
  return !since || Date.now() - since < heldAfterMs;
}

function failureOf(report: HashReport): Error {
  const { message, code } = report as Extract<HashReport, { state: 'failed' }>;
  return Object.assign(new Error(message), code && { code });
}
