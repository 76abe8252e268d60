import { type BigIntStats, mkdtempSync, renameSync, rmdirSync, unlinkSync } from 'node:fs';
import path from 'node:path';
import { createMainLogger } from '../../log/logger';
import {
  checkpointInTheWay,
  checkpointPathsOf,
  filesUnchanged,
  isStill,
  lookAt,
  targetChangedInCheck,
} from './checkpointFiles';
import type { CheckpointFile, DownloadRecord } from './DownloadRecord';
import { fileStamp, fullFileStamp } from './fileMarks';
import {
  assertDirectoryStamp,
  assertRecordedDestination,
  directoryStamp,
  saveCheckpointWork,
} from './recordedDestination';
import { archivePrefix } from './removeArchives';
import type { CheckpointStamps, CheckpointWork } from './targetRecords';

const log = createMainLogger('download-service');

type ArchiveWork = Extract<CheckpointWork, { kind: 'archive' }>;

interface Item {
  source: string;
  backup: string;
  expected: string | null;
  stampOf(version: BigIntStats): string | undefined;
}

/** Of the files as they were looked at. Throws when one has changed since. */
export function checkpointStamps(record: DownloadRecord, files: CheckpointFile[]): CheckpointStamps {
  if (!filesUnchanged(files)) throw checkpointInTheWay();
  return checkpointPathsOf(record).map(filePath => {
    const file = files.find(each => each.filePath === filePath);
    if (!file) return null;
    const stamp = fullFileStamp(file.version);
    if (!stamp) throw checkpointInTheWay();
    return stamp;
  }) as CheckpointStamps;
}

/**
 * Moves a checkpoint out of the target's way, into a hidden folder beside it. One that has become the target is
 * deleted there; any other stays until the download is done.
 */
export function archiveCheckpoint(
  record: DownloadRecord,
  files: CheckpointStamps,
  target: Pick<ArchiveWork, 'publishedStamp' | 'copyIdentity'> = {},
): void {
  assertRecordedDestination(record);
  const folder = mkdtempSync(path.join(path.dirname(record.targetPath), archivePrefix));
  let work: ArchiveWork;
  try {
    const directoryIdentity = directoryStamp(folder);
    if (!directoryIdentity) throw checkpointInTheWay();
    work = { kind: 'archive', files, directory: path.basename(folder), directoryIdentity, ...target };
    saveCheckpointWork(record, work);
  } catch (error) {
    rmdirSync(folder);
    throw error;
  }
  finishCheckpointArchive(record, work);
}

/** Also goes on with what an earlier run has begun: each file is where it was, or moved already. */
export function finishCheckpointArchive(record: DownloadRecord, work: ArchiveWork): void {
  const folder = path.join(path.dirname(record.targetPath), work.directory);
  const assertPlaces = () => {
    assertRecordedDestination(record);
    assertDirectoryStamp(folder, work.directoryIdentity);
    if (work.publishedStamp !== undefined) assertPublishedCheckpoint(record, work.publishedStamp);
  };
  assertPlaces();
  const items = itemsOf(record, work, folder);
  for (const move of items.map(item => planMove(item, work)).filter(move => move !== undefined)) move();
  if (work.publishedStamp !== undefined) {
    for (const { backup, expected } of items) {
      assertPlaces();
      const version = lookAt(backup);
      if (!version) continue;
      if (expected === null || fullFileStamp(version) !== expected) throw checkpointInTheWay();
      unlinkSync(backup);
    }
    assertPlaces();
  }
  saveCheckpointWork(record);
  if (work.publishedStamp === undefined) return;
  try {
    assertDirectoryStamp(folder, work.directoryIdentity);
    rmdirSync(folder);
  } catch (error) {
    log.warn(
      `[download] could not remove checkpoint directory: ${(error as NodeJS.ErrnoException).code ?? 'changed'}`,
    );
  }
}

function assertPublishedCheckpoint(record: DownloadRecord, publishedStamp: string): void {
  const version = lookAt(record.targetPath);
  if (!version || fullFileStamp(version) !== publishedStamp) throw targetChangedInCheck();
}

function itemsOf(record: DownloadRecord, work: ArchiveWork, folder: string): Item[] {
  const item = (source: string, expected: string | null, stampOf: Item['stampOf']): Item => ({
    source,
    backup: path.join(folder, path.basename(source)),
    expected,
    stampOf,
  });
  const files = checkpointPathsOf(record).map((source, at) => item(source, work.files[at]!, fullFileStamp));
  return work.copyIdentity === undefined
    ? files
    : [item(record.targetPath, work.copyIdentity, fileStamp), ...files];
}

/** Nothing for a file that is moved already or never was there. All are planned before the first one moves. */
function planMove({ source, backup, expected, stampOf }: Item, work: ArchiveWork): (() => void) | undefined {
  const version = lookAt(source);
  const moved = lookAt(backup);
  if (!version && moved && stampOf(moved) === expected) return undefined;
  if (!version && !moved && (expected === null || work.publishedStamp !== undefined)) return undefined;
  if (!version || moved || stampOf(version) !== expected) throw checkpointInTheWay();
  return () => {
    try {
      if (!isStill(source, version) || lookAt(backup)) throw checkpointInTheWay();
      renameSync(source, backup);
      const now = lookAt(backup);
      if (!now || stampOf(now) !== expected) throw checkpointInTheWay();
    } catch {
      throw checkpointInTheWay();
    }
  };
}
