import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { DiskItem } from '../common/diskItem';
import { invoke, invokeSync } from './bridge';
import type { Client } from './client';
import { Machine } from './machine';

const { disk, album } = channels.cache;
const dirKey = 'folder';
const many = 5000;

let machine: Machine;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());

const items = (from: number, count: number): DiskItem[] =>
  Array.from({ length: count }, (_, index) => ({
    key: `k${from + index}`,
    parentKey: dirKey,
    name: `${from + index}.txt`,
    isDir: false,
    size: 1,
    modifyTime: 1,
  }));

/** Hands a listing over in parts, without publishing it. */
async function stage(count: number): Promise<string> {
  const revision = (await invoke(page, disk.getRevisionAsync, dirKey))!;
  const token = (await invoke(page, disk.replaceItemsAsync, { action: 'begin', dirKey, revision })) as string;
  for (let from = 0; from < count; from += 500) {
    const taken = await invoke(page, disk.replaceItemsAsync, {
      action: 'append',
      token,
      items: items(from, 500),
    });
    expect(taken).toBe(true);
  }
  return token;
}

async function readAll(): Promise<string[]> {
  const head = await invokeSync(page, disk.getItemsHead, dirKey);
  const keys = head?.items.map(item => item.key) ?? [];
  let cursor = head?.nextCursor ?? null;
  while (cursor !== null) {
    const next = await invoke(page, disk.getItemsPageAsync, [dirKey, cursor, 2000, head!.revision]);
    keys.push(...next!.items.map(item => item.key));
    cursor = next!.nextCursor;
  }
  return keys;
}

test('a big folder is there at once when it is published, and after a restart', async () => {
  await invoke(page, disk.replaceItemsAsync, { action: 'publish', token: await stage(500) });
  const old = await invokeSync(page, disk.getItemsHead, dirKey);
  expect(old).toMatchObject({ total: 500, nextCursor: null });

  const token = await stage(many);
  expect(await invokeSync(page, disk.getItemsHead, dirKey)).toEqual(old);
  await invoke(page, disk.replaceItemsAsync, { action: 'publish', token });
  await stage(1000); // never published

  await client.program.kill();
  client = await machine.startClient();
  page = await client.page('index');
  const head = await invokeSync(page, disk.getItemsHead, dirKey);
  expect([head?.total, head?.items.length]).toEqual([many, 500]);
  expect(await readAll()).toEqual(items(0, many).map(item => item.key));

  const gone = items(0, many - 1000).map(item => item.key);
  await invoke(page, disk.deleteItemsAsync, [dirKey, gone]);
  expect((await invokeSync(page, disk.getItemsHead, dirKey))?.total).toBe(1000);
});

test('another account sees no folders of the last one, and its albums stay', async () => {
  await invoke(page, album.saveSnapshotAsync, ['7', 'all', { photos: 3 }]);
  await invoke(page, channels.auth.logout).catch(() => {}); // the page goes before the answer
  const login = await client.page('login');
  expect(await invokeSync(login, disk.getItemsHead, dirKey)).toBeNull();
  await invoke(login, disk.upsertItemsAsync, [dirKey, items(0, 1)]);
  expect(await invoke(login, disk.getRevisionAsync, dirKey)).toBeUndefined();

  page = await client.signIn();
  expect(await invokeSync(page, disk.getItems, dirKey)).toEqual([]);
  expect(await invoke(page, disk.getRevisionAsync, dirKey)).toBeGreaterThan(0);
  expect(await invokeSync(page, album.getSnapshot, '7', 'all')).toEqual({ photos: 3 });
});
