import { archiveCheckpoint, finishCheckpointArchive } from './archiveCheckpoint';
import { checkpointPathsOf, filesUnchanged, lookAt } from './checkpointFiles';
import type { CheckpointFile, DownloadRecord } from './DownloadRecord';
import { type FileVersion, fileStamp } from './fileVersion';
import { assertRecordedDestination } from './recordedDestination';
import { unlinkWithRetry } from './unlinkWithRetry';

/** The file at the target is what this task has copied so far. */
export function isOwnCopy(record: DownloadRecord, version: FileVersion | undefined): boolean {
  const work = record.recordedDestination?.target.checkpointWork;
  return (
    work?.kind === 'publish' &&
    work.copyIdentity !== undefined &&
    version !== undefined &&
    fileStamp(version) === work.copyIdentity
  );
}

/**
 * Removes what a cancelled task leaves, once its engine has stopped; what was begun with the files is brought to its
 * end instead. `adopted` are files that the task took over and has not written yet. Answers whether all is gone.
 */
export async function discardCheckpoint(
  record: DownloadRecord,
  adopted?: CheckpointFile[],
): Promise<boolean> {
  assertRecordedDestination(record);
  const work = record.recordedDestination?.target.checkpointWork;
  if (work?.kind === 'archive') {
    finishCheckpointArchive(record, work);
    return true;
  }
  if (work?.kind === 'publish') {
    const { copyIdentity } = work;
    archiveCheckpoint(
      record,
      work.files,
      isOwnCopy(record, lookAt(record.targetPath)) ? { copyIdentity } : {},
    );
    return true;
  }
  if (adopted && !filesUnchanged(adopted)) return false;
  return removeCheckpointFiles(record);
}

export async function removeCheckpointFiles(record: { targetPath: string }): Promise<boolean> {
  const removed = await Promise.all(
    checkpointPathsOf(record).map(file => unlinkWithRetry(file, 'canceled partial file')),
  );
  return removed.every(Boolean);
}
