import type { Database } from 'better-sqlite3';

const quietMs = 1000;
const longestMs = 5000;

/**
 * Beside a database lies the log of its last changes. What was deleted or replaced still stands there, perhaps the names of
 * files that are in the safe box by now. So it is emptied whenever nobody has written for a moment, and now and then while
 * somebody writes on and on.
 */
export class EmptiedLog {
  private readonly timer: NodeJS.Timeout;
  private grownSince?: number;

  constructor(private readonly db: Database) {
    this.timer = setTimeout(() => this.empty(), quietMs).unref();
  }

  grows(): void {
    const now = performance.now();
    this.grownSince ??= now;
    if (now - this.grownSince < longestMs) this.timer.refresh();
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  private empty(): void {
    this.grownSince = undefined;
    try {
      this.db.pragma('wal_checkpoint(TRUNCATE)');
    } catch {} // the disk is full, or somebody is writing: then it comes after a later change
  }
}
