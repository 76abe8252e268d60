import type { TransferTaskSnapshot } from '../../common/transferTask';

/** Nobody sees more of a task's steps, and the more tasks there are, the more each change of the store costs. */
const frameMs = 16;

/** Gathers what comes within a frame, so that it reaches the store at once. */
export class Gathered {
  private snapshots: TransferTaskSnapshot[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly pass: (snapshots: TransferTaskSnapshot[]) => void) {}

  add(snapshot: TransferTaskSnapshot): void {
    this.snapshots.push(snapshot);
    this.timer ??= setTimeout(() => this.flush(), frameMs);
  }

  flush(): void {
    const { snapshots } = this;
    this.clear();
    if (snapshots.length) this.pass(snapshots);
  }

  forget(taskIds: ReadonlySet<string>): void {
    this.snapshots = this.snapshots.filter(({ id }) => !taskIds.has(id));
  }

  clear(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.snapshots = [];
  }
}
