import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import type { DriveNode } from './NodeTable';

/** Which files belong together: those with one of the name endings, and online documents of these types. */
export interface Category {
  endings: readonly string[];
  docTypes: readonly string[];
}

/** The files of an account from all its folders. */
export class LibraryTable {
  private readonly page: Statement<[object], DriveNode>;
  private readonly bySize: Statement<[number, number], DriveNode>;
  private readonly favorites: Statement<[number, number], DriveNode>;
  private readonly star: Statement<[number | null, string]>;

  constructor(
    db: Database,
    private readonly clock: Clock,
  ) {
    const files = 'SELECT * FROM nodes WHERE uid = @uid AND is_dir = 0 AND binned_with IS NULL';
    const isBehind = '(place, key) > (@place, @key)';
    this.page = db.prepare(
      `${files} AND ending IN (SELECT value FROM json_each(@endings)) AND doc_type IS NULL AND ${isBehind}
       UNION ALL
       ${files} AND doc_type IN (SELECT value FROM json_each(@docTypes))
         AND share_group IS NULL AND NOT in_safe_box AND ${isBehind}
       ORDER BY place, key LIMIT @count`,
    );
    this.bySize = db.prepare(
      `SELECT * FROM nodes WHERE uid = ? AND is_dir = 0 AND binned_with IS NULL
         AND share_group IS NULL AND NOT in_safe_box
       ORDER BY size DESC, key LIMIT ?`,
    );
    this.favorites = db.prepare(
      `SELECT * FROM nodes WHERE uid = ? AND starred IS NOT NULL AND binned_with IS NULL
       ORDER BY starred DESC, place, key LIMIT ?`,
    );
    this.star = db.prepare('UPDATE nodes SET starred = ? WHERE key = ?');
  }

  /** The newest first, after the given place. */
  filesAfter(
    uid: number,
    { endings, docTypes }: Category,
    after: { place: number; key: string },
    count: number,
  ): DriveNode[] {
    const lists = { endings: JSON.stringify(endings), docTypes: JSON.stringify(docTypes) };
    return this.page.all({ uid, ...lists, ...after, count });
  }

  /** In the drive itself; neither groups nor the safe box. */
  largest(uid: number, count: number): DriveNode[] {
    return this.bySize.all(uid, count);
  }

  /** The latest first. */
  starred(uid: number, count: number): DriveNode[] {
    return this.favorites.all(uid, count);
  }

  /** Later than all before, however quickly they follow each other. */
  nextStarTime(uid: number): number {
    const [latest] = this.starred(uid, 1);
    return Math.max(this.clock.now(), (latest?.starred ?? 0) + 1);
  }

  dropStars(files: readonly string[]): void {
    for (const key of files) this.setStar(key, null);
  }

  setStar(key: string, time: number | null): void {
    this.star.run(time, key);
  }
}
