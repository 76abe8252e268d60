import type { TransferTriggerType } from '../../../common/transferAttempts';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { failedBy, failedWith } from '../model/failures';
import type { DownloadTaskInput } from '../model/records';
import type { Parallelism } from '../service/Parallelism';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { DownloadContexts } from './DownloadContexts';
import type { DownloadHandOff } from './DownloadHandOff';
import type { DownloadScheduler } from './DownloadScheduler';
import type { HostQueue } from './HostQueue';

interface Needs {
  core: TransferCore;
  contexts: DownloadContexts;
  downloads: DownloadHandOff;
  hostQueue: HostQueue;
  scheduler: DownloadScheduler;
  parallelism: Parallelism;
  tracker: TransferAttemptTracker;
}

/** Brings downloads back that have ended, or that an earlier run has left. */
export class DownloadRetries {
  constructor(private readonly needs: Needs) {}

  /** Answers those that the scheduler can't go on with. */
  requeuePersistedDownloads(taskIds: readonly string[], reason: 'failed' | 'paused'): string[] {
    const { scheduler, parallelism } = this.needs;
    let left: string[] = [];
    scheduler.together(() => {
      left = taskIds.filter(id => !this.requeuePersistedDownload(id, reason));
    });
    parallelism.applySmartParallelism('download');
    return left;
  }

  /** Tries again, all together, what has failed or was canceled. Answers those that the scheduler can't go on with. */
  retryDownloads(downloads: readonly TransferTaskSnapshot[]): string[] {
    const { scheduler } = this.needs;
    const ended = downloads
      .filter(({ status }) => status === 'failed' || status === 'canceled')
      .map(({ id }) => id);
    const unknown = ended.filter(id => scheduler.getTaskStatus(id) === undefined);
    scheduler.together(() => {
      for (const id of ended) scheduler.retryTask(id);
    });
    return this.requeuePersistedDownloads(unknown, 'failed');
  }

  async retryDownload(taskId: string): Promise<void> {
    const { core, contexts } = this.needs;
    const row = core.rowOf(taskId, 'download');
    if (!row || !this.retryDownloads([row]).length) return;
    if (contexts.starts.has(taskId)) await this.restartDownload(taskId, 'manual_retry');
    else {
      core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', ...failedBy('download/void') }));
    }
  }

  /** True when the scheduler has the task. */
  private requeuePersistedDownload(taskId: string, reason: 'failed' | 'paused'): boolean {
    const { core, contexts, hostQueue, scheduler } = this.needs;
    const pending = contexts.pending.get(taskId);
    const isHeld = scheduler.getTaskStatus(taskId) !== undefined;
    if (isHeld || (pending?.packItems && scheduler.hasPendingSelection(pending.packItems))) return true;
    const context = contexts.starts.get(taskId);
    const legacyZipInput = pending || !hostQueue.isUsed ? undefined : zipOf(context);
    const input = pending ?? (legacyZipInput && inputOfZip(legacyZipInput));
    if (!input) return false;

    core.release(taskId);
    core.pausedTasks.delete(taskId);
    contexts.pauses.delete(taskId);
    contexts.localPaths.delete(taskId);
    if (reason === 'failed' && !contexts.restored.has(taskId))
      core.dispatch(transferActions.downloadTasksRestarted([taskId]));
    const wasCutOff = contexts.cutOff.has(taskId);
    const again = wasCutOff ? 'restart_rehydrate' : 'manual_retry';
    this.inherit(taskId, reason === 'paused' ? 'resume_pause' : again, reason === 'failed' && !wasCutOff);
    scheduler.addTask(
      { ...input, savePath: input.savePath ?? context?.savePath },
      { continueWhilePaused: scheduler.isPaused, legacyZipInput },
    );
    return true;
  }

  /** From what its last start has left, and not in the order of the others. */
  async restartDownload(taskId: string, trigger: 'manual_retry' | 'resume_pause'): Promise<void> {
    const { core, contexts, downloads, tracker } = this.needs;
    const context = contexts.starts.get(taskId);
    if (!context) {
      core.showStatus(taskId, 'download', 'failed');
      return;
    }
    if (tracker.hasTask(taskId)) tracker.restartSameTask(taskId, trigger);
    else this.inherit(taskId, trigger, trigger === 'manual_retry');
    core.release(taskId);
    core.dispatch(transferActions.downloadTasksRestarted([taskId]));
    core.showStatus(taskId, 'download', 'preparing');
    try {
      await downloads.start(context);
    } catch (error) {
      const row = core.rowOf(taskId, 'download');
      if (row)
        core.dispatch(
          transferActions.taskUpserted({
            ...row,
            status: 'failed',
            ...failedWith(error, 'task/not-started'),
          }),
        );
      throw error;
    }
  }

  private inherit(taskId: string, trigger: TransferTriggerType, hadFailure: boolean): void {
    const { tracker, contexts } = this.needs;
    if (tracker.hasTask(taskId)) return;
    const inheritance = tracker.captureRetryInheritance(taskId, trigger, { journeyId: taskId, hadFailure });
    if (inheritance) contexts.inheritances.set(taskId, inheritance);
  }
}

/** An archive that a page has started itself: only its start is known, and its link can't be had anew. */
const zipOf = (context: DownloadStartInput | undefined) =>
  context?.downloadInfo.fileSize === 0 && /^task-pack-\d+$/.test(context.taskId) ? context : undefined;

const inputOfZip = ({ taskId, downloadInfo: { filename } }: DownloadStartInput): DownloadTaskInput => ({
  taskId,
  item: { key: taskId, parentKey: '', name: filename, isDir: false, size: 0, modifyTime: 0 },
  createdAt: Date.now(),
});
