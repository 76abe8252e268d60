import { rmSync } from 'node:fs';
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

  /** Closes the database and deletes its files. */
  discard(): void {
    this.close();
    for (const ending of ['', '-wal', '-shm']) rmSync(this.path + ending, { force: true });
  }
}
