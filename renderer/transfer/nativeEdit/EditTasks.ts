import type { NativeEditChange } from '../../../common/nativeOpen';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { TransferService } from '../service/TransferService';
import { targetDirMissingRets } from '../upload/CloudFolders';

export const isSent = ({ status }: TransferTaskSnapshot) => status === 'done' || status === 'completed';

/** Codes of uploads to a server that is silent, or doesn't speak for itself, and of permissions that ran out meanwhile. */
const unanswered: readonly number[] = [
  10002,
  10005,
  108388,
  TransferErrorCode.ENGINE_IO_FAILED,
  TransferErrorCode.WATCHDOG_IDLE,
  TransferErrorCode.WATCHDOG_START_TIMEOUT,
];

/** The service has answered that it doesn't take the file, or this machine can't send it. */
export const isRefused = ({ errorCode }: TransferTaskSnapshot) =>
  errorCode !== undefined && !unanswered.includes(errorCode);

/** The folder of the cloud file was deleted, or its share group was left. Its user may get it back. */
export const hasLostFolder = (task?: TransferTaskSnapshot) => targetDirMissingRets.includes(task?.errorCode);

/** The upload tasks that send edits, as the list shows them. */
export class EditTasks {
  constructor(
    private readonly needs: {
      edits: TransferService['edits'];
      getUploads(): readonly TransferTaskSnapshot[];
    },
  ) {}

  find(taskId: string): TransferTaskSnapshot | undefined {
    return this.needs.getUploads().find(({ id }) => id === taskId);
  }

  /** Those that haven't sent an edit of this file yet. */
  unsentOf(backup: NativeEditChange): TransferTaskSnapshot[] {
    return this.needs
      .getUploads()
      .filter(task => task.localFilePath && !isSent(task) && this.matchesUploadTarget(task, backup));
  }

  /** The one that has sent this very edit, or was canceled. */
  endedOf(backup: NativeEditChange): TransferTaskSnapshot | undefined {
    return this.needs
      .getUploads()
      .find(
        task =>
          task.localFilePath === backup.backupPath &&
          (isSent(task) || task.status === 'canceled') &&
          this.matchesUploadTarget(task, backup),
      );
  }

  /** Whether the task sends an edit of this file. Without its context, the path tells. */
  matchesUploadTarget(task: TransferTaskSnapshot, target: NativeEditChange, otherPath?: string): boolean {
    const { id, direction, name, nativeEditFileId, targetDirKey, localFilePath } = task;
    const isOfFile =
      direction === 'upload' &&
      nativeEditFileId === target.fileId &&
      targetDirKey === target.pdirKey &&
      name === target.fileName;
    if (!isOfFile) return false;
    const isOfPath = localFilePath !== undefined && [target.backupPath, otherPath].includes(localFilePath);
    return this.needs.edits.matchesNativeEditUploadTarget(id, target) ?? isOfPath;
  }
}
