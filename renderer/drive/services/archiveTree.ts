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

/** Puts each entry into its folder, or to the top where the list lacks that. */
export function buildCompressFileTree({ fileList, dirList }: ArchiveFileList): ArchiveEntry[] {
  const top: ArchiveEntry[] = [];
  const folders = new Map<string, ArchiveEntry[]>();
  const place = (path: string, clean: string, size: number, children?: ArchiveEntry[]) => {
    const end = clean.lastIndexOf('/');
    const siblings = end < 0 ? top : (folders.get(clean.slice(0, end)) ?? top);
    siblings.push({
      name: clean.slice(end + 1) || path,
      path,
      isDir: children !== undefined,
      size,
      children,
    });
  };

  // A folder has to be there before what lies in it, which has a longer path.
  const dirs = dirList.map(({ dirPath: path }) => ({ path, clean: cleaned(path) }));
  for (const { path, clean } of dirs.toSorted((a, b) => a.clean.length - b.clean.length)) {
    const children: ArchiveEntry[] = [];
    place(path, clean, 0, children);
    folders.set(clean, children);
  }
  for (const { filePath, fileSize } of fileList) place(filePath, cleaned(filePath), fileSize);
  return top;
}

/** Without the empty names that some archives have. */
const cleaned = (path: string) =>
  /^\/|\/\/|\/$/.test(path) ? path.split('/').filter(Boolean).join('/') : path;
