import type { ArchiveFileList } from '../api/archives';

/** A file or folder of an archive. */
export interface ArchiveEntry {
  name: string;
  /** In the archive, as the service lists it. */
  path: string;
  isDir: boolean;
  size: number;
  /** Of folders. */
  children?: ArchiveEntry[];
}

const namesOf = (path: string) => path.split('/').filter(Boolean);

/** Puts each entry into its folder, or to the top where the list lacks that. */
export function buildCompressFileTree({ fileList, dirList }: ArchiveFileList): ArchiveEntry[] {
  const top: ArchiveEntry[] = [];
  const folders = new Map<string, ArchiveEntry[]>();
  const place = (names: string[], entry: ArchiveEntry) =>
    (folders.get(names.slice(0, -1).join('/')) ?? top).push(entry);

  // A folder has to be there before what lies in it.
  const dirs = dirList.map(({ dirPath: path }) => ({ path, names: namesOf(path) }));
  for (const { path, names } of dirs.toSorted((a, b) => a.names.length - b.names.length)) {
    const children: ArchiveEntry[] = [];
    place(names, { name: names.at(-1) ?? path, path, isDir: true, size: 0, children });
    folders.set(names.join('/'), children);
  }
  for (const { filePath: path, fileSize: size } of fileList) {
    const names = namesOf(path);
    place(names, { name: names.at(-1) ?? path, path, isDir: false, size });
  }
  return top;
}
