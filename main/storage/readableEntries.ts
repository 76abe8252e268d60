import Database from 'better-sqlite3';

/**
 * What a damaged file still gives. Its index finds the entries behind a damaged page; a damaged index is gone round
 * by reading the table itself, from both ends.
 */
export function readableEntries(path: string): Map<string, string> {
  const entries = new Map<string, string>();
  attempt(() => {
    const db = new Database(path, { readonly: true });
    try {
      const value = db.prepare<[string], string>('SELECT value FROM kv WHERE key = ?').pluck();
      for (const order of ['ASC', 'DESC']) {
        const rows = db.prepare<[], { key: string; value: string }>(
          `SELECT key, value FROM kv NOT INDEXED ORDER BY rowid ${order}`,
        );
        attempt(() => {
          for (const row of rows.iterate()) entries.set(row.key, row.value);
        });
        const keys = db.prepare<[], string>(`SELECT key FROM kv ORDER BY key ${order}`).pluck();
        attempt(() => {
          for (const key of keys.iterate()) attempt(() => entries.set(key, value.get(key)!));
        });
      }
    } finally {
      db.close();
    }
  });
  for (const [key, value] of entries) {
    if (typeof key !== 'string' || typeof value !== 'string') entries.delete(key);
  }
  return entries;
}

function attempt(work: () => void): void {
  try {
    work();
  } catch {
    // The same entries may be found by another of the ways.
  }
}
