import type { Database } from 'better-sqlite3';

const largestPayload = 2 * 1024 * 1024;
const groupsKept = 20;

const isValid = (uid: unknown, scope: unknown): boolean =>
  typeof uid === 'string' &&
  uid.length >= 1 &&
  uid.length <= 64 &&
  typeof scope === 'string' &&
  /^(groups|all|group:[0-9]+)$/.test(scope);

export function readAlbumSnapshot(db: Database, uid: string, scope: string): unknown {
  if (!isValid(uid, scope)) return null;
  const text = db
    .prepare('SELECT payload_json FROM album_snapshots WHERE uid = ? AND scope = ?')
    .pluck()
    .get(uid, scope);
  if (typeof text !== 'string') return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Keeps what the album page last showed. What is too large is not kept, and the older snapshot stays. */
export function writeAlbumSnapshot(db: Database, uid: string, scope: string, payload: unknown): void {
  if (!isValid(uid, scope) || payload === null || typeof payload !== 'object') return;
  const text = JSON.stringify(payload);
  if (text.length > largestPayload) return;
  db.transaction(() => {
    db.prepare(
      `INSERT INTO album_snapshots (uid, scope, updated_at, payload_json) VALUES (?, ?, ?, ?)
       ON CONFLICT (uid, scope) DO UPDATE SET updated_at = excluded.updated_at, payload_json = excluded.payload_json`,
    ).run(uid, scope, Date.now(), text);
    if (!scope.startsWith('group:')) return;
    // Several groups can be written in one millisecond; the one at hand counts as the newest.
    db.prepare(
      `DELETE FROM album_snapshots WHERE uid = @uid AND scope LIKE 'group:%' AND scope NOT IN (
         SELECT scope FROM album_snapshots WHERE uid = @uid AND scope LIKE 'group:%'
         ORDER BY updated_at DESC, scope = @scope DESC LIMIT @kept)`,
    ).run({ uid, scope, kept: groupsKept });
  })();
}

/** Without a scope, all of the account. */
export function deleteAlbumSnapshot(db: Database, uid: string, scope?: string): void {
  if (!isValid(uid, scope ?? 'all')) return;
  db.prepare('DELETE FROM album_snapshots WHERE uid = @uid AND scope = coalesce(@scope, scope)').run({
    uid,
    scope: scope ?? null,
  });
}
