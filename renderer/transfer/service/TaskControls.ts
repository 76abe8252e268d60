import {
  isTerminalTransferStatus,
  type TransferTaskSnapshot,
  type TransferTaskStatus,
} from '../../../common/transferTask';
import { groupBy } from '../../drive/services/batches';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { DownloadContexts } from '../download/DownloadContexts';
import type { DownloadHandOff } from '../download/DownloadHandOff';
import type { DownloadRetries } from '../download/DownloadRetries';
import type { DownloadScheduler } from '../download/DownloadScheduler';
import type { FolderBatches } from '../download/FolderBatches';
import type { HostQueue } from '../download/HostQueue';
import type { ResumeProgress } from '../download/ResumeProgress';
import type { TransferDirection } from '../model/records';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { bucketOf, transferActions } from '../transferSlice';
import type { InstantChecks } from '../upload/InstantChecks';
import type { RetryContexts } from '../upload/RetryContexts';
import type { UploadContexts } from '../upload/UploadContexts';
import type { UploadReports } from '../upload/UploadReports';
import type { UploadRequeue } from '../upload/UploadRequeue';
import type { UploadScheduler } from '../upload/UploadScheduler';
import type { CompletionFrames } from './CompletionFrames';
import type { TransferCore } from './TransferCore';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  frames: CompletionFrames;
  progress: ResumeProgress;
  tracker: TransferAttemptTracker;
  uploadContexts: UploadContexts;
  uploadScheduler: UploadScheduler;
  retryContexts: RetryContexts;
  instant: InstantChecks;
  reports: UploadReports;
  requeue: UploadRequeue;
  downloadContexts: DownloadContexts;
  downloads: DownloadHandOff;
  hostQueue: HostQueue;
  folderBatches: FolderBatches;
  downloadRetries: DownloadRetries;
  scheduler: DownloadScheduler;
  /** A failed task was removed by its user. */
  onTaskDismissed(taskId: string, journeyId?: string): void;
}

const stillActive: readonly TransferTaskStatus[] = ['running', 'preparing', 'queued', 'paused'];

/** What a person does with one task: the schedulers, the host and the row learn of it in the right order. */
export class TaskControls {
  constructor(private readonly needs: Needs) {}

  async pause(taskId: string, direction: TransferDirection): Promise<void> {
    const { platform, core, scheduler, tracker, uploadContexts, downloadContexts, downloads } = this.needs;
    if (direction === 'download' && scheduler.isDirTask(taskId)) return;
    // An empty folder, which is being made by a single request.
    if (direction === 'upload' && core.rowOf(taskId, 'upload')?.isDir) return;
    core.pausedTasks.add(taskId);
    tracker.pause(taskId);
    if (direction === 'upload') {
      core.release(taskId);
      await platform.upload.pause(taskId);
      core.showStatus(taskId, direction, 'paused');
      const context = uploadContexts.get(taskId);
      if (context) uploadContexts.store(taskId, context);
      return;
    }
    // It hasn't reached the host yet.
    if (scheduler.pauseTask(taskId)) {
      core.showStatus(taskId, direction, 'paused');
      return;
    }
    downloads.settle(taskId, 'paused');
    const { pauses } = downloadContexts;
    const mine = Symbol(taskId);
    pauses.set(taskId, mine);
    let isMine = false;
    try {
      await platform.download.pause(taskId);
    } finally {
      isMine = pauses.get(taskId) === mine;
      if (isMine) pauses.delete(taskId);
    }
    // Somebody has gone on with the task meanwhile, and shows that in its row.
    if (!isMine) return;
    core.showStatus(taskId, direction, 'paused');
    const start = downloadContexts.starts.get(taskId);
    if (start) downloadContexts.keepStart(taskId, start);
  }

  /** Goes on with downloads, and with all that lies in folders. Answers those that the scheduler can't go on with. */
  resumeDownloads(taskIds: readonly string[]): string[] {
    const { core, downloadRetries, progress, scheduler } = this.needs;
    const descendants = this.allIn(taskIds);
    progress.remember([...taskIds, ...descendants]);
    let others: string[] = [];
    scheduler.together(() => {
      for (const id of descendants) this.resumeInScheduler(id);
      others = taskIds.filter(id => !this.resumeInScheduler(id));
    });
    for (const id of others) core.pausedTasks.delete(id);
    return downloadRetries.requeuePersistedDownloads(others, 'paused');
  }

  resume(taskId: string, direction: TransferDirection): Promise<void> {
    return direction === 'upload' ? this.resumeUpload(taskId) : this.resumeDownload(taskId);
  }

  /** Cancels downloads, and all that lies in folders. */
  async cancelDownloads(taskIds: readonly string[]): Promise<void> {
    const { platform, core, scheduler, tracker, downloadContexts, hostQueue, folderBatches } = this.needs;
    this.cancelLeftIn(taskIds);
    const descendants = taskIds.flatMap(id => scheduler.getDescendantTaskIds(id));
    for (const id of descendants) tracker.settleCancelled(id, 'cascade_parent');
    for (const id of taskIds) {
      tracker.settleCancelled(id, 'cancel');
      if (scheduler.isDirTask(id)) folderBatches.seal(id);
    }

    const files = [
      ...taskIds.filter(id => !scheduler.isDirTask(id)),
      ...descendants.filter(id => this.isOnHost(id)),
    ].map(id => ({
      id,
      isSameAttempt: scheduler.captureTaskAttempt(id),
      handler: core.progressHandlers.get(id),
    }));
    scheduler.together(() => {
      for (const id of taskIds) {
        downloadContexts.cutOff.delete(id);
        scheduler.cancel(id);
      }
    });
    if (descendants.length) void hostQueue.withdraw('canceled', descendants);
    for (const { id } of files) this.letGo(id);
    // Until the host answers, it may tell that a file has come all the same.
    await Promise.all(files.map(({ id }) => platform.download.cancel(id)));
    if (core.isDisposed) return;
    const left = files.filter(
      ({ id, isSameAttempt, handler }) => isSameAttempt() && core.progressHandlers.get(id) === handler,
    );
    for (const { id } of left) core.release(id);
    this.showCanceled(left, 'download');
  }

  async cancelUpload(taskId: string): Promise<void> {
    const row = this.needs.core.rowOf(taskId, 'upload');
    if (row) await this.cancelUploads([row]);
  }

  /** Cancels uploads. One whose file can't be kept from the drive any more isn't shown as canceled. */
  async cancelUploads(uploads: readonly TransferTaskSnapshot[]): Promise<void> {
    const { core, tracker, uploadScheduler } = this.needs;
    const end = (canceled: readonly TransferTaskSnapshot[]) => {
      for (const { id } of canceled) {
        tracker.settleCancelled(id, 'cancel_upload');
        core.release(id);
      }
      // The host tells only of what it had begun.
      this.showCanceled(canceled, 'upload');
    };
    const arriving = new Set(uploads.filter(({ id }) => this.mayArrive(id)));
    const others = uploads.filter(upload => !arriving.has(upload));
    for (const upload of others) {
      uploadScheduler.cancel(upload.id);
      this.cancelPaused(upload);
    }
    end(others);
    await Promise.all(
      Array.from(arriving, async upload => {
        if (!(await this.arrivesAllTheSame(upload.id))) end([upload]);
      }),
    );
  }

  /**
   * The row of an upload stays when its file can't be kept from the drive any more. `seenAs` is what its person has seen:
   * whoever removes an upload that moves wants no file there.
   */
  async removeTask(
    taskId: string,
    direction: TransferDirection,
    seenAs = this.needs.core.rowOf(taskId, direction)?.status,
  ): Promise<void> {
    const { core, scheduler, hostQueue, folderBatches, tracker } = this.needs;
    const bucket = bucketOf(direction);
    const isMoving = direction === 'upload' && seenAs !== 'completed';
    if (isMoving && this.mayArrive(taskId) && (await this.arrivesAllTheSame(taskId))) return;
    // By now, the host's answer may have made its row a canceled one.
    if (isMoving) tracker.settleCancelled(taskId, 'remove');
    const row = core.rowOf(taskId, direction);
    const descendants = direction === 'download' ? this.allIn([taskId]) : [];
    if (descendants.length) {
      void hostQueue.withdraw('canceled', descendants);
      const rows = new Map(core.getTransferStateView().downloads.map(row => [row.id, row]));
      // All together: one by one, thousands of rows would each show that they are canceled before they go.
      scheduler.cancel(taskId);
      for (const id of descendants) this.deactivateTask(id, direction, rows.get(id));
      core.dispatch(transferActions.tasksRemoved({ ids: descendants, bucket }));
    }
    if (direction === 'download' && scheduler.isDirTask(taskId)) folderBatches.seal(taskId);
    this.deactivateTask(taskId, direction, row);
    core.dispatch(transferActions.taskRemoved({ id: taskId, bucket }));
  }

  /** The service or the host is at work on the upload, or has just done it. */
  mayArrive(taskId: string): boolean {
    const { core, instant, reports } = this.needs;
    return core.handles.has(taskId) || instant.isAsking(taskId) || reports.hasCompleted(taskId);
  }

  /** Ends a task whose row is about to go. */
  deactivateTask(taskId: string, direction: TransferDirection, row: TransferTaskSnapshot | undefined): void {
    const { platform, downloadContexts, downloads, progress, tracker, scheduler, uploadScheduler } =
      this.needs;
    const status = row?.status;
    downloadContexts.cutOff.delete(taskId);
    progress.forget(taskId);
    if (row && stillActive.includes(row.status)) {
      tracker.settleCancelled(taskId, 'remove');
      if (direction === 'upload') {
        uploadScheduler.cancel(taskId);
        this.cancelPaused(row);
      } else {
        scheduler.cancel(taskId);
        downloads.settle(taskId, 'canceled');
        void platform.download.cancel(taskId).catch(() => {});
      }
    } else if (status === 'failed') this.needs.onTaskDismissed(taskId, tracker.getJourneyId(taskId));
    else if (!status) tracker.settleCancelled(taskId, 'remove');
    tracker.forgetTask(taskId);
    this.cleanupTaskResources(taskId, direction);
  }

  cleanupTaskResources(taskId: string, direction: TransferDirection): void {
    const { core, frames, uploadContexts, uploadScheduler, downloadContexts, scheduler } = this.needs;
    frames.forget([taskId]);
    core.pausedTasks.delete(taskId);
    core.release(taskId);
    if (direction === 'upload') {
      uploadScheduler.cancel(taskId);
      uploadContexts.forget(taskId);
      return;
    }
    scheduler.forget(taskId);
    downloadContexts.forget(taskId);
  }

  /** The service may have been taking the upload over when it was paused. Whoever cancels it doesn't wait for that. */
  private cancelPaused(upload: TransferTaskSnapshot): void {
    const { platform, core } = this.needs;
    if (!core.pausedTasks.has(upload.id)) return;
    void platform.upload.cancel(upload.id).then(
      isThere => isThere && core.put([{ ...upload, status: 'completed' }]),
      () => {}, // its row has ended either way
    );
  }

  /** Stops an upload, if it can still be stopped. */
  private async arrivesAllTheSame(taskId: string): Promise<boolean> {
    const { platform, instant, reports, uploadScheduler } = this.needs;
    uploadScheduler.cancel(taskId);
    const isThere = (await instant.waitForAnswer(taskId)) || (await platform.upload.cancel(taskId));
    return isThere || reports.hasCompleted(taskId);
  }

  /** Of folders of an earlier run: its scheduler is gone, and only the rows are left. */
  private cancelLeftIn(folderIds: readonly string[]): void {
    const { platform, core, scheduler, downloadContexts } = this.needs;
    const ids = new Set(this.allIn(folderIds));
    const left = core
      .getTransferStateView()
      .downloads.filter(
        ({ id, status }) => ids.has(id) && !scheduler.getTaskStatus(id) && !isTerminalTransferStatus(status),
      );
    for (const { id } of left) {
      const restored = downloadContexts.restored.get(id);
      if (restored) restored.paused = false;
      void platform.download.cancel(id).catch(() => {}); // the folder is canceled either way
    }
    const canceled = left.map(row => ({ ...row, status: 'canceled' as const }));
    if (canceled.length) core.dispatch(transferActions.tasksUpserted(canceled));
  }

  private async resumeUpload(taskId: string): Promise<void> {
    const { core, retryContexts, requeue } = this.needs;
    const row = core.rowOf(taskId, 'upload');
    if (row && retryContexts.getUploadRetryContext(taskId)) await requeue.requeue([row]);
    else core.showStatus(taskId, 'upload', 'failed');
  }

  private async resumeDownload(taskId: string): Promise<void> {
    if (this.resumeDownloads([taskId]).length)
      await this.needs.downloadRetries.restartDownload(taskId, 'resume_pause');
  }

  /** A download that still runs on the host stays marked as paused: until it is, the host's reports are old. */
  private resumeInScheduler(taskId: string): boolean {
    const { core, scheduler, downloadContexts, tracker } = this.needs;
    downloadContexts.pauses.delete(taskId);
    const restored = downloadContexts.restored.get(taskId);
    if (restored) restored.paused = false;
    const status = scheduler.getTaskStatus(taskId);
    const isMarked = core.pausedTasks.has(taskId);
    const isActive = status === 'downloading' || status === 'submitted';
    const isResumed = scheduler.resumeTask(taskId, isMarked);
    if (isResumed && (isMarked || status === 'paused'))
      tracker.restartSameTask(taskId, 'resume_pause', { transferMode: 'resume' });
    if (!(isResumed && isActive)) core.pausedTasks.delete(taskId);
    return isResumed;
  }

  /** The host has the download, or keeps what has come of it. */
  private isOnHost(taskId: string): boolean {
    const status = this.needs.scheduler.getTaskStatus(taskId);
    return status === 'submitted' || status === 'downloading' || status === 'paused';
  }

  /** Ends all waits for what is still under way for the download. */
  private letGo(taskId: string): void {
    const { core, downloadContexts, downloads } = this.needs;
    downloadContexts.pauses.delete(taskId);
    core.pausedTasks.delete(taskId);
    downloads.settle(taskId, 'canceled');
  }

  private showCanceled(tasks: readonly { id: string }[], direction: TransferDirection): void {
    const { core } = this.needs;
    const ids = new Set(tasks.map(({ id }) => id));
    const canceled = core
      .getTransferStateView()
      [bucketOf(direction)].filter(({ id, status }) => ids.has(id) && !isTerminalTransferStatus(status))
      .map(row => ({ ...row, status: 'canceled' as const }));
    if (canceled.length) core.dispatch(transferActions.tasksUpserted(canceled));
  }

  /** All that lies in those of the downloads that are folders. Of folders of an earlier run, only the rows tell that. */
  allIn(taskIds: readonly string[]): string[] {
    const { core, scheduler } = this.needs;
    const { downloads } = core.getTransferStateView();
    const known = taskIds.flatMap(id => scheduler.getDescendantTaskIds(id));
    const found = new Set(taskIds);
    if (!downloads.some(({ id, isDir }) => isDir && found.has(id))) return known;
    const children = groupBy(downloads, ({ parentId = '' }) => parentId);
    for (const id of known) found.add(id);
    // Those that are found on the way are looked into, too.
    for (const id of found) for (const child of children.get(id) ?? []) found.add(child.id);
    for (const id of taskIds) found.delete(id);
    return [...found];
  }
}
