import { renameSync } from 'node:fs';
import Database from 'better-sqlite3';
import { isTransferListKey } from '../../common/storedTransfers';
import { deleteDatabase, isDamage, putInPlace, setAsideDatabase, willPass } from './databaseFiles';
import { FileBackend } from './FileBackend';
import { MemoryBackend } from './MemoryBackend';
import { readableEntries } from './readableEntries';
import type { StorageBackend, StorageChanges } from './StorageBackend';
import { draftOf } from './writeFileWhole';

type Report = (message: string, error: unknown) => void;

/** Nothing begins so. */
const noKey = '\u0001';
const rebuiltMark = 'rebuilt_storage';
const importedMark = (origin: string) => `legacy_localstorage_imported:${origin}`;

/**
 * The key/value store that backs the pages' storage. A damaged file is set aside, and a new one takes over what can
 * still be read of it. When no file can be had, the entries live in memory for the rest of the run.
 */
export class AppStorageDatabase {
  /** Perhaps entries are missing since this run began. */
  rebuilt = false;
  private backend: StorageBackend;
  /** Entries that found no room on the disk, until they go with a later change. */
  private readonly late = new Map<string, string | null>();

  static defaultPath(userData: string): string {
    return `${userData}/app-storage.db`;
  }

  constructor(
    private readonly path: string,
    private readonly report: Report = () => {},
    private readonly open: (path: string) => Database.Database = file => new Database(file),
  ) {
    this.backend = this.openFile();
  }

  get inMemory(): boolean {
    return this.backend.inMemory;
  }

  get(key: string): string | undefined {
    const late = this.late.get(key);
    if (late !== undefined) return late ?? undefined;
    return this.use(backend => backend.get(key));
  }

  /** All entries but those with that beginning, with null for a value of more bytes. */
  overview(without: string, longest: number): StorageChanges {
    const entries = new Map(this.use(backend => backend.overview(without, longest)));
    for (const [key, value] of this.late) {
      if (value === null) entries.delete(key);
      else entries.set(key, value);
    }
    return [...entries];
  }

  /** Of all keys with that beginning. */
  valuesOf(beginning: string): string[] {
    return this.use(backend => backend.range(beginning, `${beginning}\uffff`)).map(({ value }) => value);
  }

  /** Counts at once, also when it fails: its writer takes it for written. */
  set(key: string, value: string): void {
    this.writeSurely(key, value);
  }

  remove(key: string): void {
    this.writeSurely(key, null);
  }

  /** All of them, or none when it fails. */
  writeBatch(changes: StorageChanges): void {
    if (this.late.size && this.writeLate(changes)) return;
    this.use(backend => backend.write(changes));
    for (const [key] of changes) this.late.delete(key);
  }

  /** The same for many small changes, which are read at once but kept only when the answer settles. */
  writeInTurn(changes: StorageChanges): Promise<void> {
    const kept = this.use(backend => backend.writeInTurn(changes));
    for (const [key] of changes) this.late.delete(key);
    return kept;
  }

  /** Whether an entry would be gone with this run, although its writer takes it for written. */
  wouldLose(isMeant: (key: string) => boolean): boolean {
    if (this.late.size) this.writeLate([]);
    const atRisk = this.inMemory ? this.overview(noKey, 0).map(([key]) => key) : this.late.keys();
    return [...atRisk].some(key => isMeant(key) && this.late.get(key) !== null);
  }

  getMeta(key: string): string | undefined {
    return this.use(backend => backend.getMeta(key));
  }

  setMeta(key: string, value: string): void {
    this.use(backend => backend.setMeta(key, value));
  }

  /** An account's task lists, or nothing when the store may not hold the complete lists. */
  readTransferFamily(mainKey: string, origins: string[]): Map<string, string> | undefined {
    if (!origins.some(origin => this.isLegacyImported(origin))) return undefined;
    const rows = this.use(backend => backend.range(`${mainKey}:a`, `${mainKey}:b`));
    const main = this.get(mainKey);
    // Asked last: reading can show that the file is damaged.
    if (main === undefined || this.inMemory || this.late.size || this.rebuilt || this.getMeta(rebuiltMark))
      return undefined;
    return new Map([...rows.map(({ key, value }) => [key, value] as const), [mainKey, main]]);
  }

  isLegacyImported(origin: string): boolean {
    return this.getMeta(importedMark(origin)) !== undefined;
  }

  importLegacy(origin: string, entries: [key: string, value: string][]): number {
    if (this.isLegacyImported(origin)) return 0;
    const mark = { key: importedMark(origin), value: String(Date.now()) };
    return this.use(backend => backend.addMissing(entries, mark));
  }

  /** Begins with a new file: one whose rows were deleted could still be damaged. Some entries are in it from the start. */
  clearAll(isKept: (key: string) => boolean = () => false): void {
    if (this.inMemory) this.returnToFile();
    const keys = this.overview(noKey, 0).map(([key]) => key);
    const kept = keys.filter(isKept).map((key): [string, string] => [key, this.get(key)!]);
    const fresh = this.draft(kept);
    this.close();
    try {
      putInPlace(fresh, this.path);
      this.late.clear();
    } finally {
      this.backend = this.openFile();
    }
  }

  close(): void {
    if (this.late.size) this.writeLate([]);
    this.backend.close();
  }

  private writeSurely(key: string, value: string | null): void {
    try {
      this.writeInOrder([[key, value]]);
    } catch (error) {
      this.late.set(key, value);
      throw error;
    }
  }

  /** Parts of a transfer list keep their order: else a task that has moved to another part is in neither after a kill. */
  private writeInOrder(changes: StorageChanges): void {
    const isOfList = ([key]: [string, ...unknown[]]) => isTransferListKey(key);
    if (!changes.some(isOfList) || ![...this.late].some(isOfList)) this.writeBatch(changes);
    else if (!this.writeLate(changes)) throw new Error('Earlier parts of the list still find no room');
  }

  /** There may be room for less than all. */
  private writeLate(changes: StorageChanges): boolean {
    try {
      this.backend.write([...this.late, ...changes]);
    } catch {
      return false;
    }
    this.late.clear();
    return true;
  }

  /** What is to stay lies in the file that couldn't be opened. What lives in memory ends with this run anyway. */
  private returnToFile(): void {
    const file = this.openFile();
    if (file.inMemory) throw new Error('The file still can’t be opened');
    this.backend = file;
  }

  private openFile(): StorageBackend {
    try {
      return new FileBackend(this.open(this.path));
    } catch (error) {
      this.report('[AppStorageDatabase] 打开失败，尝试重建', error);
      return this.replaceFile(error);
    }
  }

  /** Damage in the middle of a file shows only when somebody reads there. */
  private use<Answer>(work: (backend: StorageBackend) => Answer): Answer {
    try {
      return work(this.backend);
    } catch (error) {
      if (!isDamage(error)) throw error;
      this.report('[AppStorageDatabase] 文件已损坏，尝试重建', error);
      this.close();
      this.backend = this.replaceFile(error);
      return work(this.backend);
    }
  }

  private replaceFile(failure: unknown): StorageBackend {
    this.rebuilt = true;
    let entries: StorageChanges = [];
    try {
      if (willPass(failure, this.path)) throw failure;
      entries = [...readableEntries(this.path)];
      return this.rebuild(entries);
    } catch (error) {
      this.report('[AppStorageDatabase] 重建失败，降级为内存存储（本次运行数据不落盘）', error);
      const memory = new MemoryBackend();
      memory.write(entries);
      return memory;
    }
  }

  /** The damaged file stays in its place until the new one is whole. */
  private rebuild(entries: StorageChanges): StorageBackend {
    const fresh = this.draft(entries, backend => this.markRebuilt(backend));
    try {
      setAsideDatabase(this.path);
      renameSync(fresh, this.path);
    } catch (error) {
      deleteDatabase(fresh);
      throw error;
    }
    return new FileBackend(this.open(this.path));
  }

  /** A whole file beside the one in use. */
  private draft(entries: StorageChanges, finish = (_: StorageBackend) => {}): string {
    const draft = draftOf(this.path);
    try {
      const fresh = new FileBackend(this.open(draft));
      try {
        fresh.write(entries);
        finish(fresh);
      } finally {
        fresh.close();
      }
    } catch (error) {
      deleteDatabase(draft);
      throw error;
    }
    return draft;
  }

  private markRebuilt(backend: StorageBackend): void {
    try {
      backend.setMeta(rebuiltMark, '1');
    } catch (error) {
      this.report('[AppStorageDatabase] 无法记录数据库重建标记', error);
    }
  }
}
