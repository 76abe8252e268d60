import type { Worker } from 'node:worker_threads';
import { startThread } from '../startThread';
import type { Placed, Placement } from './placing';

/** A new file to be written and placed: its number, its own name, its target, and its content. */
export type WriteJob = [id: number, file: string, target: string, content: Uint8Array[]];

export type PlacingJob = { id: number } & (
  | { kind: 'place'; placement: Placement }
  | { kind: 'takeBack'; target: string; placed: Placed }
);

export interface PlacingOrder {
  writes: WriteJob[];
  jobs: PlacingJob[];
}

export type PlacingAnswer = [id: number, placed?: Placed, error?: { code?: string; message: string }];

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
  private writes: WriteJob[] = [];
  private jobs: PlacingJob[] = [];
  private handedOver: ArrayBuffer[] = [];
  private lastId = 0;
  private isSending = false;

  /** Writes a file and places it. The content belongs to the thread afterwards. */
  write(file: string, target: string, content: Uint8Array[]): Promise<Placed> {
    for (const { buffer, length } of content)
      if (buffer.byteLength === length) this.handedOver.push(buffer as ArrayBuffer);
    const id = ++this.lastId;
    this.writes.push([id, file, target, content]);
    return this.answerTo(id);
  }

  place(placement: Placement): Promise<Placed> {
    const id = ++this.lastId;
    this.jobs.push({ id, kind: 'place', placement });
    return this.answerTo(id);
  }

  takeBack(target: string, placed: Placed): Promise<Placed> {
    const id = ++this.lastId;
    this.jobs.push({ id, kind: 'takeBack', target, placed });
    return this.answerTo(id);
  }

  /** What is under way fails. */
  end(): void {
    void this.thread?.terminate();
  }

  private answerTo(id: number): Promise<Placed> {
    if (!this.isSending) setImmediate(() => this.send());
    this.isSending = true;
    return new Promise((resolve, reject) => this.waiting.set(id, { resolve, reject }));
  }

  private send(): void {
    this.thread ??= this.start();
    const order: PlacingOrder = { writes: this.writes, jobs: this.jobs };
    this.thread.postMessage(order, this.handedOver);
    this.writes = [];
    this.jobs = [];
    this.handedOver = [];
    this.isSending = false;
  }

  private start(): Worker {
    const thread = startThread(new URL('./placeFilesWorker.ts', import.meta.url));
    thread.unref();
    thread.on('message', (answers: PlacingAnswer[]) => {
      for (const answer of answers) this.settle(answer);
    });
    let reason = new Error('The thread that places files has ended');
    thread.on('error', error => {
      reason = error;
    });
    thread.on('exit', () => this.lose(reason));
    return thread;
  }

  private settle([id, placed, error]: PlacingAnswer): void {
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
