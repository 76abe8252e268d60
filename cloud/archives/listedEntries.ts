import type { StoredEntry } from './Archive';

/** What people see of an archive, and can unpack. */
export interface ListedEntry {
  /** With "/" between the names. */
  path: string;
  isDir: boolean;
  size: number;
  isEncrypted: boolean;
  /** Among the entries of the archive, which may lack a folder. */
  place?: number;
}

/**
 * All files with the folders above them. Links are left out, and whatever would lie outside the folder that the archive
 * is unpacked into.
 */
export function listedEntries(stored: readonly StoredEntry[]): ListedEntry[] {
  const listed = new Map<string, ListedEntry>();
  const addFolder = (path: string): void => {
    if (!path || listed.get(path)?.isDir) return;
    addFolder(path.slice(0, Math.max(0, path.lastIndexOf('/'))));
    listed.set(path, { path, isDir: true, size: 0, isEncrypted: false });
  };
  stored.forEach(({ name, isDir, isLink, size, isEncrypted }, place) => {
    const path = isLink ? undefined : pathWithin(name);
    if (!path) return;
    addFolder(isDir ? path : path.slice(0, Math.max(0, path.lastIndexOf('/'))));
    if (!isDir && !listed.get(path)?.isDir) listed.set(path, { path, isDir, size, isEncrypted, place });
  });
  return [...listed.values()];
}

/** Nothing for a path that leads out of the archive's folder. */
function pathWithin(name: string): string | undefined {
  const names = name.split(/[\\/]/);
  if (names[0] === '' || /^[a-z]:[\\/]/i.test(name) || names.includes('..')) return undefined;
  return names.filter(part => part && part !== '.').join('/');
}
