import { existsSync, renameSync } from 'node:fs';

/**
 * Moves a damaged SQLite file out of the way. Its log and index go along: without them the copy would lack the
 * latest writes, and the new file would inherit them.
 */
export function setAsideDatabase(path: string): void {
  const aside = `${path}.corrupt-${Date.now()}`;
  for (const ending of ['', '-wal', '-shm']) {
    if (existsSync(path + ending)) renameSync(path + ending, aside + ending);
  }
}
