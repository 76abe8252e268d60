import type { Database, Statement } from 'better-sqlite3';
import type { ConfigItem } from '../../common/wire/harbelCloudConfig';

export class ConfigTable {
  private readonly read: Statement<[number, string], ConfigItem>;
  private readonly write: Statement<[number, string, string]>;

  constructor(private readonly db: Database) {
    this.read = db.prepare('SELECT key, value FROM config_items WHERE uid = ? AND key = ?');
    this.write = db.prepare('INSERT OR REPLACE INTO config_items (uid, key, value) VALUES (?, ?, ?)');
  }

  /** Only what is stored. */
  get(uid: number, keys: string[]): ConfigItem[] {
    return keys.flatMap(key => this.read.get(uid, key) ?? []);
  }

  set(uid: number, items: ConfigItem[]): void {
    this.db.transaction(() => {
      for (const { key, value } of items) this.write.run(uid, key, value);
    })();
  }
}
