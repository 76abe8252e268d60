import { expect, test } from 'vitest';
import type { DiskItem } from '../../../common/diskItem';
import { DiskLocalStore } from './DiskLocalStore';

test('rows that come one after the other are written together, and before anything else is asked', async () => {
  const asked: unknown[] = [];
  const invoke = async (channel: string, args: unknown) => void asked.push([channel.split('.').at(-1), args]);
  const store = new DiskLocalStore({ invoke, invokeSync: invoke } as never);
  const [a, b, c] = ['a', 'b', 'c'].map(key => ({ key }) as DiskItem);
  store.upsertItems('one', [a!]);
  store.upsertItems('two', [b!]);
  store.upsertItems('one', [c!]);
  expect(asked).toEqual([]);
  store.deleteItems('one', ['a']);
  const written = [
    ['upsertItemsAsync', ['one', [a, c]]],
    ['upsertItemsAsync', ['two', [b]]],
    ['deleteItemsAsync', ['one', ['a']]],
  ];
  expect(asked).toEqual(written);
  store.upsertItems('one', [b!]);
  await expect.poll(() => asked).toEqual([...written, ['upsertItemsAsync', ['one', [b]]]]);
});
