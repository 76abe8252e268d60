import type { Database, Statement } from 'better-sqlite3';
import { EmptiedLog } from './EmptiedLog';
import type { Row, StorageBackend, StorageChanges } from './StorageBackend';
import { TurnTransaction } from './TurnTransaction';

export class FileBackend implements StorageBackend {
  readonly inMemory = false;
  private readonly value: Statement<[string], string>;
  private readonly upsert: Statement<[string, string, number]>;
  private readonly addition: Statement<[string, string, number]>;
  private readonly deletion: Statement<[string]>;
  private readonly between: Statement<[string, string], Row>;
  private readonly all: Statement<[number, string], [key: string, value: string | null]>;
  private readonly metaValue: Statement<[string], string>;
  private readonly metaUpsert: Statement<[string, string]>;
  private readonly change: (changes: StorageChanges) => void;
  private readonly turn: TurnTransaction;
  private readonly log: EmptiedLog;

  constructor(private readonly db: Database) {
    try {
      db.pragma('journal_mode = WAL');
      db.pragma('synchronous = NORMAL');
      // What was deleted or replaced may have named files that are in the safe box by now.
      db.pragma('secure_delete = ON');
      if ((db.pragma('user_version', { simple: true }) as number) < 1) {
        db.exec(`
          CREATE TABLE IF NOT EXISTS kv (key TEXT PRIMARY KEY, value TEXT NOT NULL, updated_at INTEGER NOT NULL);
          CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
          PRAGMA user_version = 1;`);
      }
      this.value = db.prepare<[string], string>('SELECT value FROM kv WHERE key = ?').pluck();
      this.upsert = db.prepare(
        `INSERT INTO kv (key, value, updated_at) VALUES (?, ?, ?)
         ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
      );
      this.addition = db.prepare('INSERT OR IGNORE INTO kv (key, value, updated_at) VALUES (?, ?, ?)');
      this.deletion = db.prepare('DELETE FROM kv WHERE key = ?');
      this.between = db.prepare('SELECT key, value FROM kv WHERE key >= ? AND key < ?');
      this.all = db
        .prepare<[number, string], [key: string, value: string | null]>(
          'SELECT key, CASE WHEN octet_length(value) <= ? THEN value END FROM kv WHERE key NOT GLOB ?',
        )
        .raw();
      this.metaValue = db.prepare<[string], string>('SELECT value FROM meta WHERE key = ?').pluck();
      this.metaUpsert = db.prepare(
        'INSERT INTO meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      );
      this.change = db.transaction((changes: StorageChanges) => {
        const now = Date.now();
        for (const [key, value] of changes) {
          if (value === null) this.deletion.run(key);
          else this.upsert.run(key, value, now);
        }
      });
      this.turn = new TurnTransaction(db);
      this.log = new EmptiedLog(db);
    } catch (error) {
      db.close();
      throw error;
    }
  }

  get(key: string) {
    return this.value.get(key);
  }

  getMeta(key: string) {
    return this.metaValue.get(key);
  }

  setMeta(key: string, value: string) {
    this.turn.commit();
    this.metaUpsert.run(key, value);
    this.log.grows();
  }

  write(changes: StorageChanges) {
    this.turn.commit();
    this.change(changes);
    this.log.grows();
  }

  writeInTurn(changes: StorageChanges) {
    this.log.grows();
    return this.turn.add(() => this.change(changes));
  }

  addMissing(entries: [key: string, value: string][], meta: Row) {
    this.turn.commit();
    const now = Date.now();
    return this.db.transaction(() => {
      let added = 0;
      for (const [key, value] of entries) added += this.addition.run(key, value, now).changes;
      this.metaUpsert.run(meta.key, meta.value);
      return added;
    })();
  }

  overview(without: string, longest: number) {
    return this.all.all(longest, `${without}*`);
  }

  range(from: string, to: string) {
    return this.between.all(from, to);
  }

  close() {
    if (!this.db.open) return;
    this.log.stop();
    this.turn.commit();
    this.db.close();
  }
}
