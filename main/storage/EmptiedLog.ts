import type { Database } from 'better-sqlite3';

const quietMs = 1000;

/**
 * Beside a database lies the log of its last changes. What was deleted or replaced still stands there, perhaps the names of
 * files that are in the safe box by now. So it is emptied whenever nobody has written for a moment.
 */
export class EmptiedLog {
  private readonly timer: NodeJS.Timeout;

  constructor(private readonly db: Database) {
    this.timer = setTimeout(() => this.empty(), quietMs).unref();
  }

  grows(): void {
    this.timer.refresh();
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  private empty(): void {
    try {
      this.db.pragma('wal_checkpoint(TRUNCATE)');
    } catch {} // the disk is full, or somebody is writing: then it comes after a later change
  }
}
