import type { FailureReason } from './hostFailure';

/** What lies under a local path that a person picked for an upload. */
export interface FolderExpansion {
  files: ExpandedFile[];
  /** Relative paths, the picked folder's own name first, then deeper and deeper. */
  dirs: string[];
  isDirectory: boolean;
  /** Of a single file. */
  fileSize?: number;
  /** When a file in it has last changed or come there, in milliseconds since 1970. */
  changedAt?: number;
  /** Entries that can't be uploaded, when there are any. */
  entryErrors?: EntryError[];
  /** Why the whole path can't be uploaded. */
  errorMessage?: string;
  failure?: FailureReason;
}

export interface ExpandedFile {
  absolutePath: string;
  /** From the picked folder's parent on, always with "/". */
  relativePath: string;
  size: number;
}

export interface EntryError {
  absolutePath: string;
  relativePath: string;
  /** In Chinese, or the system's own words. */
  errorMessage: string;
  /** For people; nothing where only the system has words. */
  failure?: FailureReason;
  /** It leads to a folder, which is uploaded only when that is asked for by itself. */
  isFolderLink?: boolean;
}
