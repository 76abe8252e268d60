import { TransferErrorCode } from '../../common/transferErrorCode';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import type { ShellApp, ShellPage } from '../../shell/types';
import { snapshotFailure } from './failures';

const mostWaiting = 64;

interface DownloadStartQueueNeeds {
  app: Pick<ShellApp, 'pageGone'>;
  /** Ends the task's run; the answer tells when the engine has let go, if there was anything to stop. */
  stop(taskId: string): Promise<boolean> | undefined;
}

interface QueuedStart {
  owner: ShellPage;
  /** What the page is told when nothing comes of it. */
  snapshot: TransferTaskSnapshot;
  /** When the link dies, in milliseconds since the epoch. */
  expiresAt: number;
  /** Throws, or answers at once; `release` frees the slot. */
  start(release: () => void): TransferTaskSnapshot;
}

interface Waiting extends QueuedStart {
  reply(answer: TransferTaskSnapshot | null): void;
}

interface Run {
  owner: ShellPage;
  /** Its slot is free only when this has settled. */
  stopConfirmation?: Promise<boolean>;
}

/** Lets the pages' downloads start in the order in which they came, a few at a time. */
export class DownloadStartQueue {
  private readonly waiting = new Map<string, Waiting>();
  private readonly active = new Map<string, Run>();
  private readonly followed = new WeakSet<ShellPage>();
  private limit = 1;
  private isPumpScheduled = false;
  private isClosing = false;

  constructor(private readonly needs: DownloadStartQueueNeeds) {
    needs.app.pageGone.on(page => this.endDocument(page));
  }

  setLimit(limit: number): void {
    this.limit = limit;
    this.schedulePump();
  }

  /** Answers when the download has started or never will; null when its link died first. */
  enqueue(start: QueuedStart): Promise<TransferTaskSnapshot | null> {
    const { owner, snapshot } = start;
    if (this.isClosing || owner.destroyed) return Promise.resolve({ ...snapshot, status: 'canceled' });
    if (!this.hasRoomFor(snapshot.id, owner)) return Promise.resolve(queueUnavailable(snapshot));
    this.follow(owner);
    return new Promise(reply => {
      this.waiting.set(snapshot.id, { ...start, reply });
      this.schedulePump();
    });
  }

  /** Waiting starts of a page end unstarted: those named, or all. */
  withdraw(page: ShellPage, status: 'paused' | 'canceled', taskIds?: string[]): void {
    for (const [taskId, { owner }] of this.waiting) {
      if (owner === page && (!taskIds || taskIds.includes(taskId))) this.answer(taskId, { status });
    }
  }

  /** A stopped download keeps its slot until the engine has let go of it. */
  releaseAfterStop(taskId: string, confirmation: Promise<boolean> | undefined): void {
    const run = this.active.get(taskId);
    if (!run || (confirmation && confirmation === run.stopConfirmation)) return;
    if (!confirmation) {
      if (!run.stopConfirmation) this.release(taskId);
      return;
    }
    run.stopConfirmation = confirmation;
    const settle = (isStopped: boolean) => {
      if (this.active.get(taskId) !== run || run.stopConfirmation !== confirmation) return;
      if (!isStopped) {
        this.answer(taskId, {
          status: 'failed',
          errorCode: TransferErrorCode.TARGET_UNAVAILABLE,
          ...snapshotFailure('download/not-stopped'),
        });
      }
      this.release(taskId);
    };
    confirmation.then(settle, () => settle(false));
  }

  /** Nothing of the account that has ended goes on. */
  reset(): void {
    for (const taskId of this.waiting.keys()) this.answer(taskId, { status: 'canceled' });
    for (const [taskId, { stopConfirmation }] of this.active) {
      if (!stopConfirmation) this.releaseAfterStop(taskId, this.needs.stop(taskId));
    }
  }

  /** Nothing starts any more. Who waits gets no answer: its page is about to close. */
  beginQuit(): void {
    this.isClosing = true;
  }

  private hasRoomFor(taskId: string, owner: ShellPage): boolean {
    const run = this.active.get(taskId);
    const isFree = !run || (run.owner === owner && run.stopConfirmation !== undefined);
    return isFree && !this.waiting.has(taskId) && this.waiting.size < mostWaiting;
  }

  private follow(page: ShellPage): void {
    if (this.followed.has(page)) return;
    this.followed.add(page);
    page.navigated.on(() => this.endDocument(page));
    page.closed.on(() => this.endDocument(page));
  }

  /** What runs goes on without a slot: the next document doesn't know of it, and may start it anew. */
  private endDocument(page: ShellPage): void {
    this.withdraw(page, 'canceled');
    for (const [taskId, { owner, stopConfirmation }] of this.active)
      if (owner === page && !stopConfirmation) this.release(taskId);
  }

  private answer(taskId: string, change: Partial<TransferTaskSnapshot>): void {
    const waiting = this.waiting.get(taskId);
    this.waiting.delete(taskId);
    waiting?.reply({ ...waiting.snapshot, ...change });
  }

  private release(taskId: string): void {
    this.active.delete(taskId);
    this.schedulePump();
  }

  private schedulePump(): void {
    if (this.isClosing || this.isPumpScheduled || !this.waiting.size) return;
    this.isPumpScheduled = true;
    process.nextTick(() => this.pump());
  }

  private pump(): void {
    this.isPumpScheduled = false;
    if (this.isClosing) return;
    for (const [taskId, waiting] of this.waiting) {
      if (this.active.size >= this.limit) return;
      if (this.active.has(taskId)) continue;
      if (waiting.owner.destroyed) {
        this.answer(taskId, { status: 'canceled' });
        continue;
      }
      this.waiting.delete(taskId);
      waiting.reply(Date.now() < waiting.expiresAt ? this.start(taskId, waiting) : null);
    }
  }

  private start(taskId: string, { owner, snapshot, start }: Waiting): TransferTaskSnapshot {
    const run: Run = { owner };
    this.active.set(taskId, run);
    const release = () => {
      if (this.active.get(taskId) === run && !run.stopConfirmation) this.release(taskId);
    };
    try {
      const started = start(release);
      if (started.status !== 'running') release();
      return started;
    } catch {
      release();
      return {
        ...snapshot,
        status: 'failed',
        errorCode: TransferErrorCode.ENGINE_START_FAILED,
        ...snapshotFailure('download/not-started'),
      };
    }
  }
}

export const queueUnavailable = (snapshot: TransferTaskSnapshot): TransferTaskSnapshot => ({
  ...snapshot,
  status: 'failed',
  errorCode: TransferErrorCode.ENGINE_START_FAILED,
  ...snapshotFailure('download/queue-full'),
});
