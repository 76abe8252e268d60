import Database from 'better-sqlite3';
import { textOfError } from '../../common/textOfError';
import { MIGRATIONS, type Migration } from './migrations';

/** Opens the cache's file and brings its schema up to date. */
export class DiskDatabaseMigration {
  private readonly db: Database.Database;

  constructor(path: string) {
    // Nobody waits long for a cache that another program holds.
    this.db = new Database(path, { timeout: 1000 });
    try {
      this.db.pragma('journal_mode = WAL');
      this.db.pragma('foreign_keys = ON');
      // Said outright: the library takes FULL in the run that creates a file, and NORMAL later.
      this.db.pragma('synchronous = NORMAL');
      // Nobody finds names in the file that the user has moved into the safe box.
      this.db.pragma('secure_delete = ON');
    } catch (error) {
      this.db.close();
      throw error;
    }
  }

  migrate(): void {
    const current = this.getCurrentVersion();
    for (const migration of MIGRATIONS) {
      if (migration.version > current) this.applyMigration(migration);
    }
  }

  getDatabase(): Database.Database {
    return this.db;
  }

  getCurrentVersion(): number {
    return this.db.pragma('user_version', { simple: true }) as number;
  }

  applyMigration({ version, description, sql }: Migration): void {
    try {
      this.db.transaction(() => {
        this.db.exec(sql);
        this.db.pragma(`user_version = ${version}`);
      })();
    } catch (error) {
      const reason = textOfError(error);
      throw new Error(`数据库迁移失败（version=${version}，desc="${description}"）: ${reason}`, {
        cause: error,
      });
    }
  }

  close(): void {
    this.db.close();
  }
}
