import {
  type BigIntStats,
  closeSync,
  constants,
  copyFileSync,
  fstatSync,
  linkSync,
  lstatSync,
  mkdtempSync,
  openSync,
  renameSync,
  rmdirSync,
  rmSync,
  unlinkSync,
  writeSync,
} from 'node:fs';
import path from 'node:path';
import type { FileContent } from '../hash/messages';
import type { TargetCapture } from '../types';

/** Puts finished files at their targets. Nothing that somebody else has put there is ever replaced. */

export interface Placement {
  /** The engine's own file; it loses this name. */
  file: string;
  /** By which it is known to be the engine's own. */
  inode: bigint;
  target: string;
  /** Further names that are of no use afterwards. */
  leftovers: string[];
  /** The only file that may be replaced. */
  original?: TargetCapture;
}

export interface Placed {
  inode: bigint;
  /** Where the replaced file lies now. */
  recoveryPath?: string;
  /** What was read back of the file while it was written. */
  content?: FileContent;
}

/** Folders beside a target that keep what was replaced there. */
export const recoveryPrefix = '.harbel-download-recovery-';

export function placeFile({ file, inode, target, leftovers, original }: Placement): Placed {
  if (find(file)?.ino !== inode) throw failure('ENOENT', 'the file that was being written is gone');
  const recoveryPath = original && find(target) ? replace(file, original) : placeNew(file, target);
  // The part file goes last: while it is there, its inode tells that the target is the same file.
  for (const name of [...leftovers, file]) remove(name);
  return { inode, recoveryPath };
}

/** Undoes `placeFile`, unless somebody has put another file at the target since. */
export function takeBack(target: string, placed: Placed): Placed {
  const { inode, recoveryPath } = placed;
  if (find(target)?.ino !== inode) return placed;
  if (recoveryPath) {
    renameSync(recoveryPath, target);
    rmdirSync(path.dirname(recoveryPath));
  } else unlinkSync(target);
  return placed;
}

/** Writes the file first. Nothing of it stays after a failure. */
export function writeAndPlace(file: string, target: string, content: Uint8Array[]): Placed {
  const fd = openSync(file, 'wx');
  try {
    for (const piece of content)
      for (let written = 0; written < piece.length; )
        written += writeSync(fd, piece, written, piece.length - written);
    const inode = fstatSync(fd, { bigint: true }).ino;
    placeNew(file, target);
    return { inode };
  } finally {
    closeSync(fd);
    remove(file);
  }
}

/** The folder that was made for a replaced file alone. */
export function recoveryFolder(recoveryPath: string): string {
  const folder = path.dirname(recoveryPath);
  if (!path.basename(folder).startsWith(recoveryPrefix)) throw failure('EINVAL', 'not a replaced file');
  return folder;
}

function placeNew(file: string, target: string): undefined {
  if (link(file, target)) return;
  closeSync(openSync(target, 'wx'));
  renameSync(file, target);
}

/** The name always has a file: first the original, then the new one. */
function replace(file: string, { path: target, version }: TargetCapture): string {
  if (!isSame(find(target), version, true)) throw changed();
  const folder = mkdtempSync(path.join(path.dirname(target), recoveryPrefix));
  const recoveryPath = path.join(folder, path.basename(target));
  try {
    const isLinked = link(target, recoveryPath);
    if (!isLinked) copyFileSync(target, recoveryPath, constants.COPYFILE_EXCL);
    const draft = path.join(folder, '.new');
    const ready = link(file, draft) ? draft : file;
    // A new name changes the time of the last change of state.
    if (!isSame(find(target), version, !isLinked)) throw changed();
    renameSync(ready, target);
    return recoveryPath;
  } catch (error) {
    rmSync(folder, { recursive: true, force: true });
    throw error;
  }
}

/** False where files can't have two names. */
function link(from: string, to: string): boolean {
  try {
    linkSync(from, to);
    return true;
  } catch (error) {
    if (['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS'].includes((error as NodeJS.ErrnoException).code!))
      return false;
    throw error;
  }
}

function isSame(
  found: BigIntStats | undefined,
  version: TargetCapture['version'],
  withState: boolean,
): boolean {
  return (
    found?.dev === version.dev &&
    found.ino === version.ino &&
    found.size === version.size &&
    found.mtimeNs === version.mtimeNs &&
    (!withState || found.ctimeNs === version.ctimeNs)
  );
}

/** A name that stays does less harm than a failure of what is whole. */
function remove(file: string): void {
  try {
    unlinkSync(file);
  } catch {}
}

const find = (file: string) => lstatSync(file, { bigint: true, throwIfNoEntry: false });

const changed = () => failure('EEXIST', 'the target has changed');

const failure = (code: string, message: string) => Object.assign(new Error(`${code}: ${message}`), { code });
