import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DirSnapshotCache, snapshotOf } from './DirSnapshotCache';
import { ListCache } from './ListCache';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const item = (key: string) => ({ key, parentKey: 'd', name: key, isDir: false, size: 0, modifyTime: 0 });
const sort = { field: 'name', order: 'asc' } as const;

test('the list used least recently goes first, and only reading is a use', () => {
  const cache = new DirSnapshotCache({ maxEntries: 2 });
  for (const dirKey of ['a', 'b']) cache.set(dirKey, snapshotOf({ dirKey, sort }, [item('1')]));
  cache.get('a');
  cache.patchItem('b', '1', { name: 'new' });
  cache.set('c', snapshotOf({ dirKey: 'c', sort }, []));
  expect(['a', 'b', 'c'].map(dirKey => cache.get(dirKey) !== undefined)).toEqual([true, false, true]);
});

test('a list grows old after its last change', () => {
  const cache = new ListCache<{ key: string }>({
    maxEntries: 1,
    ttlMs: 1000,
    itemKeyExtractor: ({ key }) => key,
  });
  cache.set('list', [{ key: 'a' }]);
  vi.advanceTimersByTime(1000);
  expect(cache.isStale('list')).toBe(false);
  cache.addItems('list', [{ key: 'a' }]);
  vi.advanceTimersByTime(1);
  expect(cache.isStale('list')).toBe(true);
  cache.addItems('list', [{ key: 'b' }, { key: 'a' }], 'append');
  expect(cache.get('list')?.items.map(({ key }) => key)).toEqual(['a', 'b']);
  expect(cache.isStale('list')).toBe(false);
});

test('a folder counts what is added and removed, also of the part that it does not hold', () => {
  const cache = new DirSnapshotCache();
  const whole = snapshotOf({ dirKey: 'd', sort }, [item('1'), item('2')]);
  for (const [hasMore, total] of [
    [false, 2],
    [true, 9],
  ] as const) {
    cache.set('d', { ...whole, hasMore, total: hasMore ? 10 : 2 });
    cache.addItems('d', [item('0'), item('1')]);
    cache.removeItems('d', ['2', 'x']);
    expect(cache.get('d')).toMatchObject({ hasMore, total, items: [item('0'), item('1')] });
  }
  cache.addItems('never listed', [item('1')]);
  expect(cache.get('never listed')).toBeUndefined();
});
