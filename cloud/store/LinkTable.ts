import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { newKey } from './secrets';

const tenMinutes = 10 * 60 * 1000;
/** An address gets that much more time than it must have, so that not each use has to be written down. */
const spare = 30_000;

/** Until when each download address is good: at least ten minutes from when it was made or last used. */
export class LinkTable {
  private readonly insert: Statement<[string, number, string?, (string | null)?]>;
  private readonly prolong: Statement<[object]>;
  private readonly good: Statement<[string, number]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.insert = db.prepare('INSERT INTO download_links (id, until, file, sha) VALUES (?, ?, ?, ?)');
    this.prolong = db.prepare(
      `UPDATE download_links SET until = @now + ${tenMinutes + spare}
       WHERE id = @id AND until > @now AND until < @now + ${tenMinutes}`,
    );
    this.good = db.prepare('SELECT 1 FROM download_links WHERE id = ? AND until > ?');
  }

  /** The file's content stays as it is for so long. */
  add(file?: { key: string; sha: string | null }, goodFor = tenMinutes + spare): string {
    const id = newKey();
    this.insert.run(id, this.clock.now() + goodFor, file?.key, file?.sha);
    return id;
  }

  isGood(id: string): boolean {
    return this.good.get(id, this.clock.now()) !== undefined;
  }

  /** An expired address stays so. */
  use(id: string): void {
    // The last answers end after the store has been closed.
    if (this.db.open) this.prolong.run({ id, now: this.clock.now() });
  }

  expireAll(): void {
    this.db.prepare('DELETE FROM download_links').run();
  }

  dropExpired(): void {
    this.db.prepare('DELETE FROM download_links WHERE until <= ?').run(this.clock.now());
  }
}
