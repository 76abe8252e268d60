import type { Worker } from 'node:worker_threads';
import { Batch } from '../../../engine/Batch';
import { startThread } from '../../../engine/startThread';
import { takePiece } from '../../../engine/usedPieces';
import type { GetHandlers, GetRequest } from './HttpGets';
import type { ReceiveOrder, ReceiveReport } from './receiveMessages';
import { ThreadAnswer } from './ThreadAnswer';

/** A thread that receives answers, so that the host's own has time for everything else. */
export class ReceiveThread {
  private worker: Worker | undefined;
  private readonly answers = new Map<number, ThreadAnswer>();
  private readonly orders = new Batch<ReceiveOrder>((orders, pieces) => this.send(orders, pieces));
  private lastId = 0;
  private hasLoaded = false;

  get busy(): number {
    return this.answers.size;
  }

  /** A request would not have to wait for its start. */
  get isReady(): boolean {
    return this.hasLoaded;
  }

  /** As `HttpGets` does it. */
  get(request: GetRequest, handlers: GetHandlers): () => void {
    const id = ++this.lastId;
    const goOn = () => {
      if (!this.answers.has(id)) return;
      const piece = takePiece();
      this.orders.add({ do: 'goOn', id, piece }, piece?.buffer as ArrayBuffer | undefined);
    };
    this.answers.set(id, new ThreadAnswer(handlers, goOn, () => this.answers.delete(id)));
    this.orders.add({ do: 'get', id, request });
    return () => {
      if (this.answers.delete(id)) this.orders.add({ do: 'abort', id });
    };
  }

  /** For later requests. */
  prepare(): Worker {
    return (this.worker ??= this.start());
  }

  destroy(): void {
    this.answers.clear();
    void this.worker?.terminate();
  }

  private send(orders: ReceiveOrder[], pieces: ArrayBuffer[]): void {
    this.prepare().postMessage(orders, pieces);
  }

  private start(): Worker {
    const worker = startThread(new URL('./receiveWorker.ts', import.meta.url));
    worker.unref();
    worker.on('message', (reports: ReceiveReport[]) => {
      this.hasLoaded = true;
      for (const report of reports) this.answers.get(report.id)?.hear(report);
    });
    let failure = 'the receiving thread has ended';
    worker.on('error', error => {
      failure = String(error);
    });
    worker.on('exit', () => {
      this.worker = undefined;
      this.hasLoaded = false;
      for (const [id, answer] of [...this.answers]) answer.hear({ id, is: 'error', text: failure });
    });
    return worker;
  }
}
