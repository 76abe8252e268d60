import type { Database, Statement } from 'better-sqlite3';

interface Waiting {
  done: Promise<void>;
  resolve(): void;
  reject(error: unknown): void;
}

/** One transaction for many changes of one turn of the loop: one for each would take several times as long. */
export class TurnTransaction {
  private readonly begin: Statement;
  private readonly end: Statement;
  private waiting?: Waiting;

  constructor(private readonly db: Database) {
    this.begin = db.prepare('BEGIN');
    this.end = db.prepare('COMMIT');
  }

  /** Makes the change now. It stays when the answer settles. */
  add(change: () => void): Promise<void> {
    this.waiting ??= this.start();
    const { done } = this.waiting;
    change();
    return done;
  }

  /** Before the turn has ended, for whoever needs a transaction of their own. */
  commit(): void {
    const { waiting } = this;
    if (!waiting) return;
    this.waiting = undefined;
    try {
      this.end.run();
      waiting.resolve();
    } catch (error) {
      if (this.db.inTransaction) this.db.exec('ROLLBACK');
      waiting.reject(error);
    }
  }

  private start(): Waiting {
    this.begin.run();
    setImmediate(() => this.commit());
    let settle!: Omit<Waiting, 'done'>;
    const done = new Promise<void>((resolve, reject) => {
      settle = { resolve, reject };
    });
    done.catch(() => {}); // whoever has made a change may have lost interest in it
    return { done, ...settle };
  }
}
