import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { FrameFeed } from './FrameFeed';
import type { PendingSelections } from './PendingSelections';
import type { ScheduledDownload, ScheduledDownloadStatus } from './records';
import { snapshotOf } from './snapshots';
import type { TaskTree } from './TaskTree';

interface Failure {
  error: unknown;
  errorCode?: number;
  failStage?: string;
}

/** Whether an attempt at a task still counts. Stages ask after every wait, and change nothing once it doesn't. */
export type IsCurrent = () => boolean;

/** In milliseconds. What is in a folder changes all the time. */
const folderPause = 100;

export const isActive = ({ status }: Pick<ScheduledDownload, 'status'>): boolean =>
  status !== 'done' && status !== 'failed' && status !== 'paused';

/** Leads tasks from one status to the next, and tells of it, also for the folders that they lie in. */
export class TaskStates {
  /** All tasks pause, but those that came later. */
  isPaused = false;
  private readonly changedFolders = new Set<ScheduledDownload>();
  private folderTimer?: ReturnType<typeof setTimeout>;

  constructor(
    private readonly tree: TaskTree,
    private readonly feed: FrameFeed,
    private readonly selections: PendingSelections,
  ) {}

  /** Tells nobody yet. */
  move(task: ScheduledDownload, status: ScheduledDownloadStatus): void {
    this.tree.activeCount -= Number(isActive(task));
    task.status = status;
    this.tree.activeCount += Number(isActive(task));
    if (task.canceled || status === 'paused') this.selections.settle(task);
    else if (status === 'ready' || status === 'failed') this.selections.settle(task, status === 'ready');
  }

  show(task: ScheduledDownload): void {
    this.count(task);
    this.feed.send(this.snapshotOf(task));
  }

  /** For what many tasks come to in the same turn. */
  showSoon(task: ScheduledDownload): void {
    this.count(task);
    this.feed.sendSoon(this.snapshotOf(task));
  }

  /** For its folders. Somebody else tells of the task itself. */
  count(task: ScheduledDownload): void {
    if (this.tree.recount(task)) this.noteFolders(task);
  }

  change(task: ScheduledDownload, status: ScheduledDownloadStatus): void {
    this.move(task, status);
    this.show(task);
  }

  setLoaded(task: ScheduledDownload, loadedBytes: number): void {
    if (this.tree.setLoaded(task, loadedBytes)) this.noteFolders(task);
  }

  /** All that have changed, at once. */
  showFolders(): void {
    clearTimeout(this.folderTimer);
    this.folderTimer = undefined;
    const folders = [...this.changedFolders];
    this.changedFolders.clear();
    for (const folder of folders) this.feed.send(this.snapshotOf(folder));
  }

  dispose(): void {
    clearTimeout(this.folderTimer);
    this.feed.dispose();
  }

  fail(task: ScheduledDownload, failure: Failure): void {
    Object.assign(task, failure);
    this.change(task, 'failed');
  }

  pause(task: ScheduledDownload): void {
    this.move(task, 'paused');
    this.showSoon(task);
  }

  /** Asked before a stage takes its next step: a pause is heard here. */
  goesOn(task: ScheduledDownload, isCurrent: IsCurrent): boolean {
    if (!isCurrent() || !isActive(task)) return false;
    if (!this.shallPause(task)) return true;
    this.pause(task);
    return false;
  }

  shallPause({ pauseRequested, continueWhilePaused }: ScheduledDownload): boolean {
    return pauseRequested || (this.isPaused && !continueWhilePaused);
  }

  private snapshotOf(task: ScheduledDownload): TransferTaskSnapshot {
    return snapshotOf(task, this.tree.below(task.input.taskId));
  }

  private noteFolders(task: ScheduledDownload): void {
    for (const folder of this.tree.above(task)) this.changedFolders.add(folder);
    if (this.changedFolders.size) this.folderTimer ??= setTimeout(() => this.showFolders(), folderPause);
  }
}
