import type { DiskItem } from './diskItem';

/** What a page asks the host's directory cache to do with a folder that it knows at some revision. */
export type DirectoryUpdate =
  { action: 'clear' } | { action: 'delta'; upserts: DiskItem[]; deletes: string[] };

/** Some items of a cached listing; the next ones follow at the cursor, while the revision stands. */
export interface DirectoryPage {
  items: DiskItem[];
  nextCursor: number | null;
  revision: number;
}

export interface DirectoryHead extends DirectoryPage {
  total: number;
}

/** A new listing of a folder is handed over in parts; readers see it once it is published. */
export type SnapshotRequest =
  | { action: 'begin'; dirKey: string; revision: number }
  | { action: 'append'; token: string; items: DiskItem[] }
  | { action: 'publish' | 'discard'; token: string };
