import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { UploadIntent } from '../model/records';
import { isForSafeBox } from './uploadNames';

/**
 * The row of an upload, wherever it is made: `state` says how far it is, all else follows from the intent. The path of an
 * empty folder is empty.
 */
export function uploadRow(
  intent: Omit<UploadIntent, 'filePaths'>,
  path: string,
  state: Partial<TransferTaskSnapshot> & Pick<TransferTaskSnapshot, 'id' | 'name'>,
): TransferTaskSnapshot {
  const { targetPath, pdirKey, nativeEditFileId, nativeEditLocalCopyId } = intent;
  return {
    kind: 'normal',
    direction: 'upload',
    totalBytes: 0,
    loadedBytes: 0,
    status: 'queued',
    errorMessage: null,
    createdAt: Date.now(),
    ...state,
    // A path ends with the file's name, and names of the safe box are nobody else's business.
    localFilePath: isForSafeBox(intent) ? '' : path || undefined,
    targetPath,
    targetDirKey: pdirKey,
    nativeEditFileId,
    nativeEditLocalCopyId,
  };
}
