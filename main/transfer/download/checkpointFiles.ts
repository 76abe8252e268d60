import { type BigIntStats, lstatSync } from 'node:fs';
import path from 'node:path';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import { checkpointNames, type FileMark } from '../../../engine';
import { DownloadTargetError } from '../failures';
import type { CheckpointFile } from './DownloadRecord';
import { sameFileMark } from './fileMarks';

/** What the engine adds to a target's name for its data file, block table and header. */
export const checkpointEndings = Object.values(checkpointNames(''));

export const checkpointPaths = (directory: string, name: string): string[] =>
  checkpointEndings.map(ending => path.join(directory, name + ending));

export const checkpointPathsOf = ({ targetPath }: { targetPath: string }) =>
  checkpointPaths(path.dirname(targetPath), path.basename(targetPath));

/** None when nothing is there. A link is seen itself. */
export const lookAt = (file: string): BigIntStats | undefined =>
  lstatSync(file, { bigint: true, throwIfNoEntry: false });

/** One of them is enough. */
export function hasCheckpointFiles(directory: string, name: string, tolerateLongName = false): boolean {
  return checkpointPaths(directory, name).some(file => {
    try {
      return lookAt(file) !== undefined;
    } catch (error) {
      const isTooLong = (error as NodeJS.ErrnoException).code === 'ENAMETOOLONG';
      if (tolerateLongName && process.platform === 'darwin' && isTooLong) return false;
      throw error;
    }
  });
}

/** Those that are there. Throws when one is anything but an ordinary file. */
export function listCheckpointFiles(directory: string, name: string): CheckpointFile[] {
  return checkpointPaths(directory, name).flatMap(filePath => {
    const version = lookAt(filePath);
    if (!version) return [];
    if (!version.isFile() || version.ino === 0n) throw checkpointInTheWay();
    return { filePath, version };
  });
}

/** Nobody has touched any of them since they were looked at. */
export function filesUnchanged(files: CheckpointFile[] | undefined): boolean {
  try {
    return files?.every(({ filePath, version }) => isStill(filePath, version)) ?? false;
  } catch {
    return false;
  }
}

export function isStill(file: string, version: FileMark): boolean {
  const now = lookAt(file);
  return now?.isFile() === true && sameFileMark(version, now);
}

/** The user has to begin again by hand. */
export const checkpointLost = () =>
  new DownloadTargetError('checkpoint/lost', TransferErrorCode.TARGET_UNAVAILABLE);

/** The user has to move files away first. */
export const checkpointInTheWay = () =>
  new DownloadTargetError('checkpoint/in-the-way', TransferErrorCode.TARGET_UNAVAILABLE);

export const targetUnavailable = () =>
  new DownloadTargetError('target/unavailable', TransferErrorCode.TARGET_UNAVAILABLE);

export const targetChanged = () =>
  new DownloadTargetError('target/changed', TransferErrorCode.VERIFY_TARGET_CHANGED);

export const targetChangedInCheck = () =>
  new DownloadTargetError('check/changed', TransferErrorCode.VERIFY_TARGET_CHANGED);
