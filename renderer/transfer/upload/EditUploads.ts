import type { EditTarget, NativeEditTaskCopy } from '../../../common/nativeOpen';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { replacedIsGone, replacedIsOther } from '../../../common/wire/harbelOrdiskClient';
import { inWords } from '../../foundation/errors';
import { areBackupsOfOneFile, nativeEditBackupRoot } from '../model/editBackupPaths';
import { TransferError, transferErrorReasonOf, type UploadError } from '../model/errors';
import type { EditSaves, SendQuestion, UploadContext, UploadIntent } from '../model/records';
import type { RowFollower, TransferCore } from '../service/TransferCore';
import { type UploadContexts, withoutHash } from './UploadContexts';

interface Needs {
  editSaves: EditSaves;
  core: TransferCore;
  contexts: UploadContexts;
  /** Writes down at once what is kept of uploads. */
  persist(): boolean;
}

/** Uploads that send an edited copy back. */
export class EditUploads implements RowFollower {
  /** By task, what to note when the edit is in the cloud. */
  private readonly endings = new Map<string, () => void>();

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  completed({ id }: TransferTaskSnapshot): void {
    this.endings.get(id)?.();
    this.endings.delete(id);
  }

  /** Whether a work copy tells what the upload continues. Without that, nothing may be replaced by it. */
  hasCopy(taskId: string): boolean {
    const { nativeEditFileId, nativeEditLocalCopyId } = this.needs.contexts.get(taskId)?.input ?? {};
    return Boolean(nativeEditFileId && nativeEditLocalCopyId);
  }

  /** Has the question sent with the version of the cloud file that the edit continues. */
  async ask(taskId: string, place: Omit<EditTarget, 'fileId'>, check: () => void, send: SendQuestion) {
    try {
      return await this.askOnce(taskId, place, check, send);
    } catch (error) {
      if (transferErrorReasonOf(error) === targetChangedReason) {
        // Perhaps this client is moving the file itself: then another upload takes the edit there, and this one is over.
        await this.needs.editSaves.settleMoves();
        check();
      }
      throw error;
    }
  }

  private async askOnce(
    taskId: string,
    place: Omit<EditTarget, 'fileId'>,
    check: () => void,
    send: SendQuestion,
  ) {
    const { contexts, editSaves } = this.needs;
    const { nativeEditFileId: fileId = '', nativeEditLocalCopyId: copyId = '' } = contexts.get(taskId)!.input;
    const target = { fileId, ...place };
    const question = await whenKnown(editSaves.nextQuestion(target, copyId), check);
    const answer = await send({ fileExistOption: 1, ...question }).catch(async (error: UploadError) => {
      if (error.ret === replacedIsGone) throw targetChanged();
      if (error.ret === replacedIsOther && question.turn)
        await whenKnown(editSaves.goOnBeside(target, copyId, question.turn), check);
      throw error;
    });
    const { fileVersion } = answer;
    // A service whose listings tell no versions doesn't heed them.
    if (question.replacing?.version && fileVersion && answer.fileId === fileId)
      this.endings.set(taskId, () => editSaves.noteSent(copyId, fileVersion));
    return answer;
  }

  /** Whether the task sends an edit to this file; nothing when its context is lost. */
  matchesNativeEditUploadTarget(taskId: string, target: EditTarget): boolean | undefined {
    const context = this.needs.contexts.get(taskId);
    if (!context) return undefined;
    const { nativeEditFileId, targetPath, pdirKey, ppdirKey } = context.input;
    return (
      isEdit(context) &&
      nativeEditFileId === target.fileId &&
      targetPath === target.fileName &&
      pdirKey === target.pdirKey &&
      ppdirKey === target.ppdirKey
    );
  }

  /** Gives a task that has failed or waits its lost context back. */
  restoreNativeEditUploadContext(taskId: string, intent: UploadIntent): void {
    const { contexts } = this.needs;
    const [filePath, ...others] = intent.filePaths ?? [];
    const row = this.rowOf(taskId);
    if (!filePath || others.length || !row || contexts.has(taskId)) return;
    const context = { input: intent, filePath };
    const isWaiting = row.status === 'failed' || row.status === 'paused';
    if (isWaiting && isEdit(context) && isShownAs(row, context)) contexts.keep(taskId, context);
  }

  /** The local copy behind a failed upload of an edit. */
  getNativeEditTaskCopy(taskId: string): NativeEditTaskCopy | undefined {
    const row = this.rowOf(taskId);
    const context = this.needs.contexts.get(taskId);
    if (row?.status !== 'failed' || row.kind !== 'normal' || row.isDir || !context) return undefined;
    const { nativeEditFileId: fileId, nativeEditLocalCopyId: id, pdirKey, ppdirKey } = context.input;
    if (!fileId || !id || id !== row.nativeEditLocalCopyId) return undefined;
    const root = nativeEditBackupRoot(context.filePath, id, row.name);
    if (!root || !isEdit(context) || !isShownAs(row, context)) return undefined;
    const { nativeEditRetryBackup: latest, nativeEditRetryCopyId: latestId } = context;
    const isLatestThere = nativeEditBackupRoot(latest, latestId, row.name) === root;
    return {
      id,
      ...(isLatestThere && { latestId }),
      target: { fileId, fileName: row.name, pdirKey, ppdirKey },
    };
  }

  /** The next try of the task sends this newer save. False when it can't be that of the same file. */
  setNativeEditRetryBackup(taskId: string, backupPath: string, copyId?: string): boolean {
    const { contexts, persist } = this.needs;
    const context = contexts.get(taskId);
    if (!context || !isEdit(context) || !areBackupsOfOneFile(context.filePath, backupPath, copyId))
      return false;
    const { filePath, nativeEditRetryBackup, nativeEditRetryCopyId } = context;
    const isKnown = nativeEditRetryBackup === backupPath && nativeEditRetryCopyId === copyId;
    if (backupPath === filePath || isKnown) return true;
    contexts.keep(taskId, {
      ...context,
      nativeEditRetryBackup: backupPath,
      nativeEditRetryCopyId: copyId,
    });
    persist();
    return true;
  }

  /** Keeps at once that an edit was sent: without its snapshot, the next start could only call it failed. */
  keepSent(): void {
    this.needs.persist();
  }

  /** What another try of the upload begins with when something newer was saved; else nothing. */
  withNewestSave(taskId: string): UploadContext | undefined {
    const context = this.needs.contexts.get(taskId);
    const newest = context?.nativeEditRetryBackup;
    return newest && isEdit(context) ? withSave(context, newest) : undefined;
  }

  private rowOf(taskId: string): TransferTaskSnapshot | undefined {
    return this.needs.core.rowOf(taskId, 'upload');
  }
}

const isEdit = ({ input, relDir }: UploadContext): boolean =>
  Boolean(input.nativeEditFileId) && input.fileExistOption === 1 && !relDir;

const isShownAs = (
  { localFilePath, nativeEditFileId, name, targetDirKey }: TransferTaskSnapshot,
  { input, filePath }: UploadContext,
): boolean =>
  localFilePath === filePath &&
  nativeEditFileId === input.nativeEditFileId &&
  name === input.targetPath &&
  targetDirKey === input.pdirKey;

/** Another content: nothing that is known of the old one holds. */
function withSave(context: UploadContext, filePath: string): UploadContext {
  const { nativeEditRetryBackup, nativeEditRetryCopyId, fileSize, ...rest } = withoutHash(context);
  const input = { ...context.input, filePaths: [filePath], nativeEditLocalCopyId: nativeEditRetryCopyId };
  return { ...rest, input, filePath };
}

/** Fails when nothing is answered: then the cloud file is no longer where the copy came from. */
async function whenKnown<Answer>(asked: Promise<Answer | undefined>, check: () => void): Promise<Answer> {
  let answer: Answer | undefined;
  try {
    answer = await asked;
  } catch (cause) {
    check();
    if (cause instanceof TransferError) throw cause;
    throw new TransferError({
      code: 'transfer/native_edit_target_check_failed',
      ...inWords('edit/later'),
      cause,
    });
  }
  check();
  if (answer === undefined) throw targetChanged();
  return answer;
}

const targetChangedReason = 'native_edit_target_changed';

const targetChanged = () =>
  new TransferError({
    code: 'transfer/native_edit_target_changed',
    errorReason: targetChangedReason,
    ...inWords('edit/target-changed'),
  });
