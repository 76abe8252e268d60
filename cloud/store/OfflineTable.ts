import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';

const day = 24 * 60 * 60 * 1000;

export interface Torrent {
  /** The info hash, by which everybody knows it. */
  hash: string;
  name: string;
  /** Its files lie in a folder of its name. */
  hasDir: boolean;
  /** In their order, without gaps, they are one long content that is cut into pieces. */
  files: { path: string[]; size: number; offset: number }[];
  pieceLength: number;
  /** Their SHA-1. */
  pieces: string[];
  /** Addresses of web servers that have the files. */
  seeds: string[];
}

/** What a task fetches: a link, or some files of a torrent that the account has shown. */
export type OfflineSource = { url: string } | { torrent: string; files: number[] };

export interface NewTask {
  source: OfflineSource;
  /** The chosen folder; empty for the one that the service makes itself. */
  parent: string;
  name: string;
  /** -1 while unknown. */
  size: number;
}

export interface OfflineTask extends NewTask {
  id: number;
  uid: number;
  created: number;
  received: number;
  /** By which a server knows whether it still has the same file. */
  version: string;
  /** An open task waits for its turn or runs. A seedless one stays in the list, and nothing is done for it. */
  state: 'open' | 'seedless' | 'finished' | 'failed';
  /** Why it failed. */
  code: number;
  message: string;
  /** The key of the file in the drive; empty for a folder. */
  file: string;
}

type Row = Omit<OfflineTask, 'source'> & { source: string };

/** Offline downloads of all accounts, and the torrents that they are made of. */
export class OfflineTable {
  private readonly insert: Statement<[object]>;
  private readonly all: Statement<[number], Row>;
  private readonly waiting: Statement<[number], Row>;
  private readonly set: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.insert = db.prepare(
      `INSERT INTO offline_tasks (uid, created, source, parent, name, size)
       VALUES (@uid, @created, @source, @parent, @name, @size)`,
    );
    this.all = db.prepare('SELECT * FROM offline_tasks WHERE uid = ? ORDER BY id DESC');
    this.waiting = db.prepare("SELECT * FROM offline_tasks WHERE state = 'open' AND uid = ? ORDER BY id");
    this.set = db.prepare(
      `UPDATE offline_tasks SET name = @name, size = @size, received = @received, version = @version,
         state = @state, code = @code, message = @message, file = @file WHERE id = @id`,
    );
  }

  add(uid: number, { source, ...task }: NewTask): number {
    const row = { ...task, uid, source: JSON.stringify(source), created: this.clock.now() };
    return Number(this.insert.run(row).lastInsertRowid);
  }

  /** The newest first. */
  list(uid: number): OfflineTask[] {
    return this.all.all(uid).map(taskOf);
  }

  /** The oldest first. */
  open(uid: number): OfflineTask[] {
    return this.waiting.all(uid).map(taskOf);
  }

  /** What has changed about the task, unless it was removed. */
  save({ id, name, size, received, version, state, code, message, file }: OfflineTask): void {
    this.set.run({ id, name, size, received, version, state, code, message, file });
  }

  reopen(uid: number, id: number): void {
    this.db
      .prepare(
        `UPDATE offline_tasks SET state = 'open', code = 0, message = ''
         WHERE uid = ? AND id = ? AND state IN ('failed', 'seedless')`,
      )
      .run(uid, id);
  }

  /** Answers whether the account had it. */
  remove(uid: number, id: number): boolean {
    return this.db.prepare('DELETE FROM offline_tasks WHERE uid = ? AND id = ?').run(uid, id).changes > 0;
  }

  /** The numbers of all tasks that may still go on. */
  unfinished(): Set<number> {
    const ids = this.db.prepare("SELECT id FROM offline_tasks WHERE state <> 'finished'").pluck().all();
    return new Set(ids as number[]);
  }

  keepTorrent(uid: number, torrent: Torrent): void {
    this.db
      .prepare('INSERT OR REPLACE INTO torrents (uid, hash, content, read) VALUES (?, ?, ?, ?)')
      .run(uid, torrent.hash, JSON.stringify(torrent), this.clock.now());
  }

  torrent(uid: number, hash: string): Torrent | undefined {
    const find = this.db.prepare<[number, string], string>(
      'SELECT content FROM torrents WHERE uid = ? AND hash = ?',
    );
    const content = find.pluck().get(uid, hash);
    return content && JSON.parse(content);
  }

  /** Torrents of a day ago of which no task is left. */
  dropUnused(): void {
    this.db
      .prepare(
        `DELETE FROM torrents WHERE read < ? AND NOT EXISTS (
           SELECT 1 FROM offline_tasks WHERE uid = torrents.uid AND source ->> 'torrent' = hash
         )`,
      )
      .run(this.clock.now() - day);
  }
}

const taskOf = (row: Row): OfflineTask => ({ ...row, source: JSON.parse(row.source) });
