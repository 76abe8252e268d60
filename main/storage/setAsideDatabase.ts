import { existsSync, renameSync } from 'node:fs';

/**
 * Moves a SQLite file that can't be opened out of the way. Its log and index go along: without them the copy would
 * lack the latest writes, and the new file would inherit them.
 */
export function setAsideDatabase(path: string, failure: unknown): void {
  // A full disk is no damage: when there is room again, the file must still be in its place.
  if (/^SQLITE_(FULL|IOERR)/.test(String(Object(failure).code))) throw failure;
  const aside = `${path}.corrupt-${Date.now()}`;
  for (const ending of ['', '-wal', '-shm']) {
    if (existsSync(path + ending)) renameSync(path + ending, aside + ending);
  }
}
