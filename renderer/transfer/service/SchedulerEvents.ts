/*
 * Links both schedulers to the rest of the transfer service by building the callbacks they call.
 * Download reports go through `show`, which adjusts the snapshots, puts them into the state and
 * then tells of their end. Enqueued, retried and resumed downloads are entered in the tracker, so
 * that each try belongs to an attempt and a batch. Ids in `restartedDownloadIds` wait for the next
 * `show`, which makes their rows active before it puts anything new.
 */
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { SchedulerDeps } from '../download/records';
import { downloadCanceled } from '../model/errors';
import type { DownloadTaskInput } from '../model/records';
import { rewriteDownloadVerifyError } from '../model/rewriteDownloadVerifyError';
import { isStoppedStatus } from '../model/selectors';
import type { TransferParts, TransferServiceDeps } from '../parts';
import { classifyDownloadScene } from '../tracking/downloadScene';
import { transferActions } from '../transferSlice';
import type { UploadSchedulerDeps } from '../upload/UploadScheduler';

/** What the schedulers ask and tell the service. */
export class SchedulerEvents {
  /** Their finished rows become active again before the next report of any task. */
  private readonly restartedDownloadIds = new Set<string>();

  constructor(private readonly parts: TransferParts) {}

  /**
   * The keys that `schedulerDeps` can supply are left out of the type, so they have to be added by
   * whoever builds the scheduler.
   */
  forDownloads(): Omit<SchedulerDeps, keyof NonNullable<TransferServiceDeps['schedulerDeps']>> {
    const { parts } = this;
    return {
      startDownload: (input, onFrame, deadline) => this.startDownload(input, onFrame, deadline),
      onTaskEnqueued: (input, isLegacyZip) => this.takeEnqueued(input, isLegacyZip),
      onPackCompleted: taskId => parts.downloads.forgetPending(taskId),
      getResumeLocalFilePath: taskId => parts.downloads.restoredDownloads.get(taskId)?.resumeLocalFilePath,
      wasDownloadPaused: taskId => parts.downloads.restoredDownloads.get(taskId)?.paused === true,
      onTaskRetry: taskId => this.takeRetry(taskId),
      onTaskStateChange: (taskId, snapshot) => {
        // A stopped download no longer needs its quit mark, so that goes before the row is shown.
        if (isStoppedStatus(snapshot.status)) parts.downloads.quitDownloadIds.delete(taskId);
        this.show([snapshot]);
      },
      onTasksStateChange: snapshots => this.show(snapshots),
      onDirExpandSettled: taskId => parts.uploadReports.sealDirBatch(taskId),
      onTasksResumed: taskIds => {
        for (const taskId of taskIds) this.takeResumed(taskId);
      },
      onIdle: () => parts.notices.maybeFire('download'),
    };
  }

  forUploads(): UploadSchedulerDeps {
    const { parts } = this;
    return {
      prepare: (input, gate) => parts.uploads.prepareUploadTask(input, gate),
      upload: (input, prepared) => parts.uploads.executeUploadTask(input, prepared),
      onTaskStateChange(_taskId, snapshot) {
        // If `completeInstantUpload` takes the snapshot, it isn't shown a second time here.
        if (!parts.uploadReports.completeInstantUpload(snapshot)) parts.core.show(snapshot);
      },
      onUploadFinished: snapshot => void parts.uploadReports.completeInstantUpload(snapshot),
      onTaskFailed: event => parts.uploadReports.notifyUploadFailedOnce(event),
      isPaused: taskId => parts.core.pausedTasks.has(taskId),
    };
  }

  /**
   * Resolves when the download has ended, not when it has started. A start that comes back already
   * stopped is returned at once; otherwise the terminal snapshot is waited for.
   */
  private async startDownload(
    input: DownloadStartInput,
    onFrame: (snapshot: TransferTaskSnapshot) => void,
    deadline?: number,
  ): Promise<TransferTaskSnapshot> {
    const { core, downloads, downloadWaits } = this.parts;
    if (core.isDisposed) throw downloadCanceled();
    const { taskId } = input;
    let snapshot = await downloads.startDownload(input, deadline);
    if (isStoppedStatus(snapshot.status)) {
      // A canceled start is returned to the scheduler without a frame.
      if (snapshot.status !== 'canceled') onFrame(snapshot);
    } else {
      // So the scheduler hears that the host has taken the task from its queue.
      if (deadline !== undefined && !downloadWaits.hasEarlyTerminalFrame(taskId)) onFrame(snapshot);
      snapshot = await downloadWaits.awaitDownloadTerminal(taskId, snapshot);
      onFrame(snapshot);
    }
    return snapshot;
  }

  private show(snapshots: TransferTaskSnapshot[]): void {
    const { core, progress, downloadReports, scheduler } = this.parts;
    // Must run first: restarting a row after the new snapshot would overwrite what that has just
    // reported.
    this.flushRestarted();
    // From the inside out: the bar is held at its floor, verify errors are rewritten, and a
    // failure that was really a cancel is turned last, so that it sheds the rewritten error too.
    const shown = snapshots.map(snapshot =>
      this.asCanceled(rewriteDownloadVerifyError(progress.hold(snapshot))),
    );
    core.dispatch(
      shown.length === 1 ? transferActions.taskUpserted(shown[0]!) : transferActions.tasksUpserted(shown),
    );
    // Told after the state holds the rows, and with the adjusted snapshots, so a cancel is not
    // told as a failure.
    for (const snapshot of shown) downloadReports.tellEnd(snapshot, scheduler?.getTaskFailStage(snapshot.id));
  }

  /** The scheduler knows canceled tasks as failed ones. Who cancels wants to read no failure. */
  private asCanceled(snapshot: TransferTaskSnapshot): TransferTaskSnapshot {
    if (snapshot.status !== 'failed' || !this.parts.scheduler?.isTaskCanceled(snapshot.id)) return snapshot;
    // These three are taken out of the copy, so the canceled row carries no trace of a failure.
    const { errorCode: _code, errorReason: _reason, failureDiag: _diag, ...about } = snapshot;
    return { ...about, status: 'canceled', errorMessage: null };
  }

  private flushRestarted(): void {
    if (!this.restartedDownloadIds.size) return;
    const taskIds = [...this.restartedDownloadIds];
    // Emptied before the dispatch, so ids noted while it runs are kept for the next `show`.
    this.restartedDownloadIds.clear();
    // No old end may be shown once more.
    this.parts.frames.forget(taskIds);
    this.parts.core.dispatch(transferActions.downloadTasksRestarted(taskIds));
  }

  private takeEnqueued(input: DownloadTaskInput, isLegacyZip: boolean): void {
    const { tracker, downloads, downloadIntake, downloadRetries, deps, uploadReports } = this.parts;
    const { taskId, parentTaskId, item, source, origin } = input;
    // A file that lies in a shared folder. Like a legacy zip, it isn't stored as a pending input
    // of its own.
    const isShareEntry = parentTaskId !== undefined && source?.type === 'protocol';
    if (!isLegacyZip && !isShareEntry) {
      downloads.downloadPendingInputs.set(taskId, input);
      deps.persistenceCallbacks?.setDownloadPending(taskId, input);
    }
    const wasRestored = downloads.restoredDownloads.has(taskId);
    // A download restored from an earlier run may still have its old row, which has to become
    // active again.
    if (wasRestored) this.restartedDownloadIds.add(taskId);

    const batch = downloadIntake.pendingDownloadBatchByTaskId.get(taskId);
    // Taken out once read, so a later enqueue of the same task doesn't fall into an old batch.
    downloadIntake.pendingDownloadBatchByTaskId.delete(taskId);
    // Its own batch comes first, then that of its parent folder, then a new one.
    const batchId = batch?.batchId ?? tracker.getBatchIdForParent(parentTaskId) ?? tracker.nextBatchId('dl');
    const scene = batch?.scene ?? classifyDownloadScene({ origin, source, isDir: item.isDir, parentTaskId });
    if (item.isDir) {
      // A folder gets a batch but no attempt; its files get theirs as they are enqueued. The size
      // is 0 while nobody knows it, and `onDirExpandSettled` seals the batch later.
      tracker.ensureBatch(batchId, 'download', scene, batch?.batchSize ?? 0);
      tracker.bindDirBatch(taskId, batchId);
      uploadReports.noteExpandingDir(batchId, taskId);
      return;
    }
    const inheritance = downloadRetries.pendingDownloadInheritanceByTaskId.get(taskId);
    downloadRetries.pendingDownloadInheritanceByTaskId.delete(taskId);
    // A trigger passed on from an earlier try wins. Without one, a restored task counts as
    // `restart_rehydrate` and a new one as `initial`.
    const triggerType = inheritance?.triggerType ?? (wasRestored ? 'restart_rehydrate' : 'initial');
    // A task the tracker already knows goes on as another try, as a second start would count it
    // twice.
    if (tracker.hasTask(taskId)) tracker.restartSameTask(taskId, triggerType);
    else {
      tracker.startAttempt({
        taskId,
        direction: 'download',
        scene,
        batchId,
        batchSize: batch?.batchSize,
        fileName: item.name,
        fileSize: item.size,
        triggerType,
        transferMode: item.size === 0 ? 'empty_file' : undefined,
        inheritance,
      });
    }
  }

  private takeRetry(taskId: string): void {
    const { core, controls, downloads, downloadReports, progress, tracker, scheduler, uploadReports } =
      this.parts;
    downloads.quitDownloadIds.delete(taskId);
    // `show` holds without a tolerance, so with an old floor of 600 bytes a retry from 0 would
    // stand at 600 until it got there.
    progress.forget(taskId);
    core.pausedTasks.delete(taskId);
    controls.pendingDownloadPauses.delete(taskId);
    downloadReports.forget(taskId);
    core.releaseHandle(taskId);
    tracker.restartSameTask(taskId, 'manual_retry');
    const batchId = tracker.getBatchIdForParent(taskId);
    // A folder is listed anew, so its batch is noted as expanding again, provided the tracker
    // still has it.
    if (scheduler?.isDirTask(taskId) && batchId && tracker.hasBatch(batchId))
      uploadReports.noteExpandingDir(batchId, taskId);
    this.restartedDownloadIds.add(taskId);
    // Goes up to the topmost folder. If a file in `a/b` is retried and both folders are done, both
    // become active with it; a folder that isn't done is skipped, but the walk goes on above it.
    let parent = scheduler?.getParentTaskId(taskId);
    for (; parent; parent = scheduler?.getParentTaskId(parent))
      if (scheduler?.getTaskStatus(parent) === 'done') this.restartedDownloadIds.add(parent);
  }

  private takeResumed(taskId: string): void {
    const { core, tracker, downloads, scheduler } = this.parts;
    // Paused in this run, the task is still known and just gets another try.
    if (tracker.hasTask(taskId)) {
      tracker.restartSameTask(taskId, 'resume_pause', { transferMode: 'resume' });
      return;
    }
    const pending = downloads.downloadPendingInputs.get(taskId);
    const context = downloads.downloadContexts.get(taskId);
    const row = core.getTransferStateView()?.downloads.find(({ id }) => id === taskId);
    // With no input, context or row there is nothing to describe the attempt with, so none is
    // started.
    if (!pending && !context && !row) return;
    // Captured and consumed at once, just to get an inheritance in the tracker's form. The task's
    // own id stands in for the journey id.
    tracker.captureRetryInheritance(taskId, 'resume_pause', { journeyId: taskId, hadFailure: false });
    const inheritance = tracker.consumeRetryInheritance(taskId);
    const batchId = tracker.nextBatchId('dl-resume');
    tracker.startAttempt({
      taskId,
      direction: 'download',
      scene: classifyDownloadScene({
        origin: pending?.origin ?? context?.origin,
        source: pending?.source,
        isDir: false,
        parentTaskId: scheduler?.getParentTaskId(taskId),
      }),
      batchId,
      batchSize: 1,
      fileName: row?.name ?? pending?.item.name ?? '',
      fileSize: row?.totalBytes,
      transferMode: 'resume',
      inheritance,
    });
    // A resumed download is a batch of one, sealed at once because nothing else will join it.
    tracker.sealBatch(batchId, 1);
  }
}
