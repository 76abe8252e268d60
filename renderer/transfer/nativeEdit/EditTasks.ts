import type { NativeEditChange } from '../../../common/nativeOpen';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { TransferService } from '../service/TransferService';

export const isSent = ({ status }: TransferTaskSnapshot) => status === 'done' || status === 'completed';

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
