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

export const isActive = ({ status }: Pick<ScheduledDownload, 'status'>): boolean =>
  status !== 'done' && status !== 'failed' && status !== 'paused';

/** Leads tasks from one status to the next, and tells of it: of the task and of the folders that it lies in. */
export class TaskStates {
  /** All tasks pause, but those that came later. */
  isPaused = false;
  activeCount = 0;

  constructor(
    private readonly tree: TaskTree,
    private readonly feed: FrameFeed,
    private readonly selections: PendingSelections,
  ) {}

  /** Tells nobody yet. */
  move(task: ScheduledDownload, status: ScheduledDownloadStatus): void {
    this.activeCount -= Number(isActive(task));
    task.status = status;
    this.activeCount += Number(isActive(task));
    if (task.canceled || status === 'paused') this.selections.settle(task);
    else if (status === 'ready' || status === 'failed') this.selections.settle(task, status === 'ready');
  }

  show(task: ScheduledDownload): void {
    this.showFolders(task);
    this.feed.send(snapshotOf(task));
  }

  /** For what many tasks come to in the same turn. */
  showSoon(task: ScheduledDownload): void {
    if (this.tree.recount(task)) this.feed.sendSoon(...this.foldersOf(task));
    this.feed.sendSoon(snapshotOf(task));
  }

  /** Somebody else tells of the task itself. */
  showFolders(task: ScheduledDownload): void {
    if (this.tree.recount(task)) this.feed.send(...this.foldersOf(task));
  }

  change(task: ScheduledDownload, status: ScheduledDownloadStatus): void {
    this.move(task, status);
    this.show(task);
  }

  setLoaded(task: ScheduledDownload, loadedBytes: number): void {
    if (this.tree.setLoaded(task, loadedBytes)) this.feed.send(...this.foldersOf(task));
  }

  /** The host tells of a task. */
  forward(task: ScheduledDownload, frame: TransferTaskSnapshot): void {
    this.feed.send({ ...frame, parentId: task.input.parentTaskId });
    this.setLoaded(task, frame.loadedBytes);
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

  private foldersOf(task: ScheduledDownload): TransferTaskSnapshot[] {
    return [...this.tree.above(task)].map(snapshotOf);
  }
}
