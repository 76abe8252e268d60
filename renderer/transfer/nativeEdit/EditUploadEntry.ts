import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import type { TransferTaskStatus } from '../../../common/transferTask';
import type { UploadIntent } from '../model/records';

/** A cloud file with a saved edit on its way, and the edit that waits behind it. */
export interface EditUploadEntry extends NativeEditChange {
  /** Empty until the task exists. */
  taskId: string;
  /** As last seen. A failed start counts as "failed", too. */
  status?: TransferTaskStatus;
  pendingBackup?: string;
  pendingLocalCopyId?: string;
  /** It belongs to another local copy and is sent by itself when the task has ended, not by its next try. */
  pendingDetached?: boolean;
  /** Since the last one that was sent. */
  failures: number;
  stopRetry?(): void;
  /** The saved edit that the service has refused, and the one that was told as failed: each is once. */
  refusedBackup?: string;
  toldBackup?: string;
}

export const editUploadKey = ({ fileId, pdirKey, ppdirKey, fileName }: EditTarget): string =>
  JSON.stringify([fileId, pdirKey, ppdirKey, fileName]);

export function newEntry(target: EditTarget, backupPath: string, localCopyId?: string): EditUploadEntry {
  const { fileId, fileName, pdirKey, ppdirKey } = target;
  return { fileId, fileName, pdirKey, ppdirKey, taskId: '', backupPath, localCopyId, failures: 0 };
}

/** What the next try sends. */
export const newestOf = (entry: EditUploadEntry): Pick<NativeEditChange, 'backupPath' | 'localCopyId'> =>
  entry.pendingBackup
    ? { backupPath: entry.pendingBackup, localCopyId: entry.pendingLocalCopyId }
    : { backupPath: entry.backupPath, localCopyId: entry.localCopyId };

/** Replaces the cloud file of this name in its folder. */
export const backupToUploadIntent = (backup: NativeEditChange): UploadIntent => ({
  filePaths: [backup.backupPath],
  pdirKey: backup.pdirKey,
  ppdirKey: backup.ppdirKey,
  fileExistOption: 1,
  targetPath: backup.fileName,
  nativeEditFileId: backup.fileId,
  origin: 'native_edit',
  ...(backup.localCopyId && { nativeEditLocalCopyId: backup.localCopyId }),
});
