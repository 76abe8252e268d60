import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { SchedulerDeps } from './records';

/** Tells the service of tasks. What changes together is told together, and always in its order. */
export class FrameFeed {
  /** Of the work that is under way. */
  private batch?: TransferTaskSnapshot[];
  /** Till the end of this turn. */
  private held: TransferTaskSnapshot[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly deps: Pick<SchedulerDeps, 'onTaskStateChange' | 'onTasksStateChange'>) {}

  send(snapshot: TransferTaskSnapshot): void {
    if (this.batch) {
      this.batch.push(snapshot);
      return;
    }
    this.flush();
    this.deps.onTaskStateChange(snapshot.id, snapshot);
  }

  /** For what many tasks come to in the same turn. */
  sendSoon(snapshot: TransferTaskSnapshot): void {
    if (this.batch) {
      this.batch.push(snapshot);
      return;
    }
    this.held.push(snapshot);
    this.timer ??= setTimeout(() => this.flush());
  }

  together(work: () => void): void {
    if (this.batch) {
      work();
      return;
    }
    this.flush();
    this.batch = [];
    try {
      work();
    } finally {
      const snapshots = this.batch;
      this.batch = undefined;
      if (snapshots.length) this.deps.onTasksStateChange(snapshots);
    }
  }

  flush(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.held.length) this.deps.onTasksStateChange(this.held.splice(0));
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.held = [];
  }
}
