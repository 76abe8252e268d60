import type { Database, Statement } from 'better-sqlite3';

/** What a content says about itself. */
export interface PictureFacts {
  /** In pixels, as it is shown; null when nothing here can read it. */
  width: number | null;
  height: number | null;
  /** 0 if it doesn't say. */
  taken: number;
}

/** The contents of photos and videos, each read once, by SHA-1. */
export class PictureTable {
  private readonly one: Statement<[string], PictureFacts>;
  private readonly next: Statement<[], string>;
  private readonly insert: Statement<[object]>;
  private readonly date: Statement<[object]>;

  constructor(private readonly db: Database) {
    this.one = db.prepare('SELECT width, height, taken FROM pictures WHERE sha = ?');
    this.next = db
      .prepare<[], string>('SELECT sha FROM nodes WHERE taken IS NULL AND photo_place IS NOT NULL LIMIT 1')
      .pluck();
    this.insert = db.prepare(
      'INSERT OR REPLACE INTO pictures (sha, width, height, taken) VALUES (@sha, @width, @height, @taken)',
    );
    this.date = db.prepare('UPDATE nodes SET taken = @taken WHERE sha = @sha AND taken IS NULL');
  }

  get(sha: string): PictureFacts | undefined {
    return this.one.get(sha);
  }

  /** A content in the photo library for which nobody has looked when it was taken. */
  unread(): string | undefined {
    return this.next.get();
  }

  /** Every file of this content takes its place in the photo library. */
  keep(sha: string, facts: PictureFacts): void {
    this.db.transaction(() => {
      this.insert.run({ sha, ...facts });
      this.date.run({ sha, taken: facts.taken });
    })();
  }
}
