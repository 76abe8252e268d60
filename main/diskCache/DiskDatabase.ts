import { randomUUID } from 'node:crypto';
import type { Database, Statement } from 'better-sqlite3';
import type { DirectoryHead, DirectoryPage, DirectoryUpdate } from '../../common/directoryCache';
import type { DiskItem } from '../../common/diskItem';
import { EmptiedLog } from '../storage/EmptiedLog';
import { DiskDatabaseMigration } from './DiskDatabaseMigration';
import { DiskItemTable } from './DiskItemTable';

/** A staged listing has a key that no folder can have. */
const stagedPrefix = '\u001F';

const largestAppend = 500;
const largestWhole = 1000;
const headOfLarger = 500;
const largestPage = 2000;
const snapshotIdleMs = 30_000;
const firstReclaimMs = 5000;
const reclaimRows = 500;
const reclaimPauseMs = 50;

interface Head {
  storage_key: string;
  complete: number;
}

interface PendingSnapshot {
  dirKey: string;
  revision: number;
  /** The page that writes it. */
  ownerId: number;
  timer: NodeJS.Timeout;
}

/**
 * The listings of cloud folders, so that a folder seen before shows at once. A new listing is staged beside the old
 * one and takes its place in one step; readers never see half of it. A folder's revision changes with every write
 * and tells readers and writers whether what they hold still stands.
 */
export class DiskDatabase {
  private readonly migration: DiskDatabaseMigration;
  private readonly db: Database;
  private readonly items: DiskItemTable;
  private readonly heads: Statement<[string], Head>;
  private readonly setHead: Statement<[string, string, number]>;
  private readonly retire: Statement<[string, number]>;
  private readonly unretire: Statement<[string]>;
  private readonly nextRetired: Statement<[], string>;
  private readonly version: Statement<[string], string>;
  private readonly setVersion: Statement<[string, string]>;
  private readonly deleteVersion: Statement<[string]>;

  private dirRevisions = new Map<string, number>();
  private revisionSequence = 0;
  private initialRevision = 0;
  private readonly pendingSnapshots = new Map<string, PendingSnapshot>();
  private reclaimTimer?: NodeJS.Timeout;
  private readonly log: EmptiedLog;

  constructor(path: string) {
    this.migration = new DiskDatabaseMigration(path);
    try {
      this.migration.migrate();
      this.db = this.migration.getDatabase();
      this.log = new EmptiedLog(this.db);
      this.items = new DiskItemTable(this.db);
      this.heads = this.db.prepare('SELECT storage_key, complete FROM disk_cache_heads WHERE dir_key = ?');
      this.setHead = this.db.prepare(
        `INSERT INTO disk_cache_heads (dir_key, storage_key, complete) VALUES (?, ?, ?)
         ON CONFLICT (dir_key) DO UPDATE SET storage_key = excluded.storage_key, complete = excluded.complete`,
      );
      this.retire = this.db.prepare(
        'INSERT OR REPLACE INTO disk_cache_retired (storage_key, reclaim) VALUES (?, ?)',
      );
      this.unretire = this.db.prepare('DELETE FROM disk_cache_retired WHERE storage_key = ?');
      this.nextRetired = this.db
        .prepare<[], string>('SELECT storage_key FROM disk_cache_retired WHERE reclaim = 1 LIMIT 1')
        .pluck();
      this.version = this.db
        .prepare<[string], string>('SELECT server_version FROM dir_versions WHERE dir_key = ?')
        .pluck();
      this.setVersion = this.db.prepare(
        'INSERT OR REPLACE INTO dir_versions (dir_key, server_version) VALUES (?, ?)',
      );
      this.deleteVersion = this.db.prepare('DELETE FROM dir_versions WHERE dir_key = ?');
      // What an earlier process staged can never be published.
      this.db.exec('UPDATE disk_cache_retired SET reclaim = 1 WHERE reclaim = 0');
    } catch (error) {
      this.migration.close();
      throw error;
    }
    this.scheduleReclaim(firstReclaimMs);
  }

  getVersion(dirKey: string): string {
    return this.version.get(dirKey) ?? '';
  }

  saveVersion(dirKey: string, version: string): void {
    this.setVersion.run(dirKey, version);
  }

  /** The whole listing, or nothing when it is a large one: those are read in pages. */
  getItems(dirKey: string): DiskItem[] {
    const storageKey = this.readableStorageKey(dirKey);
    if (storageKey === undefined || this.items.count(storageKey) > largestWhole) return [];
    return this.items.page(storageKey, 0, largestWhole).items;
  }

  getSubDirs(dirKey: string): DiskItem[] {
    const storageKey = this.readableStorageKey(dirKey);
    return storageKey === undefined ? [] : this.items.subDirs(storageKey);
  }

  countItems(dirKey: string): number {
    const storageKey = this.readableStorageKey(dirKey);
    return storageKey === undefined ? 0 : this.items.count(storageKey);
  }

  getItemsHead(dirKey: string, wantThumbs: boolean): DirectoryHead | null {
    const total = this.countItems(dirKey);
    if (total === 0) return null;
    const count = total > largestWhole ? headOfLarger : total;
    const page = this.getItemsPage(dirKey, 0, count, undefined, wantThumbs);
    return page && { ...page, total };
  }

  /** Null when the folder isn't cached, has changed, or lacks the thumbnails that the view needs. */
  getItemsPage(
    dirKey: string,
    cursor: number,
    count: number,
    revision?: number | null,
    wantThumbs = false,
  ): DirectoryPage | null {
    const current = this.getRevision(dirKey);
    if (revision != null && revision !== current) return null;
    const storageKey = this.readableStorageKey(dirKey);
    if (storageKey === undefined || (wantThumbs && !this.items.hasThumbs(storageKey))) return null;
    const from = Math.max(0, Math.trunc(cursor) || 0);
    const atMost = Math.min(largestPage, Math.max(1, Math.trunc(count) || 0));
    return { ...this.items.page(storageKey, from, atMost), revision: current };
  }

  bumpDirRevision(dirKey: string): number {
    this.log.grows();
    this.dirRevisions.set(dirKey, ++this.revisionSequence);
    return this.revisionSequence;
  }

  getRevision(dirKey: string): number {
    return this.dirRevisions.get(dirKey) ?? this.initialRevision;
  }

  private cacheHead(dirKey: string): Head | undefined {
    return this.heads.get(dirKey);
  }

  private readableStorageKey(dirKey: string): string | undefined {
    const head = this.cacheHead(dirKey);
    if (!head) return dirKey;
    return head.complete ? head.storage_key : undefined;
  }

  /** Starts a new listing of a folder; false when the page's knowledge of it is out of date. */
  beginSnapshot(dirKey: string, revision: number, ownerId: number): string | false {
    if (dirKey.startsWith(stagedPrefix) || revision !== this.getRevision(dirKey)) return false;
    const token = stagedPrefix + randomUUID();
    this.retire.run(token, 0);
    this.pendingSnapshots.set(token, { dirKey, revision, ownerId, timer: this.idleTimer(token, ownerId) });
    return token;
  }

  private idleTimer(token: string, ownerId: number): NodeJS.Timeout {
    return setTimeout(() => {
      try {
        this.discardSnapshot(token, ownerId);
      } catch (error) {
        console.warn('[DiskDatabase] discard idle snapshot failed', error);
      }
    }, snapshotIdleMs).unref();
  }

  /** Any change to the folder since its begin dooms a snapshot. */
  private findCurrentSnapshot(token: string, ownerId: number): PendingSnapshot | undefined {
    const pending = this.pendingSnapshots.get(token);
    if (pending?.ownerId !== ownerId) return undefined;
    if (this.getRevision(pending.dirKey) === pending.revision) return pending;
    this.discardSnapshot(token, ownerId);
    return undefined;
  }

  appendSnapshot(token: string, items: unknown, ownerId: number): boolean {
    if (!Array.isArray(items) || items.length > largestAppend) return false;
    const pending = this.findCurrentSnapshot(token, ownerId);
    if (!pending) return false;
    this.items.write(token, items);
    pending.timer.refresh();
    return true;
  }

  publishSnapshot(token: string, ownerId: number): number | false {
    const pending = this.findCurrentSnapshot(token, ownerId);
    if (!pending) return false;
    this.switchSnapshot(pending.dirKey, token, true);
    this.forgetSnapshot(token);
    return this.getRevision(pending.dirKey);
  }

  discardSnapshot(token: string, ownerId: number): void {
    if (this.pendingSnapshots.get(token)?.ownerId !== ownerId) return;
    this.retire.run(token, 1);
    this.forgetSnapshot(token);
    this.scheduleReclaim();
  }

  private forgetSnapshot(token: string): void {
    clearTimeout(this.pendingSnapshots.get(token)?.timer);
    this.pendingSnapshots.delete(token);
  }

  /** From one step to the next, the folder's listing is the given partition. */
  private switchSnapshot(dirKey: string, storageKey: string, complete: boolean): void {
    const old = this.cacheHead(dirKey)?.storage_key ?? dirKey;
    this.db.transaction(() => {
      this.unretire.run(storageKey);
      this.retire.run(old, 1);
      this.setHead.run(dirKey, storageKey, complete ? 1 : 0);
      this.deleteVersion.run(dirKey);
    })();
    this.bumpDirRevision(dirKey);
    this.scheduleReclaim();
  }

  private scheduleReclaim(delay = reclaimPauseMs): void {
    this.reclaimTimer ??= setTimeout(() => {
      this.reclaimTimer = undefined;
      try {
        if (this.reclaimPage()) this.scheduleReclaim();
      } catch (error) {
        console.warn('[DiskDatabase] reclaim retired snapshot failed', error);
      }
    }, delay).unref();
  }

  /** Deletes a few rows that nobody can reach any more; a large listing must not hold up the host. */
  reclaimPage(): boolean {
    const storageKey = this.nextRetired.get();
    if (storageKey === undefined) return false;
    this.db.transaction(() => {
      if (this.items.removeFirst(storageKey, reclaimRows) < reclaimRows) this.unretire.run(storageKey);
    })();
    this.log.grows();
    return true;
  }

  upsertItems(dirKey: string, items: readonly DiskItem[]): void {
    if (!items.length) return;
    this.db.transaction(() => {
      // One item written into a folder that was never listed must not pass for its listing.
      if (!this.cacheHead(dirKey) && this.items.count(dirKey) === 0) this.setHead.run(dirKey, dirKey, 0);
      this.items.write(this.writeStorageKey(dirKey), items);
    })();
    this.bumpDirRevision(dirKey);
  }

  deleteItems(dirKey: string, keys: readonly string[]): void {
    if (!keys.length) return;
    this.items.remove(this.writeStorageKey(dirKey), keys);
    this.bumpDirRevision(dirKey);
  }

  private writeStorageKey(dirKey: string): string {
    return this.cacheHead(dirKey)?.storage_key ?? dirKey;
  }

  /** The folder then counts as not cached. */
  clearDir(dirKey: string): void {
    this.switchSnapshot(dirKey, stagedPrefix + randomUUID(), false);
  }

  /** The folder's new revision, or false when the page must read it anew. */
  applyUpdate(dirKey: string, revision: number, update: DirectoryUpdate): number | false {
    if (revision !== this.getRevision(dirKey)) return false;
    if (update.action === 'clear') {
      this.clearDir(dirKey);
      return this.getRevision(dirKey);
    }
    const storageKey = this.readableStorageKey(dirKey);
    // Without a head and without rows nothing is known of the folder: the change alone would pass for its listing.
    if (storageKey === undefined || (!this.cacheHead(dirKey) && this.items.count(storageKey) === 0))
      return false;
    const { deletes, upserts } = update;
    if (!deletes.length && !upserts.length) return revision;
    this.db.transaction(() => {
      if (deletes.length) this.items.remove(storageKey, deletes);
      if (upserts.length) this.items.write(storageKey, upserts);
    })();
    return this.bumpDirRevision(dirKey);
  }

  searchByName(keyword: string, limit = 50): DiskItem[] {
    return this.items.search(keyword, limit);
  }

  enqueueSyncDir(dirKey: string): void {
    this.db.prepare('INSERT OR IGNORE INTO sync_queue (dir_key) VALUES (?)').run(dirKey);
  }

  dequeueSyncDir(dirKey: string): void {
    this.db.prepare('DELETE FROM sync_queue WHERE dir_key = ?').run(dirKey);
  }

  getPendingSyncDirs(): string[] {
    return this.db.prepare<[], string>('SELECT dir_key FROM sync_queue').pluck().all();
  }

  close(): void {
    clearTimeout(this.reclaimTimer);
    this.log.stop();
    for (const token of [...this.pendingSnapshots.keys()]) this.forgetSnapshot(token);
    this.migration.close();
  }

  /** Empties the listings of all folders and makes every revision known so far worthless. */
  resetDiskCache(): void {
    this.db.transaction(() => {
      this.items.clear();
      this.db.exec(
        `DELETE FROM dir_versions; DELETE FROM sync_queue; DELETE FROM disk_cache_heads; DELETE FROM disk_cache_retired`,
      );
    })();
    this.log.grows();
    for (const token of [...this.pendingSnapshots.keys()]) this.forgetSnapshot(token);
    this.dirRevisions = new Map();
    this.initialRevision = ++this.revisionSequence;
  }

  /** For those who have tables of their own in it. They may write there, so the log is emptied after them, too. */
  getRawDb(): Database {
    this.log.grows();
    return this.db;
  }
}
