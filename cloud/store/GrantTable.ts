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

/** Permissions to upload. One that isn't used within ten minutes is void; from then on it holds. */
export class GrantTable {
  private readonly valid: Statement<[string, number], Grant>;
  private readonly insert: Statement<[object]>;
  private readonly share: Statement<[object], string>;
  private readonly start: Statement<[number, number, string]>;
  private readonly finish: Statement<[string, string]>;
  private readonly sent: Statement<[string, number, number]>;
  private readonly overtaken: Statement<[object]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.valid = db.prepare('SELECT * FROM upload_grants WHERE check_key = ? AND until > ?');
    this.insert = db.prepare(
      `INSERT INTO upload_grants (check_key, uid, parent, name, sha, size, replaces, file_id, created, until,
         source)
       VALUES (@check_key, @uid, @parent, @name, @sha, @size, @replaces, @file_id, @created, @until, @source)`,
    );
    this.share = db
      .prepare<[object], string>(
        `UPDATE upload_grants SET until = max(until, @until)
         WHERE uid = @uid AND parent = @parent AND name = @name AND sha = @sha AND size = @size
           AND replaces = @replaces AND until > @now AND listed IS NULL RETURNING check_key`,
      )
      .pluck();
    this.start = db.prepare('UPDATE upload_grants SET slice = ?, until = ? WHERE check_key = ?');
    this.finish = db.prepare('UPDATE upload_grants SET listed = ? WHERE check_key = ?');
    this.sent = db.prepare(
      'SELECT 1 FROM upload_grants WHERE sha = ? AND uid = ? AND size = ? AND listed IS NOT NULL',
    );
    this.overtaken = db.prepare(
      `DELETE FROM upload_grants
       WHERE parent = @parent AND name = @name AND replaces = 1 AND listed IS NULL
         AND (uid <> @uid OR created < @created)`,
    );
  }

  find(key: string): Grant | undefined {
    return this.valid.get(key, this.clock.now());
  }

  /** Whoever asks again for the same file shares the grant. */
  give(uid: number, file: UploadedFile, source: string, fileId: string): Grant {
    const now = this.clock.now();
    const until = now + 10 * minute;
    const shared = this.share.get({ ...file, uid, until, now });
    if (shared) return this.find(shared)!;
    const check_key = newKey();
    this.insert.run({ ...file, check_key, uid, file_id: fileId, created: now, until, source });
    return this.find(check_key)!;
  }

  /** Whether the account has uploaded such a file lately, wherever it is now. */
  hasSent(uid: number, { sha, size }: UploadedFile): boolean {
    return this.sent.get(sha, uid, size) !== undefined;
  }

  begin(key: string, slice: number): void {
    this.start.run(slice, this.clock.now() + 30 * day, key);
  }

  end(key: string, listed: string): void {
    this.finish.run(listed, key);
  }

  /**
   * Uploads that were asked for before this one end no more by themselves: one that its client has long given up would
   * bring back an older content. Nor do those of other accounts, which would replace what they have never seen. Whoever
   * still works on one asks again.
   */
  dropOvertaken(uid: number, file: UploadedFile & { created: number }): void {
    this.overtaken.run({ ...file, uid });
  }

  expireAll(): void {
    this.db.prepare('DELETE FROM upload_grants').run();
  }

  dropExpired(): void {
    this.db.prepare('DELETE FROM upload_grants WHERE until <= ?').run(this.clock.now());
  }
}
