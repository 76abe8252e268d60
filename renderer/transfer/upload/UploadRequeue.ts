import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { UploadContext, UploadTaskInput } from '../model/records';
import { newTaskId } from '../model/taskIds';
import type { UploadRequeue as Contract, TransferParts } from '../parts';
import { transferActions } from '../transferSlice';
import { inputOf } from './UploadIntake';
import { classifyUploadScene, displayNameOf, uploadFileNameOf } from './uploadNames';

const log = createLogger('TransferService');

const triggers = { paused: 'resume_pause', retry: 'manual_retry', quit: 'restart_rehydrate' } as const;

/** Uploads that go on do so under new tasks: what the server has of them makes those short. */
export class UploadRequeue implements Contract {
  constructor(private readonly parts: TransferParts) {}

  async requeueUploads(
    uploads: TransferTaskSnapshot[],
    reason: keyof typeof triggers = 'paused',
  ): Promise<TransferTaskSnapshot[]> {
    const { core, controls, edits, notices, tracker, uploadScheduler } = this.parts;
    const fallbackBatchId = newTaskId();
    const replaced: string[] = [];
    const snapshots: TransferTaskSnapshot[] = [];
    const inputs: UploadTaskInput[] = [];
    let trackedBatch: { id: string; count: number } | undefined;
    for (const old of uploads) {
      const context = edits.getUploadRetryContext(old.id);
      if (!context) {
        log.warn(`[TransferService] startAll: upload context lost for ${old.id}, skip`);
        continue;
      }
      if (!controls.canRecoverUpload(context.input, old)) continue;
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
    return snapshots;
  }

  private forget(taskId: string): void {
    const { core, intake, tracker, uploadScheduler } = this.parts;
    tracker.forgetTask(taskId);
    core.pausedTasks.delete(taskId);
    uploadScheduler.cancel(taskId);
    core.release(taskId);
    intake.forgetContext(taskId);
  }

  private replace(
    old: TransferTaskSnapshot,
    context: UploadContext,
    reason: keyof typeof triggers,
    fallbackBatchId: string,
  ): { snapshot: TransferTaskSnapshot; input: UploadTaskInput } {
    const { core, intake } = this.parts;
    const { input: intent, filePath, relDir, dirBatchId = fallbackBatchId } = context;
    const inFolder = relDir ? { relDir, dirBatchId } : undefined;
    const { fileSha, fileShaList, ...withoutSha } = context;
    const taskId = newTaskId();
    const fileName = uploadFileNameOf(intent, filePath, core.usesWindowsPaths());
    const displayName = displayNameOf(intent, fileName);
    intake.keepContext(taskId, { ...(reason === 'paused' ? context : withoutSha), ...inFolder });
    const totalBytes = old.totalBytes || context.fileSize || 0;
    const { nativeEditFileId, nativeEditLocalCopyId } = intent;
    const snapshot = intake.makeUploadSnapshot(
      taskId,
      displayName,
      { status: 'preparing', totalBytes, nativeEditFileId, nativeEditLocalCopyId },
      filePath,
      intent.targetPath,
      intent.pdirKey,
    );
    const task = {
      taskId,
      displayName,
      fileName,
      fileSize: totalBytes || undefined,
      createdAt: snapshot.createdAt,
    };
    return {
      snapshot,
      input: {
        ...inputOf(task, intent, filePath, intent.ppdirKey, inFolder),
        // After a quit nobody is asked: only the same content goes on.
        ...(reason === 'quit' && { expectedSourceSha: fileSha }),
      },
    };
  }
}
