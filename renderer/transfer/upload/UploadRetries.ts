import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import { failedBy, failedWith } from '../model/failures';
import type { UploadContext } from '../model/records';
import type { BatchNotices } from '../service/BatchNotices';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { CheckedUploads } from './CheckedUploads';
import type { CloudFolders } from './CloudFolders';
import { canRecoverUpload } from './canRecoverUpload';
import { isNewChoice, type Replacements } from './Replacements';
import type { RetryContexts } from './RetryContexts';
import type { UploadContexts } from './UploadContexts';
import type { UploadIntake } from './UploadIntake';
import type { UploadRequeue } from './UploadRequeue';
import { classifyUploadScene, displayNameOf } from './uploadNames';
import { uploadRow } from './uploadRow';

interface Needs {
  core: TransferCore;
  contexts: UploadContexts;
  retryContexts: RetryContexts;
  replacements: Replacements;
  requeue: UploadRequeue;
  intake: UploadIntake;
  checked: CheckedUploads;
  folders: CloudFolders;
  notices: BatchNotices;
  tracker: TransferAttemptTracker;
}

const log = createLogger('TransferService');

/** A row for what was never looked through. */
interface Unread {
  id: string;
  context: UploadContext;
}

/** Another try for an upload that has failed or was canceled. */
export class UploadRetries {
  constructor(private readonly needs: Needs) {}

  /** Tries thousands of uploads again together. Answers those that have to be tried again one by one. */
  async retryUploads(uploads: readonly TransferTaskSnapshot[]): Promise<TransferTaskSnapshot[]> {
    const { core, contexts, retryContexts, requeue } = this.needs;
    const ready: TransferTaskSnapshot[] = [];
    const others: TransferTaskSnapshot[] = [];
    const unread = new Map<string, Unread[]>();
    for (const upload of uploads) {
      if (isNewChoice(upload)) continue;
      const context = retryContexts.getUploadRetryContext(upload.id);
      const { scanFailed, emptyDirOnly, dirBatchId, relDir, input, isFolderLink } = context ?? {};
      if (isFolderLink) continue;
      if (context && !scanFailed && !emptyDirOnly) ready.push(upload);
      else if (context && scanFailed && dirBatchId && !input?.nativeEditFileId) {
        if (!canRecoverUpload(core, context.input, upload)) continue;
        const place = `${dirBatchId}:${relDir}`;
        const rows = unread.get(place) ?? [];
        rows.push({ id: upload.id, context });
        unread.set(place, rows);
      } else others.push(upload);
    }
    // A pause or a cancel of all waits neither for the end of this nor for a person who is asked about names.
    for (const rows of unread.values()) {
      const left = rows.filter(({ id }) => contexts.has(id)); // without those that were removed meanwhile
      if (left.length)
        this.takeAgain(left).catch(error => log.error('[TransferService] takeAgain failed:', error));
      // The page draws between two of many.
      if (unread.size > 1) await new Promise(resolve => setTimeout(resolve));
    }
    await requeue.requeueInParts(ready, 'retry');
    return others;
  }

  /** Answers the tasks that take the place of this one. */
  async retryUpload(taskId: string): Promise<TransferTaskSnapshot[]> {
    const { core, replacements, retryContexts, requeue } = this.needs;
    const row = core.rowOf(taskId, 'upload');
    if (row?.status !== 'failed' && row?.status !== 'canceled') return [];
    replacements.chooseAgain(row);
    const context = retryContexts.getUploadRetryContext(taskId);
    if (!context) {
      core.dispatch(transferActions.taskUpserted({ ...row, ...failedBy('upload/void'), status: 'failed' }));
      return [];
    }
    if (!canRecoverUpload(core, context.input, row)) return [];
    const { input, relDir, scanFailed, emptyDirOnly } = context;
    if (emptyDirOnly && relDir) return this.retryEmptyFolder(row, context, relDir);
    if (input.nativeEditFileId || !scanFailed) return requeue.requeue([row], 'retry');
    return this.takeAgain([{ id: taskId, context }]);
  }

  /** All from one place of one intake. One by one, thousands would take minutes. */
  private async takeAgain(rows: Unread[]): Promise<TransferTaskSnapshot[]> {
    const { core, contexts, intake, checked, tracker } = this.needs;
    const { input, relDir, dirBatchId, isUnchecked } = rows[0]!.context;
    const scene = classifyUploadScene(input, Boolean(relDir));
    const inheritances = new Map(
      rows.map(({ id, context }) => [
        context.filePath,
        tracker.captureRetryInheritance(id, 'manual_retry', { journeyId: id, scene, hadFailure: true })!,
      ]),
    );
    for (const { id } of rows) {
      tracker.forgetTask(id);
      core.release(id);
      contexts.forget(id);
    }
    core.dispatch(transferActions.tasksRemoved({ ids: rows.map(({ id }) => id), bucket: 'uploads' }));
    const intent = {
      ...input,
      filePaths: rows.map(({ context }) => context.filePath),
      seen: Object.fromEntries(rows.flatMap(({ context }) => Object.entries(context.input.seen ?? {}))),
    };
    if (isUnchecked) return (await checked.take(intent, inheritances)).flatMap(({ tasks }) => tasks);
    return intake.take(intent, relDir, dirBatchId, inheritances);
  }

  private async retryEmptyFolder(
    row: TransferTaskSnapshot,
    { input, dirBatchId = row.id }: UploadContext,
    relDir: string,
  ): Promise<TransferTaskSnapshot[]> {
    const { core, folders, contexts, notices } = this.needs;
    const { pdirKey, ppdirKey } = input;
    const name = row.name || displayNameOf(input, relDir.slice(relDir.lastIndexOf('/') + 1));
    // Its row stays, so it has to be taken for a new one.
    notices.removed([row.id]);
    core.dispatch(transferActions.taskRemoved({ id: row.id, bucket: 'uploads' }));
    const show = (state: Partial<TransferTaskSnapshot>) => {
      const snapshot = uploadRow(input, '', { id: row.id, name, isDir: true, ...state });
      core.dispatch(transferActions.taskUpserted(snapshot));
      return [snapshot];
    };
    show({ status: 'running' });
    try {
      await folders.ensureCloudDirPath({ ...input, dirBatchId }, relDir, { pdirKey, ppdirKey });
      contexts.forget(row.id);
      return show({ status: 'completed', completedAt: Date.now() });
    } catch (error) {
      return show({ status: 'failed', ...failedWith(error, 'cloud-folder/not-made') });
    }
  }
}
