import { mkdirSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { CannotStart } from '../CannotStart';
import { migrations } from './migrations';

/** Another process works on the folder. */
export class FolderInUseError extends Error {}

/**
 * Opens the cloud's database and keeps every other process out until it is closed, or this process has ended in
 * whatever way.
 */
export function openDatabase(folder: string): Database.Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const db = new Database(path.join(folder, 'cloud.db'), { timeout: 0 });
  try {
    db.pragma('locking_mode = EXCLUSIVE');
    db.pragma('journal_mode = WAL');
    db.exec('BEGIN IMMEDIATE; COMMIT');
  } catch (error) {
    db.close();
    if ((error as { code?: string }).code?.startsWith('SQLITE_BUSY')) throw new FolderInUseError(folder);
    throw error;
  }
  db.pragma('synchronous = NORMAL');
  // So many pages until everybody waits for the disk, about 32 MB. Most of them are changed again and again meanwhile.
  db.pragma('wal_autocheckpoint = 8000');
  // Else each change within another writes to a file how to take it back.
  db.pragma('temp_store = MEMORY');
  db.pragma('cache_size = -65536');
  db.function('lower_case', { deterministic: true }, text => String(text).toLowerCase());
  migrate(db);
  return db;
}

function migrate(db: Database.Database): void {
  const done = Number(db.pragma('user_version', { simple: true }));
  if (done > migrations.length)
    throw new CannotStart('A newer local cloud has written the data folder. Start that one.');
  for (const [at, script] of migrations.entries()) {
    if (at < done) continue;
    db.transaction(() => {
      db.exec(script);
      db.pragma(`user_version = ${at + 1}`);
    })();
  }
}
