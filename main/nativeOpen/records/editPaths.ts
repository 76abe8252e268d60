import { lstatSync, readdirSync, realpathSync } from 'node:fs';
import path from 'node:path';
import { isCopyId, isPlainFileName } from './editNames';

const isWindows = process.platform === 'win32';

/** Two paths with one key are the same. */
export const editPathKey = (file: string): string => {
  const resolved = path.resolve(file);
  return isWindows ? resolved.toLowerCase() : resolved;
};

export const sameEditPath = (a: string | undefined, b: string | undefined): boolean =>
  Boolean(a && b) && editPathKey(a!) === editPathKey(b!);

/** Links don't count, here and below: they could lead anywhere. */
export const isRealFolder = (file: string): boolean => look(file)?.isDirectory() ?? false;
export const isRealFile = (file: string): boolean => look(file)?.isFile() ?? false;

function look(file: string) {
  try {
    return lstatSync(file, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

/** The names in a folder of records. Throws unless it is a real one or missing. */
export function listEditMetadataDir(folder: string): string[] {
  const found = lstatSync(folder, { throwIfNoEntry: false });
  if (!found) return [];
  if (!found.isDirectory()) throw new Error('Invalid edit metadata directory');
  return readdirSync(folder);
}

/** The file of a work folder or a snapshot, unless a link lies on the way or the name leads out of it. */
export function resolveEditFile(root: string, uuid: string, name: string): string | undefined {
  if (!isCopyId(uuid) || !isPlainFileName(name)) return undefined;
  const folder = path.join(root, uuid);
  const file = path.join(folder, name);
  if (![path.dirname(root), root, folder].every(isRealFolder) || !isRealFile(file)) return undefined;
  try {
    const expected = path.join(realpathSync(root), uuid, name);
    return sameEditPath(realpathSync(file), expected) ? file : undefined;
  } catch {
    return undefined;
  }
}

/** Neither the folder nor the one above it is a link. */
export function isGenuineEditFolder(folder: string): boolean {
  const parent = path.dirname(folder);
  if (!isRealFolder(parent) || !isRealFolder(folder)) return false;
  try {
    const above = realpathSync(path.dirname(parent));
    return sameEditPath(realpathSync(folder), path.join(above, path.basename(parent), path.basename(folder)));
  } catch {
    return false;
  }
}
