import Database, { type Statement } from 'better-sqlite3';
import { setAsideDatabase } from './setAsideDatabase';

type Row = { key: string; value: string };
export type StorageChanges = [key: string, value: string | null][];

/** Where the entries lie: in the file, or in memory when no file can be had. */
interface Backend {
  readonly inMemory: boolean;
  get(key: string): string | undefined;
  getMeta(key: string): string | undefined;
  setMeta(key: string, value: string): void;
  /** All of them or none. */
  write(changes: StorageChanges): void;
  /** Adds what isn't there yet and notes the origin, in one step. Answers how many were added. */
  addMissing(entries: [key: string, value: string][], meta: Row): number;
  range(from: string, to: string): Row[];
  clearAll(): void;
  close(): void;
}

type Report = (message: string, error: unknown) => void;

const rebuiltMark = 'rebuilt_storage';
const importedMark = (origin: string) => `legacy_localstorage_imported:${origin}`;

/**
 * The key/value store that backs the pages' storage. A damaged file is set aside and a new one made; when that fails
 * too, the entries live in memory for the rest of the run.
 */
export class AppStorageDatabase {
  /** The first opening failed in this run. */
  readonly rebuilt: boolean = false;
  private readonly backend: Backend;

  static defaultPath(userData: string): string {
    return `${userData}/app-storage.db`;
  }

  constructor(path: string, report: Report = () => {}, open: (path: string) => Database.Database = openFile) {
    try {
      this.backend = new FileBackend(open(path));
    } catch (error) {
      report('[AppStorageDatabase] 打开失败，尝试重建', error);
      this.rebuilt = true;
      this.backend = rebuild(path, error, report, open);
    }
  }

  get inMemory(): boolean {
    return this.backend.inMemory;
  }

  get(key: string): string | undefined {
    return this.backend.get(key);
  }

  set(key: string, value: string): void {
    this.backend.write([[key, value]]);
  }

  remove(key: string): void {
    this.backend.write([[key, null]]);
  }

  writeBatch(changes: StorageChanges): void {
    this.backend.write(changes);
  }

  getMeta(key: string): string | undefined {
    return this.backend.getMeta(key);
  }

  setMeta(key: string, value: string): void {
    this.backend.setMeta(key, value);
  }

  /** An account's task lists, or nothing when the store may not hold the complete lists. */
  readTransferFamily(mainKey: string, origins: string[]): Map<string, string> | undefined {
    if (this.inMemory || this.rebuilt || this.getMeta(rebuiltMark)) return undefined;
    if (!origins.some(origin => this.isLegacyImported(origin))) return undefined;
    const rows = new Map(
      this.backend.range(`${mainKey}:a`, `${mainKey}:b`).map(({ key, value }) => [key, value]),
    );
    const main = this.get(mainKey);
    return main === undefined ? undefined : rows.set(mainKey, main);
  }

  isLegacyImported(origin: string): boolean {
    return this.getMeta(importedMark(origin)) !== undefined;
  }

  importLegacy(origin: string, entries: [key: string, value: string][]): number {
    if (this.isLegacyImported(origin)) return 0;
    return this.backend.addMissing(entries, { key: importedMark(origin), value: String(Date.now()) });
  }

  clearAll(): void {
    this.backend.clearAll();
  }

  close(): void {
    this.backend.close();
  }
}

const openFile = (path: string) => new Database(path);

function rebuild(
  path: string,
  failure: unknown,
  report: Report,
  open: (path: string) => Database.Database,
): Backend {
  let backend: Backend;
  try {
    setAsideDatabase(path, failure);
    backend = new FileBackend(open(path));
  } catch (error) {
    report('[AppStorageDatabase] 重建失败，降级为内存存储（本次运行数据不落盘）', error);
    return new MemoryBackend();
  }
  try {
    backend.setMeta(rebuiltMark, '1');
  } catch (error) {
    report('[AppStorageDatabase] 无法记录数据库重建标记', error);
  }
  return backend;
}

class FileBackend implements Backend {
  readonly inMemory = false;
  private readonly value: Statement<[string], string>;
  private readonly upsert: Statement<[string, string, number]>;
  private readonly addition: Statement<[string, string, number]>;
  private readonly deletion: Statement<[string]>;
  private readonly between: Statement<[string, string], Row>;
  private readonly metaValue: Statement<[string], string>;
  private readonly metaUpsert: Statement<[string, string]>;

  constructor(private readonly db: Database.Database) {
    try {
      db.pragma('journal_mode = WAL');
      db.pragma('synchronous = NORMAL');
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
      this.metaValue = db.prepare<[string], string>('SELECT value FROM meta WHERE key = ?').pluck();
      this.metaUpsert = db.prepare(
        'INSERT INTO meta (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      );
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
    this.metaUpsert.run(key, value);
  }

  write(changes: StorageChanges) {
    const now = Date.now();
    this.db.transaction(() => {
      for (const [key, value] of changes) {
        if (value === null) this.deletion.run(key);
        else this.upsert.run(key, value, now);
      }
    })();
  }

  addMissing(entries: [key: string, value: string][], meta: Row) {
    const now = Date.now();
    return this.db.transaction(() => {
      let added = 0;
      for (const [key, value] of entries) added += this.addition.run(key, value, now).changes;
      this.setMeta(meta.key, meta.value);
      return added;
    })();
  }

  range(from: string, to: string) {
    return this.between.all(from, to);
  }

  clearAll() {
    this.db.exec('BEGIN; DELETE FROM kv; DELETE FROM meta; COMMIT');
  }

  close() {
    if (this.db.open) this.db.close();
  }
}

class MemoryBackend implements Backend {
  readonly inMemory = true;
  private readonly entries = new Map<string, string>();
  private readonly meta = new Map<string, string>();

  get(key: string) {
    return this.entries.get(key);
  }

  getMeta(key: string) {
    return this.meta.get(key);
  }

  setMeta(key: string, value: string) {
    this.meta.set(key, value);
  }

  write(changes: StorageChanges) {
    for (const [key, value] of changes) {
      if (value === null) this.entries.delete(key);
      else this.entries.set(key, value);
    }
  }

  addMissing(entries: [key: string, value: string][], meta: Row) {
    const missing = entries.filter(([key]) => !this.entries.has(key));
    this.write(missing);
    this.setMeta(meta.key, meta.value);
    return missing.length;
  }

  range() {
    return [];
  }

  clearAll() {
    this.entries.clear();
    this.meta.clear();
  }

  close() {}
}
