import { createMainLogger } from '../log/logger';
import { deleteDatabase, isDamage } from '../storage/databaseFiles';
import type { DiskDatabase } from './DiskDatabase';
import { openDiskDatabase } from './openDiskDatabase';

const log = createMainLogger('main');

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

  /** Forgets the folders of the account that has ended. */
  reset(): void {
    if (!this.database) return;
    try {
      this.database.resetDiskCache();
      log.info('[startAccountSwitch] SQLite 磁盘缓存已清空');
    } catch (error) {
      log.error('[startAccountSwitch] 清空 SQLite 缓存失败:', error);
    }
  }

  /** Closes the database and deletes its files. */
  discard(): void {
    this.close();
    deleteDatabase(this.path);
  }

  /** Damage in the middle of the file shows only when somebody reads there. Then the cache begins anew. */
  healAfter(failure: unknown): void {
    if (!isDamage(failure)) return;
    this.discard();
    this.open();
  }
}
