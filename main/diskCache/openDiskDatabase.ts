import { createMainLogger } from '../log/logger';
import { setAsideDatabase, willPass } from '../storage/databaseFiles';
import { DiskDatabase } from './DiskDatabase';

const log = createMainLogger('disk-cache');

/**
 * Opens the cache. It can always be filled again, so a damaged file makes way for a new one, and without any file
 * the listings live in memory for the rest of the run.
 */
export function openDiskDatabase(path: string): DiskDatabase {
  try {
    return new DiskDatabase(path);
  } catch (error) {
    log.error('[DiskDatabase] open failed, starting with an empty cache:', error);
    try {
      if (willPass(error, path)) throw error;
      setAsideDatabase(path);
      return new DiskDatabase(path);
    } catch {
      return new DiskDatabase(':memory:');
    }
  }
}
