import { type BigIntStats, constants } from 'node:fs';
import { open } from 'node:fs/promises';
import path from 'node:path';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';
import { hasCheckpointFiles, lookAt, targetUnavailable } from './checkpointFiles';
import { sameFileMark } from './fileMarks';
import { assertDestinationMounted } from './recordedDestination';
import type { SavedFileCheck } from './SavedFileCheck';

interface EmptyTarget {
  filename: string;
  targetPath: string;
  /** May be emptied. */
  previousFile?: BigIntStats;
  /** Of the download that was there before: true once its files are free. */
  cleanup?: Promise<boolean>;
}

/** Fills a target that nobody else can have meanwhile. Answers its path. */
export async function writeEmptyFile(
  { targetPath, filename, previousFile, cleanup }: EmptyTarget,
  isResumed: boolean,
  fileCheck: SavedFileCheck,
): Promise<string> {
  if ((await cleanup) === false) throw targetUnavailable();
  const directory = path.dirname(targetPath);
  assertDestinationMounted(directory);
  if (!isResumed && hasCheckpointFiles(directory, filename, true)) throw targetUnavailable();
  const isThere = previousFile?.size === 0n || (isResumed && lookAt(targetPath));
  if (!isThere) await makeEmpty(targetPath, previousFile);
  await fileCheck.check(targetPath, { size: 0 });
  return targetPath;
}

async function makeEmpty(file: string, previousFile: BigIntStats | undefined): Promise<void> {
  const handle = await open(file, previousFile ? constants.O_RDWR | (constants.O_NOFOLLOW ?? 0) : 'wx');
  try {
    if (!previousFile) return;
    const opened = await handle.stat({ bigint: true });
    if (!opened.isFile() || !sameFileMark(previousFile, opened, 'handle')) {
      throw new DownloadTargetError('check/file-changed', TransferErrorCode.VERIFY_TARGET_CHANGED);
    }
    await handle.truncate(0);
  } finally {
    await handle.close();
  }
}
