/*
 * Checks that an edit folder is plain enough to delete, and deletes it only if it still matches
 * what was seen. A caller keeps the result of `inspectReclaimCandidate` while it decides, then
 * hands it to `removeUnchangedEditFolder`, which inspects again and compares identities before it
 * unlinks anything.
 */
import { lstatSync, readdirSync, realpathSync, rmdirSync, type Stats, unlinkSync } from 'node:fs';
import path from 'node:path';
import { isCopyId, isPlainFileName } from '../records/editNames';
import { isGenuineEditFolder, sameEditPath } from '../records/editPaths';
import { isSameFileIdentity } from '../records/fileVersion';

/** A folder that holds one file or none. */
export interface ReclaimCandidate {
  folder: Stats;
  file?: Stats;
  name?: string;
}

/** None for a folder that is younger than `olderThan`, or that isn't as the client makes them. */
export function inspectReclaimCandidate(
  root: string,
  uuid: string,
  olderThan: number,
): ReclaimCandidate | undefined {
  if (!isCopyId(uuid) || !isGenuineEditFolder(root)) return undefined;
  const place = path.join(root, uuid);
  const realPlace = path.join(realpathSync(root), uuid);
  // An `olderThan` of infinity lets any age pass. The real path must equal the expected one, so a
  // link that leads elsewhere disqualifies the entry.
  const isOld = (entry: string, found: Stats) =>
    found.ino !== 0 &&
    found.mtimeMs < olderThan &&
    sameEditPath(realpathSync(entry), path.join(realPlace, path.relative(place, entry)));

  const folder = lstatSync(place);
  if (!folder.isDirectory() || !isOld(place, folder)) return undefined;
  const [name, ...more] = readdirSync(place);
  if (name === undefined) return { folder };
  if (more.length || !isPlainFileName(name)) return undefined;
  const entry = path.join(place, name);
  const file = lstatSync(entry);
  // A second hard link means that the file is also reachable under another name, so it stays.
  return file.isFile() && file.nlink === 1 && isOld(entry, file) ? { folder, file, name } : undefined;
}

/** Removes a folder that still is as it was seen. */
export function removeUnchangedEditFolder(
  root: string,
  uuid: string,
  olderThan: number,
  seen: ReclaimCandidate,
): boolean {
  const now = inspectReclaimCandidate(root, uuid, olderThan);
  if (!now || now.name !== seen.name || !isSameFileIdentity(now.folder, seen.folder)) return false;
  const place = path.join(root, uuid);
  if (now.file && now.name) {
    if (!seen.file || !isSameFileIdentity(now.file, seen.file)) return false;
    unlinkSync(path.join(place, now.name));
  }
  // Not recursive: if something has appeared in the folder meanwhile, this throws and the newcomer
  // survives.
  rmdirSync(place);
  return true;
}
