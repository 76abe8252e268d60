import { expect, test } from 'vitest';
import { StoredSetting } from './StoredSetting';

interface Transfer {
  folder: string;
  limit: number;
}

/** A host that answers late, and refuses limits above 100. */
function hostWith(record: Transfer) {
  const saved: Transfer[] = [];
  const host = {
    record,
    saved,
    isGone: false,
    async read() {
      await Promise.resolve();
      if (host.isGone) throw new Error('gone');
      return host.record;
    },
    async write(next: Transfer) {
      await Promise.resolve();
      if (next.limit > 100) throw new Error('refused');
      host.record = next;
      saved.push(next);
    },
  };
  return host;
}

const limit = (value: number) => (record: Transfer) => ({ ...record, limit: value });

test('a change shows at once, and keeps what another window has saved since', async () => {
  const host = hostWith({ folder: '/old', limit: 0 });
  const setting = new StoredSetting(host, { folder: '', limit: 0 });
  await setting.load();
  host.record = { folder: '/new', limit: 0 };
  const saved = setting.change(limit(5));
  expect(setting.get().value).toEqual({ folder: '/old', limit: 5 });
  await saved;
  expect(host.record).toEqual({ folder: '/new', limit: 5 });
  expect(setting.get()).toEqual({ value: host.record, hasFailed: false });
});

test('quick changes end in the last one, and those that wait go together', async () => {
  const host = hostWith({ folder: '/', limit: 0 });
  const setting = new StoredSetting(host, host.record);
  const saved = setting.change(limit(1));
  for (const value of [2, 3]) void setting.change(limit(value));
  await Promise.resolve();
  await Promise.resolve();
  void setting.change(limit(4));
  await saved;
  expect(host.saved.map(record => record.limit)).toEqual([3, 4]);
});

test('a refused change shows what the host has, and the next one is free of it', async () => {
  const host = hostWith({ folder: '/', limit: 7 });
  const setting = new StoredSetting(host, host.record);
  await setting.change(limit(101));
  expect(setting.get()).toEqual({ value: { folder: '/', limit: 7 }, hasFailed: true });
  await setting.change(limit(8));
  expect(setting.get()).toEqual({ value: { folder: '/', limit: 8 }, hasFailed: false });
});

test('nothing is saved over a record that could not be read', async () => {
  const host = hostWith({ folder: '/kept', limit: 7 });
  const setting = new StoredSetting(host, { folder: '', limit: 0 });
  host.isGone = true;
  await setting.load();
  await setting.change(limit(5));
  expect(setting.get()).toEqual({ value: { folder: '', limit: 0 }, hasFailed: true });
  expect(host.saved).toEqual([]);
});
