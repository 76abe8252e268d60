import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import type { UploadedFile } from './GrantTable';
import type { DriveNode } from './NodeTable';

/** Longer than any grant holds. */
const keptFor = 60 * 24 * 60 * 60_000;

/** How far uploads have come that are asked for in several turns, and what each has made. */
export class TurnTable {
  private readonly begin: Statement<[object], number>;
  private readonly made: Statement<[object], string>;
  private readonly keep: Statement<[object]>;
  private readonly release: Statement<[string]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.begin = db
      .prepare<[object], number>(
        `INSERT INTO upload_turns (uid, upload, turn, asked) VALUES (@uid, @upload, @turn, @now)
         ON CONFLICT DO UPDATE SET turn = max(turn, @turn), asked = @now RETURNING turn`,
      )
      .pluck();
    this.made = db
      .prepare<[object], string>(
        `SELECT nodes.name FROM upload_turns JOIN nodes ON key = file
         WHERE upload_turns.uid = @uid AND upload = @upload AND parent = @parent AND binned_with IS NULL
           AND nodes.name = upload_turns.name AND nodes.version = upload_turns.version`,
      )
      .pluck();
    this.keep = db.prepare(
      `UPDATE upload_turns SET file = @key, name = @name, version = @version WHERE uid = @uid AND upload = @upload`,
    );
    this.release = db.prepare('UPDATE upload_turns SET file = NULL WHERE file = ?');
  }

  /** False when a later turn has been asked for. */
  isLast(uid: number, { upload, turn = 0 }: UploadedFile): boolean {
    return !upload || this.begin.get({ uid, upload, turn, now: this.clock.now() }) === turn;
  }

  /** The name of what an earlier turn has made, if that is still as it was. */
  nameOfMade(uid: number, { upload, parent }: UploadedFile): string | undefined {
    return upload ? this.made.get({ uid, upload, parent }) : undefined;
  }

  noteMade(uid: number, { upload }: UploadedFile, { key, name, version }: DriveNode): void {
    if (upload) this.keep.run({ uid, upload, key, name, version });
  }

  /** Another upload has brought the same: from now on the file is nobody's own. */
  noteShared(file: string): void {
    this.release.run(file);
  }

  dropOld(): void {
    this.db.prepare('DELETE FROM upload_turns WHERE asked < ?').run(this.clock.now() - keptFor);
  }
}
