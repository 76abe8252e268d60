import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { channels } from '../../bridge/channels';
import type { ShellPage } from '../../shell/types';
import { BridgeRegistry } from '../bridge/registry';
import { DirectoryCache } from './DirectoryCache';
import { registerPageCacheHandlers } from './pageCacheHandlers';

const { library, feed, recycle, share, shareDir, meta } = channels.cache;

test('the small caches give back what they got, and are empty without a database', async () => {
  const registry = new BridgeRegistry();
  const directoryCache = new DirectoryCache(
    path.join(mkdtempSync(path.join(tmpdir(), 'caches-')), 'disk.db'),
  );
  registerPageCacheHandlers({ registry, directoryCache });
  const ask = (channel: string, args?: unknown) => registry.request({} as ShellPage, channel, [args]);

  expect(await ask(recycle.getItems)).toEqual([]);
  expect(await ask(feed.getDays)).toBeNull();
  directoryCache.open();

  await ask(library.upsertItems, [
    'photos',
    [
      { fileId: '1', filename: 'a.jpg' },
      { fileId: '2', filename: 'b' },
    ],
  ]);
  expect(await ask(library.getItems, 'photos')).toMatchObject([
    { file_id: '1', filename: 'a.jpg', size: 0, signature: '' },
    { file_id: '2' },
  ]);
  await ask(library.clearView, 'photos');
  expect(await ask(library.getItems, 'photos')).toEqual([]);

  for (const { store, items, keys, rows } of [
    {
      store: recycle,
      items: [{ key: 'a', isDir: true }, { key: 'b' }],
      keys: ['a'],
      rows: [{ key: 'b', is_dir: 0 }],
    },
    {
      store: share,
      items: [{ shareKey: 'a' }, { shareKey: 'b', sharePwd: 'x' }],
      keys: ['a'],
      rows: [{ share_key: 'b', share_pwd: 'x' }],
    },
  ]) {
    await ask(store.upsertItems, items);
    await ask(store.deleteItems, keys);
    expect(await ask(store.getItems)).toMatchObject(rows);
    await ask(store.clear);
    expect(await ask(store.getItems)).toEqual([]);
  }
  await ask(shareDir.upsertItems, [{ dirKey: 'd', members: [7] }]);
  expect(await ask(shareDir.getItems)).toMatchObject([{ dir_key: 'd', members_json: '[7]' }]);

  const days = [{ dayId: 20260101, dayServerVersion: '3', entries: [{ title: 'x' }] }];
  await ask(feed.saveDays, [{ dayId: 1, entries: [] }]);
  await ask(feed.saveDays, days);
  expect(await ask(feed.getDays)).toEqual({ days, serverVersion: '', finished: false });

  await ask(meta.set, ['disk', 'root', 5, '{}', '']);
  expect(await ask(meta.get, ['disk', 'root'])).toMatchObject({ updated_at: 5, cursor_json: '{}' });
  await ask(meta.delete, ['disk', 'root']);
  expect(await ask(meta.get, ['disk', 'root'])).toBeNull();
  directoryCache.close();
});
