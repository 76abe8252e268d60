import type { Database, Statement } from 'better-sqlite3';
import type { DiskItem } from '../../common/diskItem';

/** The rows of one partition: a folder's listing, or a listing that is being written. */
type StorageKey = string;

interface Row {
  rowid: number;
  key: string;
  parent_key: string;
  name: string;
  is_dir: number;
  size: number;
  modify_time: number;
  file_type: string | null;
  thumb_url: string | null;
  inbox_key: string | null;
}

type Found = Omit<DiskItem, 'thumbUrl' | 'inboxKey'>;

const columns = 'rowid, key, parent_key, name, is_dir, size, modify_time, file_type, thumb_url, inbox_key';

/**
 * The items of all listings, with the index on their names. The index has no copy of the names and no triggers: each
 * change first hands it the row's old values. One forgotten, and it gives wrong hits without any error.
 *
 * A partition's order is that of its row ids. VACUUM may renumber them: never run it on this file.
 */
export class DiskItemTable {
  private readonly find: Statement<[StorageKey, string], { rowid: number; name: string }>;
  private readonly insert: Statement<unknown[]>;
  private readonly update: Statement<unknown[]>;
  private readonly index: Statement<[number | bigint, string, string, StorageKey]>;
  private readonly unindex: Statement<[number, string, string, StorageKey]>;
  private readonly unindexKeys: Statement<[StorageKey, string]>;
  private readonly deleteKeys: Statement<[StorageKey, string]>;
  private readonly unindexFirst: Statement<[StorageKey, number]>;
  private readonly deleteFirst: Statement<[StorageKey, number]>;
  private readonly countRows: Statement<[StorageKey], number>;
  private readonly anyThumb: Statement<[StorageKey], number>;
  private readonly after: Statement<[StorageKey, number, number], Row>;
  private readonly folders: Statement<[StorageKey], Row>;
  private readonly hits: Statement<[string, number], Row>;

  constructor(private readonly db: Database) {
    this.find = db.prepare('SELECT rowid, name FROM disk_items WHERE dir_key = ? AND key = ?');
    this.insert = db.prepare(
      `INSERT INTO disk_items
         (parent_key, name, is_dir, size, modify_time, file_type, thumb_url, inbox_key, dir_key, key)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (dir_key, key) DO NOTHING`,
    );
    this.update = db.prepare(
      `UPDATE disk_items
       SET parent_key = ?, name = ?, is_dir = ?, size = ?, modify_time = ?, file_type = ?, thumb_url = ?, inbox_key = ?
       WHERE rowid = ?`,
    );
    this.index = db.prepare('INSERT INTO disk_items_fts (rowid, name, key, dir_key) VALUES (?, ?, ?, ?)');
    this.unindex = db.prepare(
      "INSERT INTO disk_items_fts (disk_items_fts, rowid, name, key, dir_key) VALUES ('delete', ?, ?, ?, ?)",
    );
    const unindexRows = `INSERT INTO disk_items_fts (disk_items_fts, rowid, name, key, dir_key)
       SELECT 'delete', rowid, name, key, dir_key FROM disk_items WHERE`;
    // A list of keys is one value: SQLite takes 32,766 of them at most.
    const someKeys = 'dir_key = ? AND key IN (SELECT value FROM json_each(?))';
    this.unindexKeys = db.prepare(`${unindexRows} ${someKeys}`);
    this.deleteKeys = db.prepare(`DELETE FROM disk_items WHERE ${someKeys}`);
    const firstRows = 'rowid IN (SELECT rowid FROM disk_items WHERE dir_key = ? ORDER BY rowid LIMIT ?)';
    this.unindexFirst = db.prepare(`${unindexRows} ${firstRows}`);
    this.deleteFirst = db.prepare(`DELETE FROM disk_items WHERE ${firstRows}`);
    this.countRows = db
      .prepare<[StorageKey], number>('SELECT count(*) FROM disk_items WHERE dir_key = ?')
      .pluck();
    this.anyThumb = db
      .prepare<[StorageKey], number>(
        'SELECT 1 FROM disk_items WHERE dir_key = ? AND thumb_url IS NOT NULL LIMIT 1',
      )
      .pluck();
    this.after = db.prepare(
      `SELECT ${columns} FROM disk_items WHERE dir_key = ? AND rowid > ? ORDER BY rowid LIMIT ?`,
    );
    this.folders = db.prepare(
      `SELECT ${columns} FROM disk_items WHERE dir_key = ? AND is_dir = 1 ORDER BY rowid`,
    );
    this.hits = db.prepare(
      `SELECT ${columns
        .split(', ')
        .map(column => `disk_items.${column}`)
        .join(', ')}
       FROM disk_items_fts JOIN disk_items ON disk_items.rowid = disk_items_fts.rowid
       WHERE disk_items_fts MATCH ?
         AND disk_items.dir_key NOT IN (SELECT storage_key FROM disk_cache_retired)
         AND disk_items.dir_key NOT IN (SELECT storage_key FROM disk_cache_heads WHERE complete = 0)
       LIMIT ?`,
    );
  }

  /** Items that are there already stay in their place. */
  write(partition: StorageKey, items: readonly DiskItem[]): void {
    this.db.transaction(() => {
      // Most items are new. INSERT … ON CONFLICT DO UPDATE … RETURNING takes three times as long.
      for (const item of items) {
        // Bound one by one: a list of values spread twice costs a quarter of the whole.
        const { key, parentKey, name } = item;
        const isDir = item.isDir ? 1 : 0;
        const size = item.size ?? 0;
        const time = item.modifyTime ?? 0;
        const type = item.fileType ?? null;
        const thumb = item.thumbUrl ?? null;
        const inbox = item.inboxKey ?? null;
        const { changes, lastInsertRowid } = this.insert.run(
          parentKey,
          name,
          isDir,
          size,
          time,
          type,
          thumb,
          inbox,
          partition,
          key,
        );
        if (changes) {
          this.index.run(lastInsertRowid, name, key, partition);
          continue;
        }
        const old = this.find.get(partition, key)!;
        const renamed = old.name !== name;
        if (renamed) this.unindex.run(old.rowid, old.name, key, partition);
        this.update.run(parentKey, name, isDir, size, time, type, thumb, inbox, old.rowid);
        if (renamed) this.index.run(old.rowid, name, key, partition);
      }
    })();
  }

  remove(partition: StorageKey, keys: readonly string[]): void {
    const list = JSON.stringify(keys);
    this.db.transaction(() => {
      this.unindexKeys.run(partition, list);
      this.deleteKeys.run(partition, list);
    })();
  }

  /** Removes at most so many rows and answers how many there were. */
  removeFirst(partition: StorageKey, count: number): number {
    return this.db.transaction(() => {
      this.unindexFirst.run(partition, count);
      return this.deleteFirst.run(partition, count).changes;
    })();
  }

  clear(): void {
    this.db.exec("INSERT INTO disk_items_fts (disk_items_fts) VALUES ('delete-all'); DELETE FROM disk_items");
  }

  count(partition: StorageKey): number {
    return this.countRows.get(partition) ?? 0;
  }

  hasThumbs(partition: StorageKey): boolean {
    return this.anyThumb.get(partition) !== undefined;
  }

  /** The items behind a row id, with the row id of the last one where more follow. */
  page(
    partition: StorageKey,
    cursor: number,
    count: number,
  ): { items: DiskItem[]; nextCursor: number | null } {
    const rows = this.after.all(partition, cursor, count + 1);
    const more = rows.length > count;
    if (more) rows.pop();
    return { items: rows.map(toItem), nextCursor: more ? (rows.at(-1)?.rowid ?? null) : null };
  }

  subDirs(partition: StorageKey): DiskItem[] {
    return this.folders.all(partition).map(toItem);
  }

  search(keyword: string, limit: number): Found[] {
    // One phrase between quotes: nothing in it acts as an operator.
    const phrase = `"${keyword.replaceAll('"', '""')}"`;
    return this.hits.all(phrase, limit).map(toFound);
  }
}

function toFound(row: Row): Found {
  const item: Found = {
    key: row.key,
    parentKey: row.parent_key,
    name: row.name,
    isDir: row.is_dir === 1,
    size: row.size,
    modifyTime: row.modify_time,
  };
  if (row.file_type !== null) item.fileType = row.file_type;
  return item;
}

function toItem(row: Row): DiskItem {
  const item: DiskItem = toFound(row);
  if (row.thumb_url !== null) item.thumbUrl = row.thumb_url;
  if (row.inbox_key !== null) item.inboxKey = row.inbox_key;
  return item;
}
