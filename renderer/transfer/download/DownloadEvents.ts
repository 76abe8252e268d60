import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { downloadCanceled } from '../model/errors';
import { noFailure } from '../model/failures';
import type { DownloadTaskInput } from '../model/records';
import { isStoppedStatus } from '../model/selectors';
import type { BatchNotices } from '../service/BatchNotices';
import type { CompletionFrames } from '../service/CompletionFrames';
import type { TransferCore } from '../service/TransferCore';
import { classifyDownloadScene } from '../tracking/downloadScene';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { DownloadContexts } from './DownloadContexts';
import type { DownloadHandOff } from './DownloadHandOff';
import type { DownloadReports } from './DownloadReports';
import type { DownloadWaits } from './DownloadWaits';
import type { FolderBatches } from './FolderBatches';
import type { ResumeProgress } from './ResumeProgress';
import type { HostWait, SchedulerDeps, SchedulerNeeds } from './records';
import type { TaskTree } from './TaskTree';

interface Needs {
  core: TransferCore;
  contexts: DownloadContexts;
  downloads: DownloadHandOff;
  waits: DownloadWaits;
  reports: DownloadReports;
  progress: ResumeProgress;
  frames: CompletionFrames;
  notices: BatchNotices;
  folderBatches: FolderBatches;
  tracker: TransferAttemptTracker;
  scheduled: TaskTree;
}

/** What the scheduler asks and tells of downloads. */
export class DownloadEvents {
  /** Tasks that run again: their rows, which show an end, become active before the next report of any task. */
  private readonly restartedDownloadIds = new Set<string>();

  constructor(private readonly needs: Needs) {}

  forScheduler(): Omit<SchedulerDeps, keyof SchedulerNeeds> {
    const { contexts, folderBatches, notices } = this.needs;
    return {
      startDownload: (input, onFrame, wait) => this.startDownload(input, onFrame, wait),
      onTaskEnqueued: (input, isLegacyZip) => this.takeEnqueued(input, isLegacyZip),
      onPackCompleted: taskId => contexts.forgetPending(taskId),
      getResumeLocalFilePath: taskId => contexts.restored.get(taskId)?.resumeLocalFilePath,
      wasDownloadPaused: taskId => contexts.restored.get(taskId)?.paused === true,
      onTaskRetry: taskId => this.takeRetry(taskId),
      onTaskStateChange: (taskId, snapshot) => {
        if (isStoppedStatus(snapshot.status)) contexts.cutOff.delete(taskId);
        this.show([snapshot]);
      },
      onTasksStateChange: snapshots => this.show(snapshots),
      onDirExpandSettled: taskId => folderBatches.seal(taskId),
      onTasksResumed: taskIds => {
        for (const taskId of taskIds) this.takeResumed(taskId);
      },
      onIdle: () => notices.maybeFire('download'),
    };
  }

  private async startDownload(
    input: DownloadStartInput,
    onFrame: (snapshot: TransferTaskSnapshot) => void,
    wait?: HostWait,
  ): Promise<TransferTaskSnapshot> {
    const { core, downloads, waits } = this.needs;
    if (core.isDisposed) throw downloadCanceled();
    const { taskId } = input;
    let snapshot = await downloads.start(input, { onFrame, wait });
    if (isStoppedStatus(snapshot.status)) {
      if (snapshot.status !== 'canceled') onFrame(snapshot);
    } else {
      // So the scheduler hears that the host has taken the task from its queue.
      if (wait && !waits.hasEarlyTerminalFrame(taskId)) onFrame(snapshot);
      snapshot = await waits.awaitDownloadTerminal(taskId, snapshot);
      onFrame(snapshot);
    }
    return snapshot;
  }

  private show(snapshots: TransferTaskSnapshot[]): void {
    const { core, progress, reports, scheduled } = this.needs;
    this.flushRestarted();
    const shown = snapshots.map(snapshot => this.asCanceled(progress.hold(snapshot)));
    core.dispatch(
      shown.length === 1 ? transferActions.taskUpserted(shown[0]!) : transferActions.tasksUpserted(shown),
    );
    for (const snapshot of shown) reports.tellEnd(snapshot, scheduled.get(snapshot.id)?.failStage);
  }

  /** The scheduler knows canceled tasks as failed ones. Who cancels wants to read no failure. */
  private asCanceled(snapshot: TransferTaskSnapshot): TransferTaskSnapshot {
    if (snapshot.status !== 'failed' || !this.needs.scheduled.get(snapshot.id)?.canceled) return snapshot;
    const { errorCode: _code, errorReason: _reason, failureDiag: _diag, ...about } = snapshot;
    return { ...about, ...noFailure, status: 'canceled' };
  }

  private flushRestarted(): void {
    if (!this.restartedDownloadIds.size) return;
    const { core, contexts, frames } = this.needs;
    const taskIds = [...this.restartedDownloadIds];
    this.restartedDownloadIds.clear();
    // Of tasks that have ended, the next run would find it no more.
    for (const taskId of taskIds) {
      const input = contexts.pending.get(taskId);
      if (input) contexts.keepPending(taskId, input);
    }
    // No old end may be shown once more.
    frames.forget(taskIds);
    core.dispatch(transferActions.downloadTasksRestarted(taskIds));
  }

  private takeEnqueued(input: DownloadTaskInput, isLegacyZip: boolean): void {
    const { tracker, contexts, folderBatches } = this.needs;
    const { taskId, parentTaskId, item, source, origin } = input;
    const isShareEntry = parentTaskId !== undefined && source?.type === 'protocol';
    if (!isLegacyZip && !isShareEntry) contexts.keepPending(taskId, input);
    const wasRestored = contexts.restored.has(taskId);
    if (wasRestored) this.restartedDownloadIds.add(taskId);

    const batch = contexts.batches.get(taskId);
    contexts.batches.delete(taskId);
    const batchId = batch?.batchId ?? tracker.getBatchIdForParent(parentTaskId) ?? tracker.nextBatchId('dl');
    const scene = batch?.scene ?? classifyDownloadScene({ origin, source, isDir: item.isDir, parentTaskId });
    if (item.isDir) {
      tracker.ensureBatch(batchId, 'download', scene, batch?.batchSize ?? 0);
      tracker.bindDirBatch(taskId, batchId);
      folderBatches.note(batchId, taskId);
      return;
    }
    const inheritance = contexts.inheritances.get(taskId);
    contexts.inheritances.delete(taskId);
    const triggerType = inheritance?.triggerType ?? (wasRestored ? 'restart_rehydrate' : 'initial');
    if (tracker.hasTask(taskId)) tracker.restartSameTask(taskId, triggerType);
    else {
      tracker.startAttempt({
        taskId,
        direction: 'download',
        scene,
        batchId,
        batchSize: batch?.batchSize,
        fileName: item.name,
        fileSize: item.size < 0 ? undefined : item.size,
        triggerType,
        transferMode: item.size === 0 ? 'empty_file' : undefined,
        inheritance,
      });
    }
  }

  private takeRetry(taskId: string): void {
    const { core, contexts, reports, progress, tracker, scheduled, folderBatches } = this.needs;
    contexts.cutOff.delete(taskId);
    progress.forget(taskId);
    core.pausedTasks.delete(taskId);
    contexts.pauses.delete(taskId);
    reports.forget(taskId);
    core.releaseHandle(taskId);
    tracker.restartSameTask(taskId, 'manual_retry');
    const batchId = tracker.getBatchIdForParent(taskId);
    this.restartedDownloadIds.add(taskId);
    const task = scheduled.get(taskId);
    if (!task) return;
    if (task.input.item.isDir && batchId && tracker.hasBatch(batchId)) folderBatches.note(batchId, taskId);
    for (const { input, status } of scheduled.above(task))
      if (status === 'done') this.restartedDownloadIds.add(input.taskId);
  }

  private takeResumed(taskId: string): void {
    const { core, tracker, contexts, scheduled } = this.needs;
    if (tracker.hasTask(taskId)) {
      tracker.restartSameTask(taskId, 'resume_pause', { transferMode: 'resume' });
      return;
    }
    const pending = contexts.pending.get(taskId);
    const context = contexts.starts.get(taskId);
    const row = core.rowOf(taskId, 'download');
    if (!pending && !context && !row) return;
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
        parentTaskId: scheduled.get(taskId)?.input.parentTaskId,
      }),
      batchId,
      batchSize: 1,
      fileName: row?.name ?? pending?.item.name ?? '',
      fileSize: row?.totalBytes,
      transferMode: 'resume',
      inheritance,
    });
    tracker.sealBatch(batchId, 1);
  }
}
