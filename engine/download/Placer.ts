import type { Worker } from 'node:worker_threads';
import { startThread } from '../startThread';
import type { Placed, Placement } from './placing';

type Job =
  /** The file's content lies among those that come along. */
  | { kind: 'write'; placement: Omit<Placement, 'inode'>; start: number; end: number }
  | { kind: 'place'; placement: Placement }
  | { kind: 'takeBack'; target: string; placed: Placed };

export type PlacingJob = Job & { id: number };

export interface PlacingAnswer {
  id: number;
  placed?: Placed;
  error?: { code?: string; message: string };
}

interface Waiting {
  resolve: (placed: Placed) => void;
  reject: (error: Error) => void;
}

/**
 * Places finished files on a thread of its own, all of one turn of the host's loop in one message. What fails has the
 * system's `code`; "EEXIST" says that something else is at the target.
 */
export class Placer {
  private thread?: Worker;
  private readonly waiting = new Map<number, Waiting>();
  private jobs: PlacingJob[] = [];
  private pieces: Uint8Array[] = [];
  private bytes = 0;
  private lastId = 0;

  place(placement: Placement): Promise<Placed> {
    return this.add({ kind: 'place', placement });
  }

  /** Writes the file before. */
  write(placement: Omit<Placement, 'inode'>, content: Uint8Array[]): Promise<Placed> {
    const start = this.bytes;
    for (const piece of content) {
      this.pieces.push(piece);
      this.bytes += piece.length;
    }
    return this.add({ kind: 'write', placement, start, end: this.bytes });
  }

  takeBack(target: string, placed: Placed): Promise<unknown> {
    return this.add({ kind: 'takeBack', target, placed });
  }

  /** What is under way fails. */
  end(): void {
    void this.thread?.terminate();
  }

  private add(job: Job): Promise<Placed> {
    const id = ++this.lastId;
    if (this.jobs.push({ ...job, id }) === 1) setImmediate(() => this.send());
    return new Promise((resolve, reject) => this.waiting.set(id, { resolve, reject }));
  }

  private send(): void {
    const contents = new Uint8Array(this.bytes);
    let end = 0;
    for (const piece of this.pieces) {
      contents.set(piece, end);
      end += piece.length;
    }
    this.thread ??= this.start();
    this.thread.postMessage({ jobs: this.jobs, contents }, [contents.buffer]);
    this.jobs = [];
    this.pieces = [];
    this.bytes = 0;
  }

  private start(): Worker {
    const thread = startThread(new URL('./placeFilesWorker.ts', import.meta.url));
    thread.unref();
    thread.on('message', (answers: PlacingAnswer[]) => {
      for (const answer of answers) this.settle(answer);
    });
    let reason = new Error('The thread that places files has ended');
    thread.on('error', error => (reason = error));
    thread.on('exit', () => this.lose(reason));
    return thread;
  }

  private settle({ id, placed, error }: PlacingAnswer): void {
    const { resolve, reject } = this.waiting.get(id)!;
    this.waiting.delete(id);
    if (placed) resolve(placed);
    else reject(Object.assign(new Error(error!.message), { code: error!.code }));
  }

  private lose(reason: Error): void {
    this.thread = undefined;
    for (const { reject } of this.waiting.values()) reject(reason);
    this.waiting.clear();
  }
}
