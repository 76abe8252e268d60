import { Refusal } from '../refusal';
import { freeName } from '../store/freeName';
import type { NewNode } from '../store/NodeTable';
import { fittingName } from '../store/nodeName';
import type { Store } from '../store/Store';

export interface UnpackedFile {
  /** In the archive. */
  path: string;
  sha: string;
  size: number;
}

interface Place {
  uid: number;
  /** The folder's key. */
  target: string;
  right: 'add' | 'safe';
}

/** Puts all of it into the drive, or nothing. Folders merge with those that are there; taken names get a number. */
export function placeEntries(
  { uid, target, right }: Place,
  { folders, files }: { folders: string[]; files: UnpackedFile[] },
  store: Store,
): void {
  const { drive, nodes, rights, clock } = store;
  const created = clock.now();
  const keys = new Map([['', target]]);
  const folderAt = (path: string): string => {
    const known = keys.get(path);
    if (known) return known;
    const { above, name } = split(path);
    const parent = folderAt(above);
    const there = nodes.childNamed(parent, name);
    const free = there && !there.is_dir ? drive.freeName(parent, name, true) : name;
    const { key } = drive.createFolder(uid, parent, free, right);
    keys.set(path, key);
    return key;
  };
  store.whole(() => {
    const { uid: owner } = rights.folder(right, uid, target);
    if (files.reduce((sum, { size }) => sum + size, 0) > drive.freeSpace(owner)) throw new Refusal(1053);
    for (const path of folders) folderAt(path);
    const added = new Map<string, Map<string, Omit<NewNode, 'uid' | 'parent'>>>();
    for (const { path, sha, size } of files) {
      const { above, name } = split(path);
      const parent = folderAt(above);
      const siblings = added.get(parent) ?? new Map();
      added.set(parent, siblings);
      const free = freeName(
        name,
        false,
        other => siblings.has(other) || Boolean(nodes.childNamed(parent, other)),
      );
      siblings.set(free, { name: free, is_dir: 0, sha, size, created, modified: created });
    }
    for (const [parent, siblings] of added) drive.addAll(uid, parent, [...siblings.values()]);
  });
}

function split(path: string): { above: string; name: string } {
  const end = Math.max(0, path.lastIndexOf('/'));
  return { above: path.slice(0, end), name: fittingName(path.slice(end && end + 1)) };
}
