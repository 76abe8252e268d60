import type { Database } from 'better-sqlite3';

/** How a folder or file was after a change. */
export interface NodeChange {
  /** In milliseconds since 1970. */
  time: number;
  key: string;
  parent: string;
  name: string;
  /** Of a file's content. */
  sha: string | null;
  version: number;
  binned_with: string | null;
  in_safe_box: 0 | 1;
  /** Deleted for good. */
  is_gone: 0 | 1;
}

/** All changes of folders and files since somebody first asked. Until then it costs nothing. */
export class NodeHistory {
  constructor(private readonly db: Database) {}

  list(): NodeChange[] {
    // The table and its triggers are temporary: they end with this connection.
    this.db.exec(`
      CREATE TEMP TABLE IF NOT EXISTS node_changes
        (time INTEGER, key TEXT, parent TEXT, name TEXT, sha TEXT, version INTEGER, binned_with TEXT,
         in_safe_box INTEGER, is_gone INTEGER);
      ${trigger('made', 'INSERT', 'new', 0)}
      ${trigger('changed', 'UPDATE OF parent, name, sha, binned_with, in_safe_box', 'new', 0)}
      ${trigger('dropped', 'DELETE', 'old', 1)}
    `);
    return this.db.prepare<[], NodeChange>('SELECT * FROM node_changes ORDER BY rowid').all();
  }
}

const trigger = (name: string, event: string, node: 'new' | 'old', isGone: 0 | 1) => `
  CREATE TEMP TRIGGER IF NOT EXISTS node_${name} AFTER ${event} ON main.nodes BEGIN
    INSERT INTO node_changes VALUES (CAST(unixepoch('subsec') * 1000 AS INTEGER), ${node}.key, ${node}.parent,
      ${node}.name, ${node}.sha, ${node}.version, ${node}.binned_with, ${node}.in_safe_box, ${isGone});
  END;`;
