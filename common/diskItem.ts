/** A file or folder of the drive. */
export interface DiskItem {
  key: string;
  /** The folder that holds it. */
  parentKey: string;
  grandParentKey?: string;
  name: string;
  isDir: boolean;
  /** In bytes; of a folder all that it contains. */
  size: number;
  /** Milliseconds since 1970. */
  modifyTime: number;
  fileType?: string;
  thumbUrl?: string;
  /** The folder's link for collecting files from others. */
  inboxKey?: string;
  subDirCount?: number;
  sha?: string;
}
