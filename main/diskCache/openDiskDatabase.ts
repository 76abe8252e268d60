import { createMainLogger } from '../log/logger';
import { setAsideDatabase } from '../storage/setAsideDatabase';
import { DiskDatabase } from './DiskDatabase';

const log = createMainLogger('disk-cache');

/** Opens the cache. It can always be filled again, so a damaged file makes way for a new one, once. */
export function openDiskDatabase(path: string): DiskDatabase {
  try {
    return new DiskDatabase(path);
  } catch (error) {
    log.error('[DiskDatabase] open failed, starting with an empty cache:', error);
    setAsideDatabase(path, error);
    return new DiskDatabase(path);
  }
}
