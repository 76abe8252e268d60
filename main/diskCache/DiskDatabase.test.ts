import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import { deleteAlbumSnapshot, readAlbumSnapshot, writeAlbumSnapshot } from './albumSnapshots';
import { DiskDatabase } from './DiskDatabase';
import { openDiskDatabase } from './openDiskDatabase';

const open: DiskDatabase[] = [];
afterEach(() => {
  vi.useRealTimers();
  for (const db of open.splice(0)) db.close();
});

function database(file = path.join(mkdtempSync(path.join(tmpdir(), 'disk-cache-')), 'disk.db')) {
  const db = new DiskDatabase(file);
  open.push(db);
  return { db, file };
}

const item = (index: number, more: Partial<DiskItem> = {}): DiskItem => ({
  key: `k${index}`,
  parentKey: 'docs',
  name: `report ${index}.txt`,
  isDir: false,
  size: index,
  modifyTime: 1,
  ...more,
});
const items = (count: number, from = 0) => Array.from({ length: count }, (_, index) => item(from + index));

function publish(db: DiskDatabase, dirKey: string, listing: DiskItem[], page = 1) {
  const token = db.beginSnapshot(dirKey, db.getRevision(dirKey), page);
  if (!token) throw new Error('no snapshot');
  for (let at = 0; at < listing.length; at += 500)
    db.appendSnapshot(token, listing.slice(at, at + 500), page);
  return db.publishSnapshot(token, page);
}

const diary = item(1, { name: 'diary.txt' });

test.each<[when: string, write: (db: DiskDatabase) => void, forget: (db: DiskDatabase) => void]>([
  [
    'an item has left its folder',
    db => db.upsertItems('docs', [diary]),
    db => db.deleteItems('docs', [diary.key]),
  ],
  ['the account has ended', db => db.upsertItems('docs', [diary]), db => db.resetDiskCache()],
  [
    'the albums are forgotten',
    db => writeAlbumSnapshot(db.getRawDb(), '7', 'all', { photos: [diary] }),
    db => deleteAlbumSnapshot(db.getRawDb(), '7'),
  ],
])('soon after %s, the names are nowhere on the disk', async (_when, write, forget) => {
  const { db, file } = database();
  const folder = path.dirname(file);
  const holders = () =>
    readdirSync(folder).filter(name => readFileSync(path.join(folder, name)).includes(diary.name));
  write(db);
  await expect.poll(holders).toEqual(['disk.db']);
  forget(db);
  await expect.poll(holders).toEqual([]);
});

test('a large listing replaces the old one in one step and comes back in order', () => {
  const { db } = database();
  publish(db, 'docs', [item(-1)]);
  const before = db.getRevision('docs');
  const token = db.beginSnapshot('docs', before, 1) as string;
  expect(db.appendSnapshot(token, items(501), 1)).toBe(false);
  for (let at = 0; at < 2500; at += 500) expect(db.appendSnapshot(token, items(500, at), 1)).toBe(true);
  expect(db.getItems('docs').map(({ key }) => key)).toEqual(['k-1']);
  expect(db.searchByName('report 2499')).toEqual([]);

  const revision = db.publishSnapshot(token, 1);
  const head = db.getItemsHead('docs', false);
  expect(head).toMatchObject({ total: 2500, revision });
  const read = [...(head?.items ?? [])];
  for (let cursor = head?.nextCursor; cursor != null; ) {
    const page = db.getItemsPage('docs', cursor, 9999, revision as number);
    read.push(...(page?.items ?? []));
    cursor = page?.nextCursor ?? null;
  }
  expect(read).toEqual(items(2500));
  expect(db.getItemsPage('docs', 0, 10, before)).toBeNull();
  expect(db.getItems('docs')).toEqual([]);
  expect(db.searchByName('report 2499')).toHaveLength(1);
});

test('only the page that began a snapshot writes it, and any change to the folder dooms it', () => {
  const { db } = database();
  const token = db.beginSnapshot('docs', 0, 1) as string;
  expect(db.appendSnapshot(token, items(1), 2)).toBe(false);
  db.discardSnapshot(token, 2);
  expect(db.appendSnapshot(token, items(1), 1)).toBe(true);
  db.upsertItems('docs', [item(7)]);
  expect(db.publishSnapshot(token, 1)).toBe(false);
  expect(db.beginSnapshot('docs', 0, 1)).toBe(false);
});

test('a folder that was never listed takes no change and does not look cached', () => {
  const { db } = database();
  const delta = { action: 'delta' as const, upserts: [item(1)], deletes: [] };
  expect(db.applyUpdate('docs', 0, delta)).toBe(false);
  db.upsertItems('docs', [item(1)]);
  expect(db.getItemsHead('docs', false)).toBeNull();
  expect(db.applyUpdate('docs', db.getRevision('docs'), delta)).toBe(false);

  publish(db, 'docs', items(3));
  const revision = db.getRevision('docs');
  const renamed = item(1, { name: 'renamed.txt', thumbUrl: 'http://thumb/1' });
  const next = db.applyUpdate('docs', revision, {
    action: 'delta',
    upserts: [renamed, item(9)],
    deletes: ['k0'],
  });
  expect(next).toBeGreaterThan(revision);
  expect(db.getItems('docs')).toEqual([renamed, item(2), item(9)]);
  // The index knows the new name only.
  expect(db.searchByName('renamed').map(({ key }) => key)).toEqual(['k1']);
  expect(db.searchByName('report 1')).toEqual([]);
  expect(db.searchByName('" OR name:"report')).toEqual([]);

  db.applyUpdate('docs', next as number, { action: 'clear' });
  expect(db.getItemsHead('docs', false)).toBeNull();
});

test('40,000 keys go in one call', () => {
  const { db } = database();
  publish(db, 'docs', items(40_001));
  db.deleteItems(
    'docs',
    items(40_000).map(({ key }) => key),
  );
  expect(db.getItems('docs').map(({ key }) => key)).toEqual(['k40000']);
});

test('an idle snapshot and what an earlier run left staged are cleared away', () => {
  vi.useFakeTimers();
  const { db, file } = database();
  const rows = (of: DiskDatabase) => of.getRawDb().prepare('SELECT count(*) FROM disk_items').pluck().get();
  const idle = db.beginSnapshot('docs', 0, 1) as string;
  db.appendSnapshot(idle, items(500), 1);
  vi.advanceTimersByTime(30_000);
  expect(db.publishSnapshot(idle, 1)).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(rows(db)).toBe(0);

  db.appendSnapshot(db.beginSnapshot('docs', 0, 1) as string, items(500), 1);
  db.close();
  const again = database(file).db;
  expect(rows(again)).toBe(500);
  vi.advanceTimersByTime(6000);
  expect(rows(again)).toBe(0);
});

test('a reset forgets every folder and every revision, and keeps the albums', () => {
  const { db } = database();
  const revision = publish(db, 'docs', items(2)) as number;
  writeAlbumSnapshot(db.getRawDb(), '7', 'groups', { groups: [] });
  db.resetDiskCache();
  expect(db.getItemsHead('docs', false)).toBeNull();
  expect(db.beginSnapshot('docs', revision, 1)).toBe(false);
  expect(db.beginSnapshot('other', 0, 1)).toBe(false);
  expect(readAlbumSnapshot(db.getRawDb(), '7', 'groups')).toEqual({ groups: [] });
});

test('a damaged file makes way for an empty cache', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'disk-cache-'));
  writeFileSync(
    path.join(folder, 'disk.db'),
    'not a database, but long enough to be read as one '.repeat(100),
  );
  const db = openDiskDatabase(path.join(folder, 'disk.db'));
  open.push(db);
  publish(db, 'docs', items(1));
  expect(db.getItems('docs')).toHaveLength(1);
  expect(readdirSync(folder).filter(name => /^disk\.db\.corrupt-\d+$/.test(name))).toHaveLength(1);
});

test('albums: 20 groups a person stay, and only valid names and sizes are kept', () => {
  const db = database().db.getRawDb();
  vi.useFakeTimers();
  for (let group = 1; group <= 21; group += 1) {
    writeAlbumSnapshot(db, '7', `group:${group}`, { group });
    vi.advanceTimersByTime(1);
  }
  expect(readAlbumSnapshot(db, '7', 'group:1')).toBeNull();
  expect(readAlbumSnapshot(db, '7', 'group:21')).toEqual({ group: 21 });
  for (const [uid, scope] of [
    ['', 'all'],
    ['7'.repeat(65), 'all'],
    ['7', 'Groups'],
    ['7', 'group:'],
    ['7', 'group:1a'],
  ] as const) {
    writeAlbumSnapshot(db, uid, scope, {});
    expect(readAlbumSnapshot(db, uid, scope)).toBeNull();
  }
  writeAlbumSnapshot(db, '7', 'all', ['kept']);
  writeAlbumSnapshot(db, '7', 'all', 'x'.repeat(3));
  writeAlbumSnapshot(db, '7', 'all', { large: 'x'.repeat(2 * 1024 * 1024) });
  expect(readAlbumSnapshot(db, '7', 'all')).toEqual(['kept']);
  deleteAlbumSnapshot(db, '7', 'all');
  expect(readAlbumSnapshot(db, '7', 'all')).toBeNull();
});
