import type { ArchiveEntry } from '../drive/services/archiveTree';

/** A folder of an archive on the way to the open one. The top has an empty path. */
export interface ArchiveCrumb {
  name: string;
  path: string;
}

const nothing: ArchiveEntry[] = [];

/** What lies in the folder that the crumbs lead to. */
export function entriesAt(tree: ArchiveEntry[], crumbs: readonly ArchiveCrumb[]): ArchiveEntry[] {
  let level = tree;
  for (const { path } of crumbs.slice(1)) {
    level = level.find(entry => entry.isDir && entry.path === path)?.children ?? nothing;
  }
  return level;
}

/** The paths of all files, with those in the folders. */
export function filesBelow(entries: readonly ArchiveEntry[]): string[] {
  const paths: string[] = [];
  const add = ({ path, isDir, children = nothing }: ArchiveEntry) => {
    if (isDir) children.forEach(add);
    else paths.push(path);
  };
  entries.forEach(add);
  return paths;
}

/** What is unpacked when these are selected: all when nothing is, but nothing when there are only empty folders. */
export function pathsToUnpack(selected: readonly ArchiveEntry[]): string[] | undefined {
  const paths = filesBelow(selected);
  return selected.length > 0 && paths.length === 0 ? undefined : paths;
}
