import { numberedName } from '../store/freeName';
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
 * is unpacked into. Of several with one name the first has it, unless a folder does; the others get a number.
 */
export function listedEntries(stored: readonly StoredEntry[]): ListedEntry[] {
  const listed = new Map<string, ListedEntry>();
  const addFolder = (path: string): void => {
    if (!path || listed.has(path)) return;
    addFolder(split(path).above);
    listed.set(path, { path, isDir: true, size: 0, isEncrypted: false });
  };
  const files: ListedEntry[] = [];
  stored.forEach(({ name, isDir, isLink, size, isEncrypted }, place) => {
    const path = isLink ? undefined : pathWithin(name);
    if (!path) return;
    addFolder(isDir ? path : split(path).above);
    if (!isDir) files.push({ path, isDir, size, isEncrypted, place });
  });

  const doubles = files.filter(file => {
    if (listed.has(file.path)) return true;
    listed.set(file.path, file);
    return false;
  });
  const numbers = new Map<string, number>();
  for (const file of doubles) {
    const { above, name } = split(file.path);
    let number = numbers.get(file.path) ?? 0;
    let path: string;
    do path = (above && `${above}/`) + numberedName(name, false, ++number);
    while (listed.has(path));
    numbers.set(file.path, number);
    listed.set(path, { ...file, path });
  }
  return [...listed.values()];
}

function split(path: string): { above: string; name: string } {
  const end = path.lastIndexOf('/');
  return { above: path.slice(0, Math.max(0, end)), name: path.slice(end + 1) };
}

/** Nothing for a path that leads out of the archive's folder. */
function pathWithin(name: string): string | undefined {
  const names = name.split(/[\\/]/);
  if (names[0] === '' || /^[a-z]:[\\/]/i.test(name) || names.includes('..')) return undefined;
  return names.filter(part => part && part !== '.').join('/');
}
