import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { batchesOf } from '../../drive/services/batches';
import { createLogger } from '../../foundation/log';
import type { UploadContext, UploadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { BatchNotices } from '../service/BatchNotices';
import type { Parallelism } from '../service/Parallelism';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import { canRecoverUpload } from './canRecoverUpload';
import { inputOf } from './inputOf';
import type { RetryContexts } from './RetryContexts';
import { type UploadContexts, withoutHash } from './UploadContexts';
import type { UploadScheduler } from './UploadScheduler';
import { classifyUploadScene, displayNameOf, uploadFileNameOf } from './uploadNames';
import { uploadRow } from './uploadRow';

interface Needs {
  core: TransferCore;
  contexts: UploadContexts;
  retryContexts: RetryContexts;
  notices: BatchNotices;
  parallelism: Parallelism;
  uploadScheduler: UploadScheduler;
  tracker: TransferAttemptTracker;
}

const log = createLogger('TransferService');

const triggers = { paused: 'resume_pause', retry: 'manual_retry', quit: 'restart_rehydrate' } as const;

/** The page draws in between. */
const rowsAtOnce = 500;

/** Uploads that go on do so under new tasks: what the server has of them makes those short. */
export class UploadRequeue {
  constructor(private readonly needs: Needs) {}

  /** For thousands. Those that somebody has paused, canceled or removed meanwhile are left as they are. */
  async requeueInParts(uploads: TransferTaskSnapshot[], reason: keyof typeof triggers): Promise<void> {
    const fallbackBatchId = newTaskId();
    for (const part of batchesOf(uploads, rowsAtOnce)) {
      const rows = this.needs.core.getTransferStateView().uploads;
      const statuses = new Map(rows.map(({ id, status }) => [id, status]));
      const unchanged = part.filter(({ id, status }) => statuses.get(id) === status);
      await this.requeue(unchanged, reason, fallbackBatchId);
      await new Promise(resolve => setTimeout(resolve));
    }
  }

  /** Answers the tasks that take the place of these. */
  async requeue(
    uploads: TransferTaskSnapshot[],
    reason: keyof typeof triggers = 'paused',
    fallbackBatchId = newTaskId(),
  ): Promise<TransferTaskSnapshot[]> {
    const { core, retryContexts, notices, parallelism, tracker, uploadScheduler } = this.needs;
    const replaced: string[] = [];
    const snapshots: TransferTaskSnapshot[] = [];
    const inputs: UploadTaskInput[] = [];
    let trackedBatch: { id: string; count: number } | undefined;
    for (const old of uploads) {
      const context = retryContexts.getUploadRetryContext(old.id);
      if (!context) {
        log.warn(`[TransferService] startAll: upload context lost for ${old.id}, skip`);
        continue;
      }
      if (!canRecoverUpload(core, context.input, old)) continue;
      const scene = classifyUploadScene(context.input, Boolean(context.relDir));
      const inheritance = tracker.captureRetryInheritance(old.id, triggers[reason], {
        journeyId: old.id,
        scene,
        hadFailure: reason === 'retry',
      });
      this.forget(old.id);
      replaced.push(old.id);
      const { snapshot, input } = this.replace(old, context, reason, fallbackBatchId);
      snapshots.push(snapshot);
      inputs.push(input);

      const ownScene = inheritance?.scene ?? scene;
      if (!inheritance?.batchId) {
        trackedBatch ??= { id: tracker.nextBatchId('ul-requeue'), count: 0 };
        tracker.ensureBatch(trackedBatch.id, 'upload', ownScene, uploads.length);
        trackedBatch.count++;
      }
      tracker.startAttempt({
        taskId: snapshot.id,
        direction: 'upload',
        scene: ownScene,
        batchId: inheritance?.batchId ?? trackedBatch!.id,
        batchSize: uploads.length,
        fileName: input.fileName,
        fileSize: input.fileSize,
        triggerType: triggers[reason],
        inheritance,
      });
    }
    if (trackedBatch) tracker.sealBatch(trackedBatch.id, trackedBatch.count);
    // The old rows go and the new ones come: no batch has ended by that.
    await notices.defer(async () => {
      if (replaced.length) core.dispatch(transferActions.tasksRemoved({ ids: replaced, bucket: 'uploads' }));
      if (!snapshots.length) return;
      core.dispatch(transferActions.tasksUpserted(snapshots));
      uploadScheduler.addTasks(inputs);
    });
    notices.maybeFire('upload');
    parallelism.applySmartParallelism('upload');
    return snapshots;
  }

  private forget(taskId: string): void {
    const { core, contexts, tracker, uploadScheduler } = this.needs;
    tracker.forgetTask(taskId);
    core.pausedTasks.delete(taskId);
    uploadScheduler.cancel(taskId);
    core.release(taskId);
    contexts.forget(taskId);
  }

  private replace(
    old: TransferTaskSnapshot,
    context: UploadContext,
    reason: keyof typeof triggers,
    fallbackBatchId: string,
  ): { snapshot: TransferTaskSnapshot; input: UploadTaskInput } {
    const { core, contexts } = this.needs;
    const { input: intent, filePath, relDir, dirBatchId = fallbackBatchId } = context;
    const inFolder = relDir ? { relDir, dirBatchId } : undefined;
    const taskId = newTaskId();
    const fileName = uploadFileNameOf(intent, filePath, core.usesWindowsPaths());
    contexts.keep(taskId, { ...(reason === 'paused' ? context : withoutHash(context)), ...inFolder });
    const snapshot = uploadRow(intent, filePath, {
      id: taskId,
      name: displayNameOf(intent, fileName),
      status: 'preparing',
      totalBytes: old.totalBytes || context.fileSize || 0,
    });
    return {
      snapshot,
      input: {
        ...inputOf(snapshot, intent, { filePath, fileName, ...inFolder }),
        // After a quit nobody is asked: only the same content goes on.
        ...(reason === 'quit' && { expectedSourceSha: context.fileSha }),
      },
    };
  }
}
