import { fittingName } from '../store/nodeName';
import type { Store } from '../store/Store';

export interface UnpackedFile {
  /** In the archive. */
  path: string;
  sha: string;
  size: number;
}

interface Target {
  uid: number;
  /** The folder's key. */
  folder: string;
}

/** Puts all of it into the drive, or nothing. Folders merge with those that are there; taken names get a number. */
export function placeEntries(
  { uid, folder: target }: Target,
  { folders, files }: { folders: string[]; files: UnpackedFile[] },
  store: Store,
): void {
  const { drive, nodes } = store;
  const created = Date.now();
  const keys = new Map([['', target]]);
  const folderAt = (path: string): string => {
    const known = keys.get(path);
    if (known) return known;
    const { above, name } = split(path);
    const parent = folderAt(above);
    const there = nodes.childNamed(parent, name);
    const free = there && !there.is_dir ? drive.freeName(parent, name, true) : name;
    const { key } = drive.createFolder(uid, parent, free);
    keys.set(path, key);
    return key;
  };
  store.whole(() => {
    for (const path of folders) folderAt(path);
    for (const { path, sha, size } of files) {
      const { above, name } = split(path);
      const parent = folderAt(above);
      const free = drive.freeName(parent, name, false);
      drive.place(uid, { parent, name: free, sha, size, replaces: 0, created });
    }
  });
}

function split(path: string): { above: string; name: string } {
  const end = Math.max(0, path.lastIndexOf('/'));
  return { above: path.slice(0, end), name: fittingName(path.slice(end && end + 1)) };
}
