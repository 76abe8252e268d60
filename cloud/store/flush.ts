import { closeSync, fsync, openSync } from 'node:fs';
import { promisify } from 'node:util';

/** Once this has ended, what lies in the file outlives a loss of power. The file may be removed meanwhile. */
export async function flush(file: string): Promise<void> {
  const opened = openSync(file, 'r');
  try {
    await promisify(fsync)(opened);
  } finally {
    closeSync(opened);
  }
}
