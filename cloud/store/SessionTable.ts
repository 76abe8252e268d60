import type { Database, Statement } from 'better-sqlite3';
import type { Clock } from '../Clock';
import { digestOf, newKey } from './secrets';

const day = 24 * 60 * 60 * 1000;
export const sessionDays = 30;
const codeMinutes = 5;

/** Sign-in sessions, and the codes that are traded for one. */
export class SessionTable {
  /** Each request asks for it. */
  private readonly valid: Statement<[string, number, number]>;

  constructor(
    private readonly db: Database,
    private readonly clock: Clock,
  ) {
    this.valid = db.prepare('SELECT 1 FROM sessions WHERE digest = ? AND uid = ? AND expires > ?');
  }

  /** Answers the session key. */
  start(uid: number): string {
    const key = newKey();
    this.db
      .prepare('INSERT INTO sessions (digest, uid, expires) VALUES (?, ?, ?)')
      .run(digestOf(key), uid, this.clock.now() + sessionDays * day);
    return key;
  }

  isValid(uid: number, key: string): boolean {
    return this.valid.get(digestOf(key), uid, this.clock.now()) !== undefined;
  }

  endAll(uid: number): void {
    this.db.prepare('DELETE FROM sessions WHERE uid = ?').run(uid);
  }

  /** The ticket key goes with codes whose user brings more, encrypted with it. */
  makeCode(uid: number, ticketKey: Buffer | null = null): string {
    const code = newKey();
    this.db
      .prepare('INSERT INTO sign_in_codes (digest, uid, ticket_key, expires) VALUES (?, ?, ?, ?)')
      .run(digestOf(code), uid, ticketKey, this.clock.now() + codeMinutes * 60_000);
    return code;
  }

  /** A code is good once. */
  takeCode(code: string): { uid: number; ticketKey: Buffer | null } | undefined {
    const row = this.db
      .prepare<[string], { uid: number; ticketKey: Buffer | null; expires: number }>(
        'DELETE FROM sign_in_codes WHERE digest = ? RETURNING uid, ticket_key AS ticketKey, expires',
      )
      .get(digestOf(code));
    return row && row.expires > this.clock.now() ? row : undefined;
  }

  dropExpired(): void {
    for (const table of ['sessions', 'sign_in_codes']) {
      this.db.prepare(`DELETE FROM ${table} WHERE expires <= ?`).run(this.clock.now());
    }
  }
}
