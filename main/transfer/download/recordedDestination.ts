import type { BigIntStats } from 'node:fs';
import path from 'node:path';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { assertVolumeMounted } from '../../localFiles/assertVolumeMounted';
import { DownloadTargetError } from '../failures';
import { checkpointInTheWay, lookAt } from './checkpointFiles';
import type { DownloadRecord } from './DownloadRecord';
import { fileStamp, folderStamp } from './fileMarks';
import type { CheckpointWork } from './targetRecords';

export function assertDestinationMounted(target: string): void {
  try {
    assertVolumeMounted(target);
  } catch {
    throw new DownloadTargetError('download/volume-missing', TransferErrorCode.TARGET_UNMOUNTED);
  }
}

/** Says that it is the same folder, whatever is in it. None when there is none. */
export function directoryStamp(directory: string): string | undefined {
  const version = lookAt(directory);
  return version && folderStamp(version);
}

/** Some drives give a folder another number at each mount. */
const timeOf = (stamp: string | undefined) => stamp?.split(':').at(-1);

export function assertDirectoryStamp(directory: string, expected: string | undefined): void {
  if (expected === undefined || timeOf(directoryStamp(directory)) !== timeOf(expected)) {
    throw new DownloadTargetError('target/other-folder', TransferErrorCode.TARGET_UNAVAILABLE);
  }
}

/** The folder is still the one that the download was given, and the target is still this task's. */
export function assertRecordedDestination({ recordedDestination: recorded }: DownloadRecord): void {
  if (!recorded) return;
  const { target, journal } = recorded;
  assertDirectoryStamp(path.dirname(target.targetPath), target.directoryIdentity);
  if (journal.isOwnedByAnother(target.targetPath)) {
    throw new DownloadTargetError('target/occupied', TransferErrorCode.TARGET_OCCUPIED);
  }
}

/** Notes down what is about to be done with the checkpoint's files, or that it is done. */
export function saveCheckpointWork(record: DownloadRecord, checkpointWork?: CheckpointWork): void {
  const recorded = record.recordedDestination;
  if (!recorded) throw checkpointInTheWay();
  assertRecordedDestination(record);
  const target = { ...recorded.target, checkpointWork };
  recorded.journal.save(target);
  recorded.target = target;
}

/** The file at the target is what this task has copied so far. An empty one may have been made just before the end. */
export function isOwnCopy({ recordedDestination }: DownloadRecord, present: BigIntStats): boolean {
  const work = recordedDestination?.target.checkpointWork;
  if (work?.kind !== 'publish' || work.copyIdentity === undefined || !present.isFile()) return false;
  return work.copyIdentity === '' ? present.size === 0n : fileStamp(present) === work.copyIdentity;
}
