import { createMainLogger } from '../log/logger';
import { AppStorageDatabase } from './AppStorageDatabase';

const log = createMainLogger('app-storage');

/** Holds the one open key/value store of the pages. */
export class AppStorage {
  /** Null before it is opened and after it is closed. */
  database: AppStorageDatabase | null = null;

  constructor(private readonly userData: string) {}

  open(): void {
    const path = AppStorageDatabase.defaultPath(this.userData);
    this.database = new AppStorageDatabase(path, (message, error) => log.error(message, error));
    log.info(`[app-storage] ready${this.database.inMemory ? '（内存降级）' : ''}`);
  }

  close(): void {
    this.database?.close();
    this.database = null;
  }
}
