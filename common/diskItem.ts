export const unknownSize = -1;

/** A file or folder of the drive. */
export interface DiskItem {
  key: string;
  /** The folder that holds it. */
  parentKey: string;
  grandParentKey?: string;
  name: string;
  isDir: boolean;
  /** In bytes; of a folder all that it contains. Below 0 while nobody has told it: only 0 is an empty file. */
  size: number;
  /** Milliseconds since 1970. */
  modifyTime: number;
  fileType?: string;
  thumbUrl?: string;
  /** The folder's link for collecting files from others. */
  inboxKey?: string;
  subDirCount?: number;
  sha?: string;
  /** Of a file: goes up with each new content. */
  version?: number;
}

/** For sums of files: a folder's own are counted by themselves, and a size that nobody has told counts as nothing. */
export const bytesOf = ({ isDir, size }: Pick<DiskItem, 'isDir' | 'size'>): number =>
  isDir ? 0 : Math.max(0, size);
