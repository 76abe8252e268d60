import {
  isTerminalTransferStatus,
  type TransferTaskSnapshot,
  type TransferTaskStatus,
} from '../../../common/transferTask';
import { groupBy } from '../../drive/services/batches';
import { translate } from '../../foundation/i18n/i18n';
import type { TransferDirection, UploadContext, UploadIntent } from '../model/records';
import type { TaskControls as Contract, TransferParts } from '../parts';
import { type TransferBucket, transferActions } from '../transferSlice';

const bucketOf = (direction: TransferDirection): TransferBucket =>
  direction === 'upload' ? 'uploads' : 'downloads';

const stillActive: readonly TransferTaskStatus[] = ['running', 'preparing', 'queued', 'paused'];

/** What a person does with one task: the schedulers, the host and the row learn of it in the right order. */
export class TaskControls implements Contract {
  readonly pendingDownloadPauses = new Map<string, symbol>();

  constructor(private readonly parts: TransferParts) {}

  async pause(taskId: string, direction: TransferDirection): Promise<void> {
    const { core, scheduler, tracker, intake, downloads, downloadWaits, deps } = this.parts;
    if (direction === 'download' && scheduler?.isDirTask(taskId)) return;
    core.pausedTasks.add(taskId);
    tracker.pause(taskId);
    if (direction === 'upload') {
      core.release(taskId);
      await deps.platform.upload.pause(taskId);
      this.dispatchStatusChange(taskId, direction, 'paused');
      const context = intake.uploadContexts.get(taskId);
      if (context) intake.persistUploadContext(taskId, context);
      return;
    }
    // It hasn't reached the host yet.
    if (scheduler?.pauseTask(taskId)) {
      this.dispatchStatusChange(taskId, direction, 'paused');
      return;
    }
    downloadWaits.settleDownloadTerminal(taskId, 'paused');
    const mine = Symbol(taskId);
    this.pendingDownloadPauses.set(taskId, mine);
    let isMine = false;
    try {
      await deps.platform.download.pause(taskId);
    } finally {
      isMine = this.pendingDownloadPauses.get(taskId) === mine;
      if (isMine) this.pendingDownloadPauses.delete(taskId);
    }
    // Whoever went on with the task meanwhile rules over its row.
    if (!isMine) return;
    this.dispatchStatusChange(taskId, direction, 'paused');
    const context = downloads.downloadContexts.get(taskId);
    if (context) deps.persistenceCallbacks?.setDownloadContext(taskId, context);
  }

  resume(taskId: string, direction: TransferDirection): Promise<void> {
    return direction === 'upload' ? this.resumeUpload(taskId) : this.resumeDownload(taskId);
  }

  async cancel(taskId: string): Promise<void> {
    const { core, scheduler, tracker, downloads, uploadReports, deps } = this.parts;
    const descendants = scheduler?.getDescendantTaskIds(taskId) ?? [];
    for (const id of descendants) tracker.settleCancelled(id, 'cascade_parent');
    tracker.settleCancelled(taskId, 'cancel');
    if (scheduler?.isDirTask(taskId)) uploadReports.sealDirBatch(taskId);

    const onHost = descendants.filter(id => this.isOnHost(id));
    const isSameAttempt = scheduler?.captureTaskAttempt(taskId);
    const handler = core.progressHandlers.get(taskId);
    downloads.quitDownloadIds.delete(taskId);
    scheduler?.cancel(taskId);
    if (descendants.length) void core.withdrawQueuedDownloads('canceled', descendants);
    for (const id of onHost) {
      this.letGo(id);
      core.release(id);
      void deps.platform.download.cancel(id).catch(() => {}); // the folder is canceled either way
    }
    this.letGo(taskId);
    if (scheduler?.isDirTask(taskId)) return;
    await deps.platform.download.cancel(taskId);
    const isReplaced = isSameAttempt?.() === false || core.progressHandlers.get(taskId) !== handler;
    if (core.isDisposed || isReplaced) return;
    core.release(taskId);
    this.showCanceled(taskId, 'download');
  }

  async cancelUpload(taskId: string): Promise<void> {
    const { core, tracker, uploadScheduler, deps } = this.parts;
    tracker.settleCancelled(taskId, 'cancel_upload');
    uploadScheduler.cancel(taskId);
    await deps.platform.upload.cancel(taskId);
    core.release(taskId);
    // The host tells only of what it had begun.
    this.showCanceled(taskId, 'upload');
  }

  removeTask(taskId: string, direction: TransferDirection): void {
    const { core, scheduler, uploadReports } = this.parts;
    const bucket = bucketOf(direction);
    const row = this.rowOf(taskId, direction);
    const descendants = direction === 'download' ? this.allIn(taskId, row?.isDir) : [];
    if (descendants.length) {
      void core.withdrawQueuedDownloads('canceled', descendants);
      const statuses = new Map(core.getTransferStateView()?.downloads.map(row => [row.id, row.status]));
      // All together: one by one, thousands of rows would each show that they are canceled before they go.
      scheduler?.cancel(taskId);
      for (const id of descendants) this.deactivateTask(id, direction, false, statuses.get(id));
      core.dispatch(transferActions.tasksRemoved({ ids: descendants, bucket }));
    }
    if (direction === 'download' && scheduler?.isDirTask(taskId)) uploadReports.sealDirBatch(taskId);
    this.deactivateTask(taskId, direction, false, row?.status);
    core.dispatch(transferActions.taskRemoved({ id: taskId, bucket }));
  }

  dispatchStatusChange(taskId: string, direction: TransferDirection, status: TransferTaskStatus): void {
    const row = this.rowOf(taskId, direction);
    if (row) this.parts.core.dispatch(transferActions.taskUpserted({ ...row, status }));
  }

  canRecoverUpload({ wasSafeBox, safeToken }: UploadIntent, row?: TransferTaskSnapshot): boolean {
    if (!wasSafeBox || safeToken) return true;
    const errorMessage = translate('保险箱任务需重新验证密码');
    if (row && (row.status !== 'failed' || row.errorMessage !== errorMessage))
      this.parts.core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', errorMessage }));
    return false;
  }

  deactivateTask(
    taskId: string,
    direction: TransferDirection,
    isForced = false,
    status = this.rowOf(taskId, direction)?.status,
  ): void {
    const { downloads, downloadWaits, progress, tracker, deps, scheduler, uploadScheduler } = this.parts;
    downloads.quitDownloadIds.delete(taskId);
    progress.forget(taskId);
    if (isForced || (status && stillActive.includes(status))) {
      const reason = direction === 'upload' ? 'cancel_upload' : 'cancel';
      tracker.settleCancelled(taskId, isForced ? reason : 'remove');
      if (direction === 'upload') {
        uploadScheduler.cancel(taskId);
        void deps.platform.upload.cancel(taskId).catch(() => {}); // the row is gone either way
      } else {
        scheduler?.cancel(taskId);
        downloadWaits.settleDownloadTerminal(taskId, 'canceled');
        void deps.platform.download.cancel(taskId).catch(() => {});
      }
    } else if (status === 'failed') deps.onTaskDismissed?.(taskId, tracker.getJourneyId(taskId));
    else if (!status) tracker.settleCancelled(taskId, 'remove');
    tracker.forgetTask(taskId);
    this.cleanupTaskResources(taskId, direction);
  }

  cleanupTaskResources(taskId: string, direction: TransferDirection): void {
    const { core, frames, intake, downloads, scheduler, deps } = this.parts;
    this.pendingDownloadPauses.delete(taskId);
    frames.forget([taskId]);
    core.pausedTasks.delete(taskId);
    core.release(taskId);
    if (direction === 'upload') {
      intake.uploadContexts.delete(taskId);
      deps.persistenceCallbacks?.removeUploadContext(taskId);
      return;
    }
    downloads.downloadContexts.delete(taskId);
    downloads.restoredDownloads.delete(taskId);
    scheduler?.forgetFileTask(taskId);
    deps.persistenceCallbacks?.removeDownloadContext(taskId);
    downloads.forgetPending(taskId);
  }

  private async resumeUpload(taskId: string): Promise<void> {
    const { edits, intake } = this.parts;
    const row = this.rowOf(taskId, 'upload');
    const context = edits.getUploadRetryContext(taskId);
    if (!context) {
      this.dispatchStatusChange(taskId, 'upload', 'failed');
      return;
    }
    if (!this.canRecoverUpload(context.input, row)) return;
    if (context.relDir || context.input.nativeEditFileId) {
      const known = row ?? intake.makeUploadSnapshot(taskId, '', { totalBytes: context.fileSize ?? 0 });
      await this.parts.requeue.requeueUploads([known]);
      return;
    }
    await this.restartUpload(taskId, context);
  }

  /** As a new task: what the server has of the file already makes it a short one. */
  private async restartUpload(taskId: string, { input, filePath }: UploadContext): Promise<void> {
    const { core, intake, tracker, uploadScheduler, deps } = this.parts;
    uploadScheduler.cancel(taskId);
    core.pausedTasks.delete(taskId);
    core.release(taskId);
    intake.uploadContexts.delete(taskId);
    deps.persistenceCallbacks?.removeUploadContext(taskId);
    this.dispatchStatusChange(taskId, 'upload', 'preparing');
    intake.pendingUploadInheritance = tracker.captureRetryInheritance(taskId, 'resume_pause', {
      journeyId: taskId,
      hadFailure: false,
    });
    tracker.forgetTask(taskId);
    try {
      await intake.addUpload({ ...input, filePaths: [filePath] });
    } catch (error) {
      this.dispatchStatusChange(taskId, 'upload', 'failed');
      throw error;
    } finally {
      intake.pendingUploadInheritance = undefined;
    }
    core.dispatch(transferActions.taskRemoved({ id: taskId, bucket: 'uploads' }));
  }

  private async resumeDownload(taskId: string): Promise<void> {
    const { core, downloads, downloadRetries, progress } = this.parts;
    const descendants = this.allIn(taskId, downloads.downloadPendingInputs.get(taskId)?.item.isDir);
    progress.remember([taskId, ...descendants]);
    for (const id of descendants) this.resumeInScheduler(id);
    if (this.resumeInScheduler(taskId)) return;
    core.pausedTasks.delete(taskId);
    if (downloadRetries.requeuePersistedDownload(taskId, 'paused')) return;
    await downloadRetries.restartDownload(taskId, 'resume_pause');
  }

  /** One that still runs on the host keeps its mark: until its stop is through, the host's reports are old ones. */
  private resumeInScheduler(taskId: string): boolean {
    const { core, scheduler, downloads, tracker } = this.parts;
    this.pendingDownloadPauses.delete(taskId);
    const restored = downloads.restoredDownloads.get(taskId);
    if (restored) restored.paused = false;
    const status = scheduler?.getTaskStatus(taskId);
    const isMarked = core.pausedTasks.has(taskId);
    const isActive = status === 'downloading' || status === 'submitted';
    const isResumed = scheduler?.resumeTask(taskId, isMarked) ?? false;
    if (isResumed && (isMarked || status === 'paused'))
      tracker.restartSameTask(taskId, 'resume_pause', { transferMode: 'resume' });
    if (!(isResumed && isActive)) core.pausedTasks.delete(taskId);
    return isResumed;
  }

  /** Or what has come of it lies there. */
  private isOnHost(taskId: string): boolean {
    const status = this.parts.scheduler?.getTaskStatus(taskId);
    return status === 'submitted' || status === 'downloading' || status === 'paused';
  }

  /** Nothing that is still under way for the download is waited for. */
  private letGo(taskId: string): void {
    this.pendingDownloadPauses.delete(taskId);
    this.parts.core.pausedTasks.delete(taskId);
    this.parts.downloadWaits.settleDownloadTerminal(taskId, 'canceled');
  }

  private showCanceled(taskId: string, direction: TransferDirection): void {
    const row = this.rowOf(taskId, direction);
    if (row && !isTerminalTransferStatus(row.status))
      this.dispatchStatusChange(taskId, direction, 'canceled');
  }

  /** What belongs to a folder. Of folders of an earlier run, only the rows tell that. */
  private allIn(taskId: string, isFolder = false): string[] {
    const { core, scheduler } = this.parts;
    const known = scheduler?.getDescendantTaskIds(taskId) ?? [];
    if (!isFolder) return known;
    const children = groupBy(core.getTransferStateView()?.downloads ?? [], ({ parentId = '' }) => parentId);
    const found = new Set([taskId, ...known]);
    // Those that are found on the way are looked into, too.
    for (const id of found) for (const child of children.get(id) ?? []) found.add(child.id);
    found.delete(taskId);
    return [...found];
  }

  private rowOf(taskId: string, direction: TransferDirection): TransferTaskSnapshot | undefined {
    return this.parts.core.getTransferStateView()?.[bucketOf(direction)].find(({ id }) => id === taskId);
  }
}
