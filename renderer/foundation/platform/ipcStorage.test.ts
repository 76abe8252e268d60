import { afterEach, expect, test, vi } from 'vitest';
import { channels } from '../../../bridge/channels';
import { makeVdBridge } from '../../../bridge/page/vdBridge';
import type { StorageEntry } from '../../../common/storageRecords';
import { createIpcStorage } from './ipcStorage';

afterEach(() => vi.unstubAllGlobals());

/** A page over a host that keeps its entries in a map and answers only what storage asks. */
function pageWithHost({ imported = true, local = {} as Record<string, string>, refuses = false } = {}) {
  vi.stubGlobal('location', { origin: 'file://' });
  vi.stubGlobal('localStorage', {
    ...local,
    getItem: (key: string) => local[key] ?? null,
    setItem: (key: string, value: string) => void (local[key] = value),
    removeItem: (key: string) => void delete local[key],
  });
  const held = new Map([
    ['theme', 'dark'],
    ['list', 'long'],
  ]);
  const asked: string[] = [];
  let tellChange = (_change: unknown) => {};
  const { ipc } = makeVdBridge({
    sync(channel, [argument]) {
      if (refuses) throw new Error('no host');
      asked.push(channel);
      if (channel === channels.storage.legacyStatus) return imported;
      if (channel === channels.storage.get) return held.get(argument as string) ?? null;
      if (channel === channels.storage.entries)
        return [...held].map(([key, value]) => [key, value === 'long' ? null : value]);
      for (const [key, value] of (argument as { entries: [string, string][] }).entries) held.set(key, value);
      return 1;
    },
    send: (_channel, [entry]) => void held.set((entry as StorageEntry).key, (entry as StorageEntry).value),
    request: async () => undefined,
    onPush(_channel, listener) {
      tellChange = listener;
      return () => {};
    },
    pathForFile: () => '',
  });
  return {
    storage: createIpcStorage(ipc),
    reads: () => asked.filter(channel => channel === channels.storage.get).length,
    changeElsewhere(key: string, value: string) {
      held.set(key, value);
      tellChange({ key });
    },
    held,
    local,
  };
}

test('the host is asked only for what is long or changed by another page, and once', () => {
  const { storage, reads, changeElsewhere } = pageWithHost();
  const readTwice = (key: string) => [storage.getString(key), storage.getString(key)];
  expect(readTwice('theme')).toEqual(['dark', 'dark']);
  expect(readTwice('missing')).toEqual([undefined, undefined]);
  expect(reads()).toBe(0);

  expect(readTwice('list')).toEqual(['long', 'long']);
  expect(reads()).toBe(1);

  changeElsewhere('missing', 'found');
  expect(readTwice('missing')).toEqual(['found', 'found']);
  expect(reads()).toBe(2);
});

test('transfer lists are always asked for: the host notes what they name', () => {
  const { storage, reads } = pageWithHost();
  expect(storage.getString('transfer_tasks_1:a0')).toBeUndefined();
  expect(reads()).toBe(1);
});

test('a page sees what it wrote without asking the host', () => {
  const { storage, reads, held } = pageWithHost();
  storage.setString('theme', 'light');
  expect(storage.getString('theme')).toBe('light');
  storage.removeKey('theme');
  expect(storage.getString('theme')).toBeUndefined();
  expect(reads()).toBe(0);
  expect(held.get('theme')).toBe('light');
});

test('entries that pages once kept themselves move to the host, under their bare names', () => {
  const { held } = pageWithHost({ imported: false, local: { 'harbel:view': 'grid', other: 'stays' } });
  expect([...held]).toEqual([
    ['theme', 'dark'],
    ['list', 'long'],
    ['view', 'grid'],
  ]);
});

test('without the host a page keeps its entries itself', () => {
  const { storage, local } = pageWithHost({ refuses: true });
  storage.setString('view', 'grid');
  expect(storage.getString('view')).toBe('grid');
  expect(local['harbel:view']).toBe('grid');
});
