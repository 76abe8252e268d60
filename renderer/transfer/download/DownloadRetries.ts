import type { DownloadStartInput } from '../../../common/transferInputs';
import { translate } from '../../foundation/i18n/i18n';
import { errorMessageOf } from '../model/errors';
import type { DownloadTaskInput } from '../model/records';
import type { DownloadRetries as Contract, TransferParts } from '../parts';
import type { RetryInheritance, TransferTriggerType } from '../tracking/records';
import { transferActions } from '../transferSlice';

/** Brings downloads back that have ended, or that an earlier run has left. */
export class DownloadRetries implements Contract {
  readonly pendingDownloadInheritanceByTaskId = new Map<string, RetryInheritance>();

  constructor(private readonly parts: TransferParts) {}

  requeuePersistedDownload(taskId: string, reason: 'failed' | 'paused'): boolean {
    const { core, controls, downloads, parallelism, scheduler } = this.parts;
    if (!scheduler) return false;
    const pending = downloads.downloadPendingInputs.get(taskId);
    const isHeld = scheduler.getTaskStatus(taskId) !== undefined;
    if (isHeld || (pending?.packItems && scheduler.hasPendingSelection(pending.packItems))) return true;
    const context = downloads.downloadContexts.get(taskId);
    const legacyZipInput = pending || !core.useNativeDownloadQueue ? undefined : zipOf(context);
    const input = pending ?? (legacyZipInput && inputOfZip(legacyZipInput));
    if (!input) return false;

    core.release(taskId);
    core.pausedTasks.delete(taskId);
    controls.pendingDownloadPauses.delete(taskId);
    downloads.downloadLocalPaths.delete(taskId);
    if (reason === 'failed' && !downloads.restoredDownloads.has(taskId))
      core.dispatch(transferActions.downloadTasksRestarted([taskId]));
    const wasCutOff = downloads.quitDownloadIds.has(taskId);
    const again = wasCutOff ? 'restart_rehydrate' : 'manual_retry';
    this.inherit(taskId, reason === 'paused' ? 'resume_pause' : again, reason === 'failed' && !wasCutOff);
    scheduler.addTask(
      { ...input, savePath: input.savePath ?? context?.savePath },
      { continueWhilePaused: scheduler.isPaused, legacyZipInput },
    );
    parallelism.applySmartParallelism('download', input.item.isDir);
    return true;
  }

  async retryDownload(taskId: string): Promise<void> {
    const { core, scheduler, downloads } = this.parts;
    const row = core.getTransferStateView()?.downloads.find(({ id }) => id === taskId);
    if (row?.status !== 'failed' && row?.status !== 'canceled') return;
    if (scheduler?.getTaskStatus(taskId) !== undefined) scheduler.retryTask(taskId);
    else if (this.requeuePersistedDownload(taskId, 'failed')) return;
    else if (downloads.downloadContexts.has(taskId)) await this.restartDownload(taskId, 'manual_retry');
    else {
      const errorMessage = translate('任务已失效，请删除后重新下载');
      core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', errorMessage }));
    }
  }

  async restartDownload(taskId: string, trigger: 'manual_retry' | 'resume_pause'): Promise<void> {
    const { core, controls, downloads, tracker } = this.parts;
    const context = downloads.downloadContexts.get(taskId);
    if (!context) {
      controls.dispatchStatusChange(taskId, 'download', 'failed');
      return;
    }
    if (tracker.hasTask(taskId)) tracker.restartSameTask(taskId, trigger);
    else this.inherit(taskId, trigger, trigger === 'manual_retry');
    core.release(taskId);
    core.dispatch(transferActions.downloadTasksRestarted([taskId]));
    controls.dispatchStatusChange(taskId, 'download', 'preparing');
    try {
      await downloads.startDownload(context);
    } catch (error) {
      const row = core.getTransferStateView()?.downloads.find(({ id }) => id === taskId);
      if (row)
        core.dispatch(
          transferActions.taskUpserted({ ...row, status: 'failed', errorMessage: errorMessageOf(error) }),
        );
      throw error;
    }
  }

  private inherit(taskId: string, trigger: TransferTriggerType, hadFailure: boolean): void {
    const { tracker } = this.parts;
    if (tracker.hasTask(taskId)) return;
    const inheritance = tracker.captureRetryInheritance(taskId, trigger, { journeyId: taskId, hadFailure });
    if (inheritance) this.pendingDownloadInheritanceByTaskId.set(taskId, inheritance);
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
