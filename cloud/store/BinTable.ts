import type { Database } from 'better-sqlite3';
import type { DriveNode } from './NodeTable';
import { newKey } from './secrets';

/** An entry of the recycle bin; what lay below it comes and goes with it. */
export interface BinEntry extends DriveNode {
  recycle_key: string;
  deleted: number;
  expires: number;
}

export class BinTable {
  constructor(private readonly db: Database) {}

  add(uid: number, node: string, deleted: number, expires: number): void {
    this.db
      .prepare('INSERT INTO bin (recycle_key, node, uid, deleted, expires) VALUES (?, ?, ?, ?, ?)')
      .run(newKey(), node, uid, deleted, expires);
  }

  /** The last deleted first. */
  list(uid: number, start: number, count: number): BinEntry[] {
    return this.db
      .prepare<unknown[], BinEntry>(
        `SELECT nodes.*, recycle_key, deleted, expires FROM bin JOIN nodes ON key = node
         WHERE bin.uid = ? ORDER BY id DESC LIMIT ? OFFSET ?`,
      )
      .all(uid, count, start);
  }

  count(uid: number): { files: number; dirs: number } {
    return this.db
      .prepare<[number], { files: number; dirs: number }>(
        `SELECT count(*) - total(is_dir) AS files, total(is_dir) AS dirs FROM bin JOIN nodes ON key = node
         WHERE bin.uid = ?`,
      )
      .get(uid)!;
  }

  /** By either key: the bin's own or that of the node. */
  find(uid: number, key: string): BinEntry | undefined {
    return this.db
      .prepare<unknown[], BinEntry>(
        `SELECT nodes.*, recycle_key, deleted, expires FROM bin JOIN nodes ON key = node
         WHERE bin.uid = ? AND (recycle_key = ? OR node = ?)`,
      )
      .get(uid, key, key);
  }

  expired(uid: number, now: number): string[] {
    const nodes = this.db.prepare('SELECT node FROM bin WHERE uid = ? AND expires <= ?').pluck();
    return nodes.all(uid, now) as string[];
  }

  drop(node: string): void {
    this.db.prepare('DELETE FROM bin WHERE node = ?').run(node);
  }
}
