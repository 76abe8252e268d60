import { archiveCheckpoint, finishCheckpointArchive } from './archiveCheckpoint';
import { checkpointPathsOf, filesUnchanged, lookAt } from './checkpointFiles';
import type { CheckpointFile, DownloadRecord } from './DownloadRecord';
import { fileStamp } from './fileMarks';
import { assertRecordedDestination, isOwnCopy } from './recordedDestination';
import { removeArchives } from './removeArchives';
import { unlinkWithRetry } from './unlinkWithRetry';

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
  if (work?.kind === 'archive') finishCheckpointArchive(record, work);
  else if (work?.kind === 'publish') {
    const present = lookAt(record.targetPath);
    const copyIdentity = present && isOwnCopy(record, present) ? fileStamp(present) : undefined;
    archiveCheckpoint(record, work.files, { copyIdentity });
  } else {
    if (adopted && !filesUnchanged(adopted)) return false;
    if (!(await removePartialFiles(record))) return false;
  }
  if (record.reuseTarget) await removeArchives(record);
  return true;
}

export async function removePartialFiles(record: { targetPath: string }): Promise<boolean> {
  const removed = await Promise.all(
    checkpointPathsOf(record).map(file => unlinkWithRetry(file, 'canceled partial file')),
  );
  return removed.every(Boolean);
}
