import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';

const minute = 60_000;
const day = 24 * 60 * minute;

/** How often an account may be wrong about a secret, or have a code sent, within which time. */
const limits = {
  safePassword: { most: 5, within: day },
  safeAnswers: { most: 5, within: day },
  sentCodes: { most: 10, within: day },
  independentPassword: { most: 10, within: 15 * minute },
};

export type Limited = keyof typeof limits;

/** What counts against the limits. Whoever starts the cloud anew gains no further tries. */
export class TryTable {
  private readonly count: Statement<[object], number>;
  private readonly insert: Statement<[number, string, number]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.count = db
      .prepare<[object], number>(
        `SELECT count(*) FROM tries
         WHERE uid = @uid AND secret = @secret AND time > @now - @within AND time <= @now`,
      )
      .pluck();
    this.insert = db.prepare('INSERT INTO tries VALUES (?, ?, ?)');
  }

  left(uid: number, secret: Limited): number {
    const { most, within } = limits[secret];
    return Math.max(0, most - this.count.get({ uid, secret, within, now: this.clock.now() })!);
  }

  add(uid: number, secret: Limited): void {
    this.insert.run(uid, secret, this.clock.now());
  }

  forget(uid: number, secret: Limited): void {
    this.db.prepare('DELETE FROM tries WHERE uid = ? AND secret = ?').run(uid, secret);
  }

  dropOld(): void {
    this.db.prepare('DELETE FROM tries WHERE time <= ?').run(this.clock.now() - day);
  }
}
