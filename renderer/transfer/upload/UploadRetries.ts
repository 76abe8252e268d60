import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { errorMessageOf } from '../model/errors';
import type { UploadContext } from '../model/records';
import type { UploadRetries as Contract, TransferParts } from '../parts';
import { transferActions } from '../transferSlice';
import { classifyUploadScene, displayNameOf } from './uploadNames';

const log = createLogger('TransferService');

/** A row for what was never looked through. */
interface Unread {
  id: string;
  context: UploadContext;
}

/** Another try for an upload that has failed or was canceled. */
export class UploadRetries implements Contract {
  constructor(private readonly parts: TransferParts) {}

  async retryUploads(uploads: readonly TransferTaskSnapshot[]): Promise<TransferTaskSnapshot[]> {
    const { controls, edits, requeue } = this.parts;
    const ready: TransferTaskSnapshot[] = [];
    const others: TransferTaskSnapshot[] = [];
    const unread = new Map<string, Unread[]>();
    for (const upload of uploads) {
      const context = edits.getUploadRetryContext(upload.id);
      const { scanFailed, emptyDirOnly, dirBatchId, relDir, input } = context ?? {};
      if (context && !scanFailed && !emptyDirOnly) ready.push(upload);
      else if (context && scanFailed && dirBatchId && !input?.nativeEditFileId) {
        if (!controls.canRecoverUpload(context.input, upload)) continue;
        const place = `${dirBatchId}:${relDir}`;
        const rows = unread.get(place) ?? [];
        rows.push({ id: upload.id, context });
        unread.set(place, rows);
      } else others.push(upload);
    }
    if (ready.length) await requeue.requeueUploads(ready, 'retry');
    for (const rows of unread.values())
      await this.takeAgain(rows).catch(error => log.error('[TransferService] takeAgain failed:', error));
    return others;
  }

  async retryUpload(taskId: string): Promise<TransferTaskSnapshot[]> {
    const { core, controls, edits, requeue } = this.parts;
    const row = core.getTransferStateView()?.uploads.find(({ id }) => id === taskId);
    if (row?.status !== 'failed' && row?.status !== 'canceled') return [];
    const context = edits.getUploadRetryContext(taskId);
    if (!context) {
      const errorMessage = translate('任务已失效，请删除后重新上传');
      core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', errorMessage }));
      return [];
    }
    if (!controls.canRecoverUpload(context.input, row)) return [];
    const { input, relDir, scanFailed } = context;
    if (context.emptyDirOnly && relDir) return this.retryEmptyFolder(row, context, relDir);
    if (input.nativeEditFileId || (relDir && !scanFailed)) return requeue.requeueUploads([row], 'retry');

    return this.takeAgain([{ id: taskId, context }]);
  }

  /** All from one place of one intake. One by one, thousands would take minutes. */
  private async takeAgain(rows: Unread[]): Promise<TransferTaskSnapshot[]> {
    const { core, intake, tracker } = this.parts;
    const { id: journeyId, context } = rows[0]!;
    const { input, relDir, dirBatchId, scanFailed } = context;
    const inheritance = tracker.captureRetryInheritance(journeyId, 'manual_retry', {
      journeyId,
      scene: classifyUploadScene(input, Boolean(relDir)),
      hadFailure: true,
    });
    for (const { id } of rows) {
      tracker.forgetTask(id);
      core.release(id);
      intake.forgetContext(id);
    }
    core.dispatch(transferActions.tasksRemoved({ ids: rows.map(({ id }) => id), bucket: 'uploads' }));
    intake.pendingUploadInheritance = inheritance;
    try {
      return await intake.enqueueUploads(
        { ...input, filePaths: rows.map(({ context }) => context.filePath) },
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
