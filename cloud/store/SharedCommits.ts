import type { Database } from 'better-sqlite3';

interface Change {
  /** Answers what tells its caller how it went. */
  make(): () => void;
  fail(error: unknown): void;
}

/**
 * Changes that come in one turn are committed together: that takes longer than to make them. Each is made whole or not at
 * all, and answered when it is written.
 */
export class SharedCommits {
  private waiting: Change[] = [];

  constructor(private readonly db: Database) {}

  add<T>(work: () => T): Promise<T> {
    return new Promise((resolve, reject) => {
      const make = () => {
        try {
          const done = this.db.transaction(work)();
          return () => resolve(done);
        } catch (error) {
          return () => reject(error);
        }
      };
      if (this.waiting.push({ make, fail: reject }) === 1) setImmediate(() => this.commit());
    });
  }

  private commit(): void {
    const changes = this.waiting;
    this.waiting = [];
    try {
      const answers = this.db.transaction(() => changes.map(({ make }) => make()))();
      for (const answer of answers) answer();
    } catch (error) {
      for (const { fail } of changes) fail(error);
    }
  }
}
