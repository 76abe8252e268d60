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
