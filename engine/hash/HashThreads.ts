import type { Worker } from 'node:worker_threads';
import { startThread } from '../startThread';
import type { HashOrder, HashReport } from './messages';

export interface HashOptions {
  /** Where the SHA-1 so far is wanted, too; only at the end when absent. */
  blockSize?: number;
  signal?: AbortSignal;
  /** At most every 100 ms. */
  onProgress?: (hashed: number, size: number) => void;
}

export interface FileHash {
  /** Of the whole file, in lower-case hex. */
  sha1: string;
  /** From the beginning of the file to the end of each block; the last is `sha1`. */
  shas: string[];
  size: number;
}

interface Thread {
  worker: Worker;
  runs: Map<number, (report: HashReport) => void>;
}

const threadCount = 4;

/** Hashes any number of files at once: all begin at once, and those of a thread take turns. */
export class HashThreads {
  private readonly threads: Thread[] = [];
  private lastId = 0;

  /**
   * `file` is a path or an open descriptor, which stays open and keeps its position. When the promise has settled,
   * also after an abort, nothing reads the file any more.
   */
  hashFile(
    file: string | number,
    { blockSize = Infinity, signal, onProgress }: HashOptions = {},
  ): Promise<FileHash> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted();
      const id = ++this.lastId;
      const { worker, runs } = this.leastBusy();
      const send = (order: HashOrder) => worker.postMessage(order);
      const stop = () => send({ stop: id });
      runs.set(id, report => {
        if (report.state === 'running') {
          if (!signal?.aborted) onProgress?.(report.hashed, report.size);
          return;
        }
        runs.delete(id);
        signal?.removeEventListener('abort', stop);
        const { state } = report;
        if (signal?.aborted) reject(signal.reason);
        else if (state === 'done')
          resolve({ sha1: report.shas.at(-1)!, shas: report.shas, size: report.size });
        else if (state === 'failed')
          reject(Object.assign(new Error(report.message), report.code && { code: report.code }));
      });
      signal?.addEventListener('abort', stop);
      send({ id, file, blockSize });
    });
  }

  /** What is still being hashed fails. */
  async end(): Promise<void> {
    await Promise.all(this.threads.map(thread => thread.worker.terminate()));
  }

  private leastBusy(): Thread {
    const idle = this.threads.find(thread => thread.runs.size === 0);
    if (idle) return idle;
    if (this.threads.length < threadCount) return this.startOne();
    return this.threads.reduce((best, thread) => (thread.runs.size < best.runs.size ? thread : best));
  }

  private startOne(): Thread {
    const worker = startThread(new URL('./hashWorker.ts', import.meta.url));
    const thread: Thread = { worker, runs: new Map() };
    let failure = 'The thread has ended';
    worker.unref();
    worker.on('message', (report: HashReport) => thread.runs.get(report.id)?.(report));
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
