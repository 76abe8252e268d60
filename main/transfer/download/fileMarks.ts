import type { BigIntStats } from 'node:fs';
import type { FileMark } from '../../../engine';

/** A handle on Windows may know neither device nor inode. */
export function sameFileMark(a: FileMark, b: FileMark, mode: 'path' | 'handle' = 'path'): boolean {
  const isLax = mode === 'handle' && process.platform === 'win32';
  return (
    (a.dev === b.dev || (isLax && b.dev === 0n)) &&
    (a.ino === b.ino || (isLax && b.ino === 0n)) &&
    a.size === b.size &&
    a.mtimeNs === b.mtimeNs &&
    a.ctimeNs === b.ctimeNs
  );
}

/** Says that it is the same file, whatever is in it. None for what can't be told apart. */
export const fileStamp = (version: BigIntStats): string | undefined =>
  version.isFile() ? stampOf(version) : undefined;

/** Says that it is the same file with the same content. */
export function fullFileStamp(version: BigIntStats): string | undefined {
  const stamp = fileStamp(version);
  return stamp && `${stamp}:${version.size}:${version.mtimeNs}`;
}

export const folderStamp = (version: BigIntStats): string | undefined =>
  version.isDirectory() ? stampOf(version) : undefined;

/** Some drives don't tell when something was made: that stands as 0. */
function stampOf({ dev, ino, birthtimeNs }: BigIntStats): string | undefined {
  if (ino === 0n) return undefined;
  return `${process.platform === 'win32' ? dev : 0}:${ino}:${birthtimeNs}`;
}
