import type { BigIntStats } from 'node:fs';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';
import { archiveCheckpoint, checkpointStamps, finishCheckpointArchive } from './archiveCheckpoint';
import {
  checkpointInTheWay,
  checkpointLost,
  checkpointPathsOf,
  filesUnchanged,
  hasCheckpointFiles,
  lookAt,
  targetChanged,
  targetUnavailable,
} from './checkpointFiles';
import type { CheckpointFile, CheckpointInspection, DownloadRecord } from './DownloadRecord';
import { removePartialFiles } from './discardCheckpoint';
import { inspectCheckpoint } from './inspectCheckpoint';
import { matchesOriginal } from './overwriteIdentity';
import {
  assertDestinationMounted,
  assertRecordedDestination,
  isOwnCopy,
  saveCheckpointWork,
} from './recordedDestination';

/** What is left to do for a download: load it, replacing perhaps a file, or only check what is there. */
export type Preparation = { next: 'load'; original?: BigIntStats } | { next: 'verify' };

/**
 * Looks at what lies at the target and beside it, and moves away what the download can't use. Throws where a file of
 * the user could be hurt. Answers nothing when the download is no longer current.
 */
export async function prepareTarget(
  record: DownloadRecord,
  isCurrent: () => boolean,
): Promise<Preparation | undefined> {
  const { savePath, downloadInfo } = record.createParams;
  await record.targetSaved;
  if (!isCurrent()) return undefined;
  assertDestinationMounted(savePath);
  assertRecordedDestination(record);
  finishArchive(record);
  const inspection = await inspectRequired(record, isCurrent);
  if (!isCurrent()) return undefined;
  assertRecordedDestination(record);

  const present = lookAt(record.targetPath);
  if (present && !isOwnCopy(record, present)) {
    if (!record.allowOverwrite || !matchesOriginal(record, present)) {
      if (record.allowOverwrite && !record.reuseTarget) throw targetChanged();
      record.reconcileExisting = true;
      return { next: 'verify' };
    }
  } else if (!present) assertMayBeAbsent(record);

  await takeCheckpoint(record, inspection);
  if (!isCurrent()) return undefined;
  if (record.completeCheckpoint) return { next: 'verify' };
  record.requireExistingCheckpoint = record.resumeCheckpoint !== undefined;
  const isStray = !record.keepCheckpoint && !record.resumeCheckpoint;
  // A new file of one block has none, and its name was free a moment ago.
  const mayHaveCheckpoint = record.reuseTarget || downloadInfo.fileSize > downloadInfo.blockSize;
  if (isStray && mayHaveCheckpoint && hasCheckpointFiles(savePath, downloadInfo.filename))
    throw targetUnavailable();
  record.saveTargetAfterCleanup?.();
  record.saveTargetAfterCleanup = undefined;
  return { next: 'load', original: present };
}

const workOf = (record: DownloadRecord) => record.recordedDestination?.target.checkpointWork;
const mayRestart = (record: DownloadRecord) => record.recordedDestination?.allowRestart ?? false;

/** An earlier run has begun to set a checkpoint aside. */
function finishArchive(record: DownloadRecord): void {
  const work = workOf(record);
  if (work?.kind !== 'archive' || work.publishedStamp !== undefined) return;
  finishCheckpointArchive(record, work);
  record.requireExistingCheckpoint = false;
}

async function inspectRequired(
  record: DownloadRecord,
  isCurrent: () => boolean,
): Promise<CheckpointInspection | undefined> {
  if (!record.requireExistingCheckpoint || record.checkpointToDiscard) return undefined;
  const present = lookAt(record.targetPath);
  if (present && !isOwnCopy(record, present)) return undefined;
  const { savePath, downloadInfo } = record.createParams;
  const allowEmpty = mayRestart(record) || workOf(record)?.kind === 'publish';
  return inspectCheckpoint(savePath, downloadInfo, isCurrent, allowEmpty);
}

function assertMayBeAbsent(record: DownloadRecord): void {
  if (workOf(record)?.kind === 'archive') throw checkpointLost();
  if (record.allowOverwrite && record.downloadOverwriteIdentity)
    throw new DownloadTargetError('target/original-gone', TransferErrorCode.VERIFY_NO_FILE);
}

/** Goes on with the checkpoint beside the target, or sets it aside. */
async function takeCheckpoint(record: DownloadRecord, inspection?: CheckpointInspection): Promise<void> {
  const setAside = (files: CheckpointFile[]) => archiveCheckpoint(record, checkpointStamps(record, files));
  if (record.checkpointToDiscard) {
    setAside(record.checkpointToDiscard);
    record.checkpointToDiscard = undefined;
    return;
  }
  if (!record.requireExistingCheckpoint) return;
  const isPublishing = workOf(record)?.kind === 'publish';
  if (!inspection && !lookAt(record.targetPath) && !hasData(record)) {
    // It was ended before its first block was whole: nothing is lost by a new beginning.
    await removePartialFiles(record);
    if (isPublishing) saveCheckpointWork(record);
    return;
  }
  const isUsable =
    inspection && filesUnchanged(inspection.files) && (!isPublishing || inspection.state === 'complete');
  if (!isUsable) throw mayRestart(record) ? checkpointInTheWay() : checkpointLost();
  if (inspection.state === 'resume') record.resumeCheckpoint = inspection;
  else if (inspection.state === 'complete') record.completeCheckpoint = inspection;
  else setAside(inspection.files);
}

function hasData(record: DownloadRecord): boolean {
  const data = lookAt(checkpointPathsOf(record)[0]!);
  return data !== undefined && !(data.isFile() && data.size === 0n);
}
