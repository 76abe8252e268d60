/*
 * Shows a finished transfer as done first and lets it become completed a little later, spaced out
 * from others that end with it. Ends come in through `completed` or as upserts caught by
 * `rewrite`. Those with a row are put as done and given a timer; those without one are held until
 * `upserted` reports the row. When the timer fires, the completed snapshot goes through
 * `finalized` back to the core. An interval picks up rows that are still done after their time.
 */
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { Gathered } from '../Gathered';
import { transferActions } from '../transferSlice';
import type { RowFollower, TransferCore } from './TransferCore';

/** So long a finished task shows as done at least. */
const leastDoneMs = 16;
const staggerMs = 80;
const longestStaggerMs = 1200;
const sweepMs = 1000;
/** So long the end of a task waits for its row, which may come later. */
const waitForTaskMs = 30_000;

interface DoneTask {
  timer: ReturnType<typeof setTimeout>;
  finalizeAt: number;
}

const isCompletion = ({ status, kind }: TransferTaskSnapshot) => status === 'completed' && kind === 'normal';

/**
 * The bar is filled even if the last report lagged: 900 of 1000 bytes becomes 1000, while 1200 of
 * 1000 stays 1200. An end time that is already known is kept.
 */
const asDone = (snapshot: TransferTaskSnapshot): TransferTaskSnapshot => ({
  ...snapshot,
  status: 'done',
  completedAt: snapshot.completedAt ?? Date.now(),
  loadedBytes: Math.max(snapshot.loadedBytes, snapshot.totalBytes),
});

/**
 * A finished transfer shows as done for a moment before it moves to the finished ones, and many of them go one after
 * the other, so that people can follow.
 */
export class CompletionFrames implements RowFollower {
  private readonly ended = new Gathered(snapshots => this.showDone(snapshots));
  private readonly finalized = new Gathered(snapshots => this.core.put(snapshots));
  private readonly waitingForTask = new Map<string, { snapshot: TransferTaskSnapshot; at: number }>();
  private readonly doneTasks = new Map<string, DoneTask>();
  private nextFinalizeAt = 0;
  private sweeper?: ReturnType<typeof setInterval>;

  constructor(private readonly core: TransferCore) {
    core.follow(this);
  }

  completed(snapshot: TransferTaskSnapshot): void {
    this.ended.add(snapshot);
  }

  /** Without waiting for others. */
  showDeferred(): void {
    this.ended.flush();
  }

  rewrite<Change>(action: Change): Change {
    if (transferActions.tasksUpserted.match(action)) {
      // Without a completion in it the same action object is returned, so nothing is copied.
      if (!action.payload.some(isCompletion)) return action;
      return transferActions.tasksUpserted(
        action.payload.map(snapshot => {
          if (!isCompletion(snapshot)) return snapshot;
          // The timer gets the completed snapshot, the list the done one. Swapped, the row would
          // stay done when its timer fires.
          this.scheduleFinalize(snapshot);
          return asDone(snapshot);
        }),
      ) as Change;
    }
    if (transferActions.hydrate.match(action)) {
      // Rows loaded as done have no timer made here that would finish them, so they come in as
      // completed at once.
      const finished = (tasks: TransferTaskSnapshot[]) =>
        tasks.map(task => (task.status === 'done' ? { ...task, status: 'completed' as const } : task));
      const { uploads, downloads, offline } = action.payload;
      return transferActions.hydrate({
        uploads: finished(uploads),
        downloads: finished(downloads),
        offline: finished(offline),
      }) as Change;
    }
    return action;
  }

  upserted(snapshots: readonly TransferTaskSnapshot[]): void {
    for (const { id, status } of snapshots) {
      const held = this.waitingForTask.get(id);
      if (!held) continue;
      // The held end is used up either way. If it waited over 30 seconds, or the row has already
      // reached an end of its own, it is dropped; otherwise it goes through `showDone` again,
      // which can now find the row.
      this.waitingForTask.delete(id);
      if (Date.now() - held.at > waitForTaskMs || isTerminalTransferStatus(status)) continue;
      this.ended.add(held.snapshot);
    }
  }

  replaced(): void {
    this.clearDoneTimers();
  }

  /** Nothing that was held back of these tasks is shown any more. */
  forget(taskIds: Iterable<string>): void {
    // Gathered into a set first, because an iterable may be read just once and the ids are needed
    // three times.
    const ids = new Set(taskIds);
    for (const id of ids) {
      clearTimeout(this.doneTasks.get(id)?.timer);
      this.doneTasks.delete(id);
      this.waitingForTask.delete(id);
    }
    this.ended.forget(ids);
    this.finalized.forget(ids);
  }

  clearDoneTimers(): void {
    for (const { timer } of this.doneTasks.values()) clearTimeout(timer);
    this.doneTasks.clear();
    this.waitingForTask.clear();
    this.ended.clear();
    this.finalized.clear();
    this.nextFinalizeAt = 0;
    this.stopSweeper();
  }

  /** Rows whose moment has passed, or all that show as done, are finished now. */
  sweepDoneTasks(isForced = false): void {
    const { uploads, downloads } = this.core.getTransferStateView();
    const done = [...uploads, ...downloads].filter(
      ({ status, kind }) => status === 'done' && kind === 'normal',
    );
    if (!done.length) {
      // With no done row in sight the interval still runs on while a timer is pending.
      if (!this.doneTasks.size) this.stopSweeper();
      return;
    }
    const now = Date.now();
    // A row without an entry has no timer left to wait for. One with an entry gets a second of
    // grace: due at 5000, it is overdue from 6001.
    const overdue = done.filter(({ id }) => {
      const task = this.doneTasks.get(id);
      return isForced || !task || now > task.finalizeAt + sweepMs;
    });
    for (const { id } of overdue) {
      clearTimeout(this.doneTasks.get(id)?.timer);
      this.doneTasks.delete(id);
    }
    // Coming later, it would undo what becomes of their rows next, such as a masked name.
    this.finalized.forget(new Set(overdue.map(({ id }) => id)));
    // Built from the row as it is now, not from the snapshot of its end, so that later changes to
    // the row are kept.
    this.core.put(overdue.map(task => ({ ...task, status: 'completed' })));
  }

  private showDone(snapshots: TransferTaskSnapshot[]): void {
    const { uploads, downloads } = this.core.getTransferStateView();
    const ended = new Set(snapshots.map(({ id }) => id));
    const rows = [uploads, downloads].flatMap(list => list.filter(({ id }) => ended.has(id)));
    const known = new Set(rows.map(({ id }) => id));
    const shown: TransferTaskSnapshot[] = [];
    for (const snapshot of snapshots) {
      if (known.has(snapshot.id)) shown.push(snapshot);
      else this.waitingForTask.set(snapshot.id, { snapshot, at: Date.now() });
    }
    // Put as done before the timers are set, so that the finished state follows the done one.
    this.core.put(shown.map(asDone));
    for (const snapshot of shown) this.scheduleFinalize(snapshot);
  }

  private scheduleFinalize(snapshot: TransferTaskSnapshot): void {
    const { id } = snapshot;
    const now = Date.now();
    const earlier = this.doneTasks.get(id);
    clearTimeout(earlier?.timer);
    let finalizeAt = now + leastDoneMs;
    // A repeated end keeps the later of both times and takes no new place in the line.
    if (earlier) finalizeAt = Math.max(finalizeAt, earlier.finalizeAt);
    else {
      // Three ends at time 0 are due at 16, 96 and 176. The 16th would be due at 1216 and is cut
      // to 1200, and those after it in the same instant share that time, so a long list doesn't
      // hold people up.
      finalizeAt = Math.min(Math.max(finalizeAt, this.nextFinalizeAt), now + longestStaggerMs);
      this.nextFinalizeAt = finalizeAt + staggerMs;
    }
    const timer = setTimeout(() => {
      this.doneTasks.delete(id);
      this.finalized.add(snapshot);
    }, finalizeAt - now);
    this.doneTasks.set(id, { timer, finalizeAt });
    this.sweeper ??= setInterval(() => this.sweepDoneTasks(), sweepMs);
  }

  private stopSweeper(): void {
    clearInterval(this.sweeper);
    this.sweeper = undefined;
  }
}
