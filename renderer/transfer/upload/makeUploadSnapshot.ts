import type { TransferTaskSnapshot } from '../../../common/transferTask';

/** The row of an upload as the page makes it. */
export function makeUploadSnapshot(
  id: string,
  name: string,
  overrides: Partial<TransferTaskSnapshot> = {},
  localFilePath?: string,
  targetPath?: string,
  targetDirKey?: string,
): TransferTaskSnapshot {
  return {
    id,
    kind: 'normal',
    direction: 'upload',
    name,
    totalBytes: 0,
    loadedBytes: 0,
    status: 'queued',
    errorMessage: null,
    createdAt: Date.now(),
    localFilePath,
    targetPath,
    targetDirKey,
    ...overrides,
  };
}
