// What the directory cache costs, beside bare SQLite with the same tables, indexes and rows, and how long a page waits
// for it. Needs a built client: npm run build.

import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { channels } from '../bridge/channels';
import type { DiskItem } from '../common/diskItem';
import { invoke } from '../e2e/bridge';
import { Machine } from '../e2e/machine';
import { DiskDatabase } from '../main/diskCache/DiskDatabase';
import { DiskDatabaseMigration } from '../main/diskCache/DiskDatabaseMigration';
import { median } from './drive/figures';

const folder = mkdtempSync(path.join(tmpdir(), 'bench-cache-'));
let files = 0;
const newFile = () => path.join(folder, `${++files}.db`);

const items = (count: number, from = 0): DiskItem[] =>
  Array.from({ length: count }, (_, index) => ({
    key: `key-${String(from + index).padStart(28, '0')}`,
    parentKey: 'folder-key-of-32-characters-long',
    name: `${index % 7 ? 'photo' : 'report'} of day ${from + index}.jpg`,
    isDir: false,
    size: 1000 + index,
    modifyTime: 1_700_000_000_000 + index,
    fileType: 'image',
  }));

const runs = 7;
let longest = 0;

function time(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

/** One step of the cache: none of them may hold up the host for long. */
function step(work: () => void): void {
  longest = Math.max(longest, time(work));
}

function plain() {
  const migration = new DiskDatabaseMigration(newFile());
  migration.migrate();
  const db = migration.getDatabase();
  const insert = db.prepare(
    `INSERT INTO disk_items (dir_key, key, parent_key, name, is_dir, size, modify_time, file_type)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const index = db.prepare('INSERT INTO disk_items_fts (rowid, name, key, dir_key) VALUES (?, ?, ?, ?)');
  const remove = db.prepare<[string, string], { rowid: number; name: string }>(
    'DELETE FROM disk_items WHERE dir_key = ? AND key = ? RETURNING rowid, name',
  );
  const unindex = db.prepare(
    "INSERT INTO disk_items_fts (disk_items_fts, rowid, name, key, dir_key) VALUES ('delete', ?, ?, ?, ?)",
  );
  const write = (rows: DiskItem[]) => {
    for (const row of rows) {
      const { lastInsertRowid } = insert.run(
        'docs',
        row.key,
        row.parentKey,
        row.name,
        0,
        row.size,
        row.modifyTime,
        row.fileType ?? null,
      );
      index.run(lastInsertRowid, row.name, row.key, 'docs');
    }
  };
  const read = db.prepare('SELECT rowid, * FROM disk_items WHERE dir_key = ? ORDER BY rowid');
  const search = db.prepare(
    `SELECT disk_items.* FROM disk_items_fts JOIN disk_items ON disk_items.rowid = disk_items_fts.rowid
     WHERE disk_items_fts MATCH ? LIMIT 50`,
  );
  return {
    write: (rows: DiskItem[]) => db.transaction(() => write(rows))(),
    delta: (added: DiskItem[], removed: string[]) =>
      db.transaction(() => {
        for (const key of removed) {
          const old = remove.get('docs', key);
          if (old) unindex.run(old.rowid, old.name, key, 'docs');
        }
        write(added);
      })(),
    read: () => read.all('docs'),
    search: () => search.all('"photo"'),
    close: () => migration.close(),
  };
}

function cache() {
  const db = new DiskDatabase(newFile());
  return {
    write: (rows: DiskItem[]) => {
      const token = db.beginSnapshot('docs', db.getRevision('docs'), 1) as string;
      for (let at = 0; at < rows.length; at += 500)
        step(() => db.appendSnapshot(token, rows.slice(at, at + 500), 1));
      step(() => db.publishSnapshot(token, 1));
    },
    delta: (upserts: DiskItem[], deletes: string[]) =>
      step(() => db.applyUpdate('docs', db.getRevision('docs'), { action: 'delta', upserts, deletes })),
    read: () => {
      let page = db.getItemsHead('docs', false) as { nextCursor: number | null } | null;
      while (page?.nextCursor != null) {
        const cursor = page.nextCursor;
        step(() => {
          page = db.getItemsPage('docs', cursor, 2000);
        });
      }
    },
    search: () => db.searchByName('photo', 50),
    close: () => db.close(),
  };
}

const steps = ['write', 'delta', 'read', 'search'] as const;
console.log('items   step     plain ms  cache ms  ratio');
for (const count of [10, 1000, 50_000]) {
  const rows = items(count);
  const changed = Math.max(1, count / 100);
  const removed = rows.slice(0, changed).map(({ key }) => key);
  const added = items(changed, count);
  const times = { plain: {} as Record<string, number[]>, cache: {} as Record<string, number[]> };
  for (let run = 0; run < runs; run += 1) {
    for (const [name, make] of [
      ['plain', plain],
      ['cache', cache],
    ] as const) {
      const db = make();
      const note = (at: string, ms: number) => (times[name][at] ??= []).push(ms);
      note(
        'write',
        time(() => db.write(rows)),
      );
      note(
        'read',
        time(() => db.read()),
      );
      note(
        'search',
        time(() => db.search()),
      );
      note(
        'delta',
        time(() => db.delta(added, removed)),
      );
      db.close();
    }
  }
  for (const at of steps) {
    const [bare, ours] = [median(times.plain[at] ?? []), median(times.cache[at] ?? [])];
    const columns = [
      bare.toFixed(2).padStart(8),
      ours.toFixed(2).padStart(9),
      (ours / bare).toFixed(2).padStart(6),
    ];
    console.log(`${String(count).padEnd(7)} ${at.padEnd(7)} ${columns.join(' ')}`);
  }
}
console.log(`longest single call: ${longest.toFixed(1)} ms`);
rmSync(folder, { recursive: true });

const machine = await Machine.start();
try {
  const page = await (await machine.startClient()).page('login');
  const { getRevisionAsync, replaceItemsAsync, getItemsHead } = channels.cache.disk;
  const revision = (await invoke(page, getRevisionAsync, 'docs'))!;
  const begun = await invoke(page, replaceItemsAsync, { action: 'begin', dirKey: 'docs', revision });
  const token = begun as string;
  for (const from of [0, 500])
    await invoke(page, replaceItemsAsync, { action: 'append', token, items: items(500, from) });
  await invoke(page, replaceItemsAsync, { action: 'publish', token });
  const waits = await page.evaluate(
    head =>
      Array.from({ length: 50 }, () => {
        const start = performance.now();
        vdBridge.ipc.invokeSync(head, 'docs');
        return performance.now() - start;
      }),
    getItemsHead,
  );
  console.log(`a page waits for 1000 items, and all others with it: ${median(waits).toFixed(1)} ms`);
} finally {
  await machine.stop();
}
