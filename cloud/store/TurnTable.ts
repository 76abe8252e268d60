import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import type { UploadedFile } from './GrantTable';
import type { DriveNode } from './NodeTable';

/** Longer than any grant holds. */
const keptFor = 60 * 24 * 60 * 60_000;

export interface MadeFile extends DriveNode {
  /** Nobody has renamed it or saved in it since. */
  isAsMade: 0 | 1;
  /** As the upload has brought it. */
  broughtSha: string;
  broughtVersion: number;
}

/** How far uploads have come that are asked for in several turns, and what each has made. */
export class TurnTable {
  private readonly last: Statement<[object], number>;
  private readonly begin: Statement<[object]>;
  private readonly made: Statement<[object], MadeFile>;
  private readonly keep: Statement<[object]>;
  private readonly release: Statement<[string]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.last = db
      .prepare<[object], number>('SELECT turn FROM upload_turns WHERE uid = @uid AND upload = @upload')
      .pluck();
    this.begin = db.prepare(
      `INSERT INTO upload_turns (uid, upload, turn, asked) VALUES (@uid, @upload, @turn, @now)
       ON CONFLICT DO UPDATE SET turn = @turn, asked = @now`,
    );
    this.made = db.prepare(
      `SELECT nodes.*, nodes.name = upload_turns.name AND nodes.version = upload_turns.version AS isAsMade,
         upload_turns.sha AS broughtSha, upload_turns.version AS broughtVersion
       FROM upload_turns JOIN nodes ON key = file
       WHERE upload_turns.uid = @uid AND upload = @upload AND binned_with IS NULL
         AND upload_turns.version > shared_version`,
    );
    this.keep = db.prepare(
      `UPDATE upload_turns SET file = @key, name = @name, version = @version, sha = @sha WHERE uid = @uid AND upload = @upload`,
    );
    this.release = db.prepare('UPDATE nodes SET shared_version = version WHERE key = ?');
  }

  /** False when a later turn has been asked for. */
  isLast(uid: number, { upload, turn = 0 }: UploadedFile): boolean {
    if (!upload) return true;
    const last = this.last.get({ uid, upload }) ?? -1;
    if (turn > last) this.begin.run({ uid, upload, turn, now: this.clock.now() });
    return turn >= last;
  }

  /** What an earlier turn has made, wherever it lies now. */
  madeBy(uid: number, { upload }: UploadedFile): MadeFile | undefined {
    return upload ? this.made.get({ uid, upload }) : undefined;
  }

  noteMade(uid: number, { upload }: UploadedFile, { key, name, version, sha }: DriveNode): void {
    if (upload) this.keep.run({ uid, upload, key, name, version, sha });
  }

  /** Another upload has brought the same: from now on the file is nobody's own. */
  noteShared(file: string): void {
    this.release.run(file);
  }

  dropOld(): void {
    this.db.prepare('DELETE FROM upload_turns WHERE asked < ?').run(this.clock.now() - keptFor);
  }
}
