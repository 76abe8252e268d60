import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { createFolder } from '../cloud/client/createFolder';
import { GroupClient } from '../cloud/client/GroupClient';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { demoAccount, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let main: string;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  main = (await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {})).main_dir_key;
  await GroupClient.create(cloud, '合唱团');
  page = await (await machine.startClient()).signIn();
});
afterAll(() => machine?.stop());

const makeFolder = () => createFolder(cloud, main, '新的');
const deleteFolder = async () => {
  const dir_list = [{ pdir_key: main, ppdir_key: '', dir_key: await makeFolder(), dir_name: '新的' }];
  await cloud.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list, file_list: [] });
};
const makeAlbum = () => cloud.call(harbelFileLibClient.LibCreatePicGroup, { group_name: '新的' });
const makeSong = () => cloud.fill('/歌', 1, { ending: 'mp3' });

test.each([
  { path: '/', name: 'GetRecentFeedDayList', change: makeFolder },
  { path: '/files/recycle', name: 'DiskRecycleList', change: deleteFolder },
  { path: '/files/share-dir', name: 'ShareDirDirList', change: () => GroupClient.create(cloud, '新的') },
  { path: '/album', tab: '相册', name: 'LibGetPicGroup', change: makeAlbum },
  {
    path: '/files/all',
    tab: '音乐',
    name: 'LibNewPageListGet',
    change: makeSong,
    shows: '文件 1.mp3',
    times: 2,
  },
])('F5 on $path asks anew while an older answer is on its way', async step => {
  const { path, tab, name, change, shows = '新的', times = 1 } = step;
  await page.evaluate(path => {
    location.hash = path;
  }, path);
  if (tab) await page.getByRole('tab', { name: tab }).click();
  await page.getByText(shows, { exact: true }).filter({ visible: true }).waitFor({ state: 'detached' });
  const calls = async () => {
    const counts = (await cloud.control('GET', 'calls')) as Record<string, number>;
    return Object.entries(counts).find(([command]) => command.endsWith(name))?.[1];
  };
  const before = await until(calls);

  await cloud.control('PUT', 'faults', [{ match: { name }, after: true, delayMs: 1000, times }]);
  const refresh = () => page.page().keyboard.press('F5');
  await refresh();
  await expect.poll(calls).toBeGreaterThan(before);
  await change();
  await wait(300); // An impatient one would be held back.
  await refresh();
  const news = page.getByText(shows, { exact: true }).filter({ visible: true }).first();
  await news.waitFor();
  await wait(1000);
  expect(await news.count()).toBe(1);
});
