import { sanitizeEditFileName } from '../../../common/fileNames';
import { isWindowsStylePath } from './localPaths';

/** Saved edits wait for their upload as …/editBackup/(user)/(copy id)/(name). */
interface BackupPath {
  root: string;
  copyId: string;
  name: string;
}

const isCopyId = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/;

/** Nothing for a path that is relative or leads elsewhere by its dots. */
function readBackupPath(path: string, isWindows: boolean): BackupPath | undefined {
  const plain = isWindows ? path.replaceAll('\\', '/') : path;
  const isAbsolute = isWindows ? /^([a-z]:|\/\/[^/]+\/[^/]+)\//i.test(plain) : plain.startsWith('/');
  const parts = plain.split('/');
  if (!isAbsolute || plain.includes('\0') || parts.includes('.') || parts.includes('..')) return undefined;
  const [copyId, name] = parts.splice(-2);
  return copyId && name ? { root: parts.join('/'), copyId, name } : undefined;
}

/** The folder with the user's saved edits, when the path is that of this copy of the file. */
export function nativeEditBackupRoot(
  path: string | undefined,
  copyId: string | undefined,
  fileName: string,
  isWindows = isWindowsStylePath(path ?? ''),
): string | undefined {
  const read = path && copyId && isCopyId.test(copyId) ? readBackupPath(path, isWindows) : undefined;
  if (read?.copyId !== copyId || !fileName) return undefined;
  const isNamed = read?.name === fileName || read?.name === sanitizeEditFileName(fileName, isWindows);
  return isNamed && /\/editBackup\/[^/]+$/.test(read.root) ? read.root : undefined;
}

/** Whether two paths are saved edits of the same file, and the second has this copy id if one is given. */
export function areBackupsOfOneFile(path: string, other: string, otherCopyId?: string): boolean {
  const isWindows = isWindowsStylePath(path);
  const [one, two] = [readBackupPath(path, isWindows), readBackupPath(other, isWindows)];
  return (
    one !== undefined &&
    one.root === two?.root &&
    one.name === two.name &&
    (otherCopyId === undefined || two.copyId === otherCopyId)
  );
}
