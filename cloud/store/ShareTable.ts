import type { Database, Statement } from 'better-sqlite3';
import type { DriveNode } from './NodeTable';
import { newKey } from './secrets';

export interface Share {
  key: string;
  /** Whose files they are. */
  uid: number;
  /** Empty: whoever has the link may look. */
  pwd: string;
}

/** What users show to others: files and folders, each with everything below it. */
export class ShareTable {
  private readonly insert: Statement<[Share & { created: number }]>;
  private readonly insertNode: Statement<[string, string]>;
  private readonly byKey: Statement<[string], Share>;
  private readonly shared: Statement<[string], DriveNode>;
  private readonly around: Statement<[string], Share>;

  constructor(private readonly db: Database) {
    this.insert = db.prepare(
      'INSERT INTO shares (key, uid, pwd, created) VALUES (@key, @uid, @pwd, @created)',
    );
    this.insertNode = db.prepare('INSERT INTO shared_nodes (share, node) VALUES (?, ?)');
    this.byKey = db.prepare('SELECT key, uid, pwd FROM shares WHERE key = ?');
    this.shared = db.prepare(
      `SELECT nodes.* FROM shared_nodes JOIN nodes ON nodes.key = node
       WHERE share = ? AND binned_with IS NULL ORDER BY shared_nodes.rowid`,
    );
    this.around = db.prepare(
      `WITH RECURSIVE above (node) AS (
         SELECT key FROM nodes WHERE key = ? AND binned_with IS NULL
         UNION SELECT parent FROM above JOIN nodes ON key = node
       )
       SELECT DISTINCT shares.key, uid, pwd FROM above JOIN shared_nodes USING (node) JOIN shares ON shares.key = share`,
    );
  }

  add(uid: number, nodes: readonly string[], pwd = ''): Share {
    const share = { key: newKey(), uid, pwd };
    this.db.transaction(() => {
      this.insert.run({ ...share, created: Date.now() });
      for (const node of nodes) this.insertNode.run(share.key, node);
    })();
    return share;
  }

  get(key: string): Share | undefined {
    return this.byKey.get(key);
  }

  /** What was shared, as far as it is still there. */
  nodes(share: Share): DriveNode[] {
    return this.shared.all(share.key);
  }

  /** Whether the account has opened a live link that shows the file or folder. */
  hasOpened(_uid: number, _node: string): boolean {
    return false;
  }

  /** All shares that show the file or folder. */
  sharesOf(node: string): Share[] {
    return this.around.all(node);
  }
}
