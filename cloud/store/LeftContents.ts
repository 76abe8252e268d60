import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';

/** Contents that have lost a file. The database notes them down by itself. */
export class LeftContents {
  private readonly forget: Statement<[]>;
  private readonly unused: Statement<[number], string>;

  constructor(
    db: Database,
    private readonly clock: Clock,
  ) {
    this.forget = db.prepare(
      'DELETE FROM left_contents WHERE EXISTS (SELECT 1 FROM nodes WHERE nodes.sha = left_contents.sha)',
    );
    this.unused = db
      .prepare<[number], string>(
        `DELETE FROM left_contents
         WHERE sha NOT IN (
           SELECT download_links.sha FROM download_links JOIN nodes ON nodes.key = file
           WHERE until > ? AND download_links.sha IS NOT NULL
         ) RETURNING sha`,
      )
      .pluck();
  }

  /** The contents that nobody can reach any more. Each is named once. */
  takeUnused(): string[] {
    this.forget.run();
    return this.unused.all(this.clock.now());
  }
}
