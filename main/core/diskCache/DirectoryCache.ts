import type { DiskDatabase } from './DiskDatabase';
import { openDiskDatabase } from './openDiskDatabase';

/** Holds the one open database of the directory cache. */
export class DirectoryCache {
  /** Null before it is opened and after it is closed. */
  database: DiskDatabase | null = null;

  constructor(private readonly path: string) {}

  open(): void {
    this.database = openDiskDatabase(this.path);
  }

  close(): void {
    this.database?.close();
    this.database = null;
  }
}
