import { randomBytes } from 'node:crypto';
import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { digestOf } from './secrets';

const minute = 60_000;
const openFor = 30 * minute;
const freshFor = 5 * minute;

/**
 * The safe boxes that are open. Each ends half an hour after its last use, and with the session that has opened it.
 * Tokens, and the addresses of pictures and contents, are good as long as their unlock.
 */
export class UnlockTable {
  private readonly prolong: Statement<[object], number>;
  private readonly token: Statement<[object], { id: string; created: number }>;
  private readonly ofSession: Statement<[object], string>;
  private readonly insertToken: Statement<[string, string, number]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    const isLive = 'used > @now - @openFor AND session IN (SELECT digest FROM sessions WHERE expires > @now)';
    this.prolong = db
      .prepare<[object], number>(`UPDATE unlocks SET used = @now WHERE id = @id AND ${isLive} RETURNING uid`)
      .pluck();
    this.token = db.prepare(
      `SELECT id, created FROM safe_tokens JOIN unlocks ON id = unlock
       WHERE safe_tokens.digest = @digest AND uid = @uid AND session = @session AND ${isLive}`,
    );
    this.ofSession = db
      .prepare<[object], string>(
        `SELECT id FROM unlocks WHERE uid = @uid AND session = @session AND ${isLive}`,
      )
      .pluck();
    this.insertToken = db.prepare('INSERT INTO safe_tokens VALUES (?, ?, ?)');
  }

  /** Answers a token. */
  start(uid: number, session: string): string {
    const id = randomBytes(16).toString('hex');
    const unlock = { id, uid, session, now: this.clock.now() };
    return this.db.transaction(() => {
      this.db.prepare('INSERT INTO unlocks VALUES (@id, @uid, @session, @now)').run(unlock);
      return this.newToken(id);
    })();
  }

  /** What the token opens, if it is good; with another token when it is no longer fresh. */
  open(uid: number, session: string, token: string): { id: string; renewed?: () => string } | undefined {
    const now = this.clock.now();
    const found = this.token.get({ digest: digestOf(token), uid, session, now, openFor });
    if (!found || !this.use(found.id)) return undefined;
    const { id, created } = found;
    return created > now - freshFor ? { id } : { id, renewed: () => this.newToken(id) };
  }

  /** Answers whether it is still good. */
  use(id: string): boolean {
    return this.prolong.get({ id, now: this.clock.now(), openFor }) !== undefined;
  }

  /** One that the session has opened. */
  find(uid: number, session: string): string | undefined {
    return this.ofSession.get({ uid, session, now: this.clock.now(), openFor });
  }

  endAll(uid: number): void {
    this.db.prepare('DELETE FROM unlocks WHERE uid = ?').run(uid);
  }

  dropExpired(): void {
    this.db.prepare('DELETE FROM unlocks WHERE used <= ?').run(this.clock.now() - openFor);
  }

  private newToken(id: string): string {
    const token = randomBytes(32).toString('hex');
    this.insertToken.run(digestOf(token), id, this.clock.now());
    return token;
  }
}
