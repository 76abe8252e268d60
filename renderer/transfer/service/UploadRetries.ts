import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { errorMessageOf } from '../model/errors';
import type { UploadContext } from '../model/records';
import { transferActions } from '../transferSlice';
import { classifyUploadScene, displayNameOf } from '../upload/uploadNames';
import type { UploadRetries as Contract, TransferParts } from './parts';

/** Another try for an upload that has failed or was canceled. */
export class UploadRetries implements Contract {
  constructor(private readonly parts: TransferParts) {}

  async retryUploads(uploads: readonly TransferTaskSnapshot[]): Promise<TransferTaskSnapshot[]> {
    const { edits, requeue } = this.parts;
    const ready: TransferTaskSnapshot[] = [];
    const others: TransferTaskSnapshot[] = [];
    for (const upload of uploads) {
      const context = edits.getUploadRetryContext(upload.id);
      const isReady = context && !context.scanFailed && !context.emptyDirOnly;
      (isReady ? ready : others).push(upload);
    }
    if (ready.length) await requeue.requeueUploads(ready, 'retry');
    return others;
  }

  async retryUpload(taskId: string): Promise<TransferTaskSnapshot[]> {
    const { core, controls, edits, intake, requeue } = this.parts;
    const row = core.getTransferStateView()?.uploads.find(({ id }) => id === taskId);
    if (row?.status !== 'failed' && row?.status !== 'canceled') return [];
    const context = edits.getUploadRetryContext(taskId);
    if (!context) {
      const errorMessage = translate('任务已失效，请删除后重新上传');
      core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', errorMessage }));
      return [];
    }
    if (!controls.canRecoverUpload(context.input, row)) return [];
    const { input, filePath, relDir, dirBatchId, scanFailed } = context;
    if (context.emptyDirOnly && relDir) return this.retryEmptyFolder(row, context, relDir);
    if (input.nativeEditFileId || (relDir && !scanFailed)) return requeue.requeueUploads([row], 'retry');

    const { tracker } = this.parts;
    const inheritance = tracker.captureRetryInheritance(taskId, 'manual_retry', {
      journeyId: taskId,
      scene: classifyUploadScene(input, Boolean(relDir)),
      hadFailure: true,
    });
    tracker.forgetTask(taskId);
    core.release(taskId);
    intake.forgetContext(taskId);
    core.dispatch(transferActions.taskRemoved({ id: taskId, bucket: 'uploads' }));
    intake.pendingUploadInheritance = inheritance;
    try {
      return await intake.enqueueUploads(
        { ...input, filePaths: [filePath] },
        scanFailed ? relDir : undefined,
        dirBatchId,
      );
    } finally {
      intake.pendingUploadInheritance = undefined;
    }
  }

  private async retryEmptyFolder(
    row: TransferTaskSnapshot,
    { input, dirBatchId = row.id }: UploadContext,
    relDir: string,
  ): Promise<TransferTaskSnapshot[]> {
    const { core, emptyFolders, folders, intake, notices } = this.parts;
    const { pdirKey, ppdirKey, targetPath } = input;
    const name = row.name || displayNameOf(input, relDir.slice(relDir.lastIndexOf('/') + 1));
    // Its row stays, so it has to be taken for a new one.
    notices.trackRemoved([row.id]);
    core.dispatch(transferActions.taskRemoved({ id: row.id, bucket: 'uploads' }));
    const show = (state: Partial<TransferTaskSnapshot>) => {
      const all = { isDir: true, ...state };
      const snapshot = intake.makeUploadSnapshot(row.id, name, all, undefined, targetPath, pdirKey);
      core.dispatch(transferActions.taskUpserted(snapshot));
      return [snapshot];
    };
    show({ status: 'running' });
    try {
      const folder = emptyFolders.inputFor(row.id, input, relDir, dirBatchId);
      await folders.ensureCloudDirPath(folder, relDir, { pdirKey, ppdirKey });
      intake.forgetContext(row.id);
      return show({ status: 'completed', completedAt: Date.now() });
    } catch (error) {
      return show({ status: 'failed', errorMessage: errorMessageOf(error) || translate('创建文件夹失败') });
    }
  }
}
