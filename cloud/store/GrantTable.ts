import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { newKey } from './secrets';

const minute = 60_000;
const day = 24 * 60 * minute;

/** What a user has announced to upload. */
export interface UploadedFile {
  parent: string;
  name: string;
  sha: string;
  size: number;
  /** Takes the place of another file of the name. */
  replaces: 0 | 1;
  in_safe_box?: 0 | 1;
  /** The only file that it may replace, in this version; empty for none, null for any. */
  base?: string | null;
  base_version?: number;
  /** It replaces nothing that has come there later; null for whatever is there. */
  base_time?: number | null;
  /** One upload may be asked for in several turns. */
  upload?: string | null;
  turn?: number;
}

export interface Grant extends UploadedFile {
  check_key: string;
  uid: number;
  /** The key that the file will have. */
  file_id: string;
  /** The file's time. */
  created: number;
  /** The kind of client that uploads it. */
  source: string;
  /** The size of a block, once the upload has begun. */
  slice: number | null;
  /** The key that the file has got. */
  listed: string | null;
}

/** Permissions to upload. One has to be used within ten minutes; once it has been, it stays good. */
export class GrantTable {
  private readonly valid: Statement<[string, number], Grant>;
  private readonly insert: Statement<[object], Grant>;
  private readonly share: Statement<[object], string>;
  private readonly start: Statement<[number, number, string]>;
  private readonly finish: Statement<[string, string]>;
  private readonly sent: Statement<[object]>;
  private readonly hide: Statement<[string]>;
  private readonly overtaken: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.valid = db.prepare('SELECT * FROM upload_grants WHERE check_key = ? AND until > ?');
    this.insert = db.prepare(
      `INSERT INTO upload_grants (check_key, uid, parent, name, sha, size, replaces, file_id, created, until,
         source, in_safe_box, base, base_version, base_time, upload, turn)
       VALUES (@check_key, @uid, @parent, @name, @sha, @size, @replaces, @file_id, @created, @until, @source,
         @in_safe_box, @base, @base_version, @base_time, @upload, @turn) RETURNING *`,
    );
    // Without the plus, SQLite would look at each call anew whether the index of replacing uploads fits.
    this.share = db
      .prepare<[object], string>(
        `UPDATE upload_grants
         SET until = max(until, @until), base = @base, base_version = @base_version, base_time = @base_time, turn = @turn
         WHERE upload IS @upload AND uid = @uid AND parent = @parent AND name = @name AND sha = @sha AND size = @size
           AND +replaces = @replaces AND in_safe_box = @in_safe_box AND until > @now AND listed IS NULL
           AND iif(@there IS NULL, file_id NOT IN (SELECT key FROM nodes), file_id = @there) RETURNING check_key`,
      )
      .pluck();
    this.start = db.prepare('UPDATE upload_grants SET slice = ?, until = ? WHERE check_key = ?');
    this.finish = db.prepare('UPDATE upload_grants SET listed = ? WHERE check_key = ?');
    this.sent = db.prepare(
      `SELECT 1 FROM upload_grants
       WHERE sha = @sha AND uid = @uid AND size = @size AND listed IS NOT NULL AND in_safe_box <= @in_safe_box`,
    );
    this.hide = db.prepare(
      `UPDATE upload_grants SET in_safe_box = 1
       WHERE listed IS NOT NULL
         AND (sha, uid) IN (SELECT sha, uid FROM nodes WHERE key IN (SELECT value FROM json_each(?)))`,
    );
    this.overtaken = db.prepare(
      `DELETE FROM upload_grants
       WHERE parent = @parent AND name = @name AND replaces = 1 AND listed IS NULL AND check_key <> @check_key`,
    );
  }

  find(key: string): Grant | undefined {
    return this.valid.get(key, this.clock.now());
  }

  /** Whoever asks again for the same file shares the grant. `there` is the key of the file whose place it takes. */
  give(uid: number, file: UploadedFile, source: string, there: string | null = null): Grant {
    const now = this.clock.now();
    const until = now + 10 * minute;
    const unsaid = { base: null, base_version: 0, base_time: null, upload: null, turn: 0 };
    const asked = { in_safe_box: 0, ...unsaid, ...file };
    const shared = this.share.get({ ...asked, uid, until, now, there });
    if (shared) return this.find(shared)!;
    return this.insert.get({
      ...asked,
      check_key: newKey(),
      uid,
      file_id: there ?? newKey(),
      created: now,
      until,
      source,
    })!;
  }

  /** Whether the account has uploaded such a file lately, wherever it is now. For the drive, the safe box's don't count. */
  hasSent(uid: number, { sha, size, in_safe_box = 0 }: UploadedFile): boolean {
    return this.sent.get({ sha, uid, size, in_safe_box }) !== undefined;
  }

  /** From now on the contents of these files count as sent to the safe box. */
  hideSent(files: readonly string[]): void {
    this.hide.run(JSON.stringify(files));
  }

  begin(key: string, slice: number): void {
    this.start.run(slice, this.clock.now() + 30 * day, key);
  }

  end(key: string, listed: string): void {
    this.finish.run(listed, key);
  }

  /**
   * Uploads that were to take the place of the same file end no more by themselves: one that its client has long given up
   * would bring back an older content, and another machine's would replace what it has never seen. Whoever still works
   * on one asks again.
   */
  dropOvertaken(file: UploadedFile & { check_key?: string }): void {
    this.overtaken.run({ check_key: '', ...file });
  }

  expireAll(): void {
    this.db.prepare('DELETE FROM upload_grants').run();
  }

  dropExpired(): void {
    this.db.prepare('DELETE FROM upload_grants WHERE until <= ?').run(this.clock.now());
  }
}
