import path from 'node:path';
import { archiveCheckpoint, finishCheckpointArchive } from './archiveCheckpoint';
import { checkpointPathsOf, filesUnchanged, lookAt } from './checkpointFiles';
import type { CheckpointFile, DownloadRecord } from './DownloadRecord';
import { fileStamp } from './fileMarks';
import { inspectCheckpoint } from './inspectCheckpoint';
import { assertRecordedDestination, directoryStamp, isOwnCopy } from './recordedDestination';
import { removeArchives } from './removeArchives';
import type { DownloadTargetRecord } from './targetRecords';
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

/**
 * The same for a task of which only the journal's record is left. Others may have been there since: what isn't a
 * checkpoint of this very file, in the folder of then, stays.
 */
export async function discardRecorded(target: DownloadTargetRecord): Promise<boolean> {
  const { targetPath, directoryIdentity, size: fileSize, blockSize } = target;
  const directory = path.dirname(targetPath);
  if (!directoryIdentity || directoryStamp(directory) !== directoryIdentity) return true;
  const wanted = { filename: path.basename(targetPath), fileSize, blockSize };
  const checkpoint = await inspectCheckpoint(directory, wanted, () => true, true);
  return !filesUnchanged(checkpoint?.files) || removePartialFiles(target);
}

export async function removePartialFiles(record: { targetPath: string }): Promise<boolean> {
  const removed = await Promise.all(
    checkpointPathsOf(record).map(file => unlinkWithRetry(file, 'canceled partial file')),
  );
  return removed.every(Boolean);
}
