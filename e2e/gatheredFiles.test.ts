import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { besideName, demoAccount, rowOf, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
});
afterAll(() => machine?.stop());

async function fill(path: string, files: number, ending = 'txt'): Promise<string[]> {
  const dir_key = await cloud.fill(path, files, { ending });
  const request = { dir_key, load_type: 1, count: 500 } as const;
  const { FileItem_items } = await cloud.call(harbelOrdiskClient.DiskDirFileInfoList, request);
  return FileItem_items.map(file => file.file_id);
}

const press = (keys: string) => page.page().keyboard.press(keys);
const row = (name: string) => rowOf(page, name);
const selectedCount = (count: number) => page.getByText(`已选择\u00A0${count}\u00A0项`);

test('files are marked as favourites, and listed the latest first until the mark is taken away', async () => {
  const keys = await fill('/喜欢', 250);
  await fill('/歌/甲', 130, 'mp3');
  await fill('/歌/乙', 120, 'flac');
  await cloud.control('PUT', 'refused-entries', { [keys[120]!]: 1000 });
  const client = await machine.startClient();
  page = await client.signIn();

  await page.locator('[data-row-name]').getByText('喜欢', { exact: true }).click();
  // Only a list that is whole can be selected whole.
  await until(async () => {
    await press('Control+a');
    return selectedCount(250).isVisible();
  });
  const mark = async () => {
    await page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
    await page.getByRole('menuitem', { name: '收藏', exact: true }).click();
  };
  await mark();
  await page.getByText('已收藏 249 项，1 项失败').waitFor();
  await cloud.control('PUT', 'refused-entries', {});
  await mark();
  await page.getByText('已收藏 1 项').waitFor();

  await page.getByRole('button', { name: '更多' }).first().click();
  await page.getByText('收藏夹', { exact: true }).click();
  await row('文件 201.txt').waitFor();
  // The menu keeps the focus until it has gone.
  await until(() => page.evaluate(() => document.activeElement?.matches('.list-body *')));
  await press('Home');
  await press('Shift+ArrowDown');
  await page.getByRole('toolbar').getByRole('button', { name: '取消收藏' }).click();
  await page.getByText('已取消收藏 2 项').waitFor();
  await row('文件 201.txt').waitFor({ state: 'detached' });
  const request = { lib_id: 101, load_type: 0, local_version: '0', group_id: 0, count: 500 };
  const { FileItem_items } = await cloud.call(harbelFileLibClient.LibInfoListGet, request);
  // The demo account has four of its own.
  expect(FileItem_items).toHaveLength(248 + 4);

  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskFileRename' }, retcode: 1000, times: 1 }]);
  await press('Home');
  await press('F2');
  await page.page().keyboard.type('晨歌');
  await press('Enter');
  await page.getByText('内部错误，服务器繁忙').waitFor();
  // What was refused can be tried again without typing it anew.
  const field = page.getByRole('dialog', { name: '重命名' }).getByRole('textbox');
  await until(async () => (await field.inputValue()) === '晨歌');
  await press('Enter');
  await page.getByText('重命名成功').waitFor();
});

test('songs from many folders stand in one list, and can be moved, renamed and deleted there', async () => {
  await page.getByRole('button', { name: '文件', exact: true }).click();
  await page.getByRole('navigation', { name: '面包屑导航' }).getByRole('button', { name: '全部' }).click();
  await page.getByRole('tab', { name: '音乐' }).click();
  await row('文件 1.mp3').waitFor();
  // The demo account has two songs of its own, which are older.
  await until(async () => {
    await press('End');
    return row('潮声小调.mp3').first().isVisible();
  });
  await press('Control+a');
  await selectedCount(252).waitFor();
  await press('Escape');

  await press('Home');
  await row('文件 1.mp3').click(besideName);
  await press('F2');
  await page.page().keyboard.type('晨歌');
  await press('Enter');
  await row('晨歌.mp3').waitFor();
  await page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem', { name: '移动到' }).click();
  await page.getByRole('dialog').getByRole('treeitem', { name: '全部' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '确认' }).click();
  await page.getByText('已移动 1 项').waitFor();
  await page.getByRole('tab', { name: '全部' }).click();
  await row('晨歌.mp3').waitFor();

  await cloud.control('PUT', 'faults', [{ match: { name: 'LibNewPageListGet' }, hang: true }]);
  await page.getByRole('tab', { name: '音乐' }).click();
  await row('晨歌.mp3').click(besideName);
  await press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await press('Enter');
  await page.getByText('已删除 1 项').waitFor();
  await row('晨歌.mp3').waitFor({ state: 'detached' });
});
