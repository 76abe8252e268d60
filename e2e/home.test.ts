import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { createFolder } from '../cloud/client/createFolder';
import { downloadFile } from '../cloud/client/downloadFile';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { besideName, demoAccount, dropFiles, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  page = await (await machine.startClient()).signIn();
  await page.getByRole('button', { name: '首页', exact: true }).click();
});
afterAll(() => machine?.stop());

const { DiskUserInfoGet, DiskFileRename, DiskFileStarSet, DiskDirFileBatchMove } = harbelOrdiskClient;

const rows = () => page.locator('[data-row-id]');
const rowsOf = (name: string) => rows().filter({ has: page.getByText(name, { exact: true }) });
const confirmDeletion = async () => {
  await page.getByRole('alertdialog', { name: '删除文件' }).waitFor();
  await page.page().keyboard.press('Enter');
};
const firstRows = (count: number) =>
  rows().evaluateAll(
    (rows, count) =>
      rows.slice(0, count).map(row => {
        const [, name, time] = row.children;
        return `${name!.textContent} ${time!.textContent!.split('\u2002')[1]}`;
      }),
    count,
  );

test('home lists what was done, newest first, as long as its file is there', async () => {
  const { main_dir_key: main } = await cloud.call(DiskUserInfoGet, {});
  const at = { pdir_key: main, ppdir_key: '' };
  const folder = await createFolder(cloud, main, '合同');
  const content = Buffer.from('租赁');
  const { file_id } = await uploadFile(cloud, { folder: main, name: 'a.txt', content });
  const file = { ...at, file_id, filename: '租约.txt' };
  await cloud.call(DiskFileRename, { ...file, src_filename: 'a.txt' });
  await cloud.call(DiskDirFileBatchMove, {
    src_pdir_key: main,
    src_ppdir_key: '',
    dst_pdir_key: folder,
    dst_ppdir_key: main,
    dir_list: [],
    file_list: [file],
    file_exist_option: 2,
  });
  await cloud.call(DiskFileStarSet, { file: [file], add_star: true, to_modify_mtime: true });
  await downloadFile(cloud, folder, file_id);

  const keys = page.page().keyboard;
  await keys.press('F5');
  const list = ['下载', '收藏', '移动', '重命名', '上传'].map(action => `租约.txt ${action}`);
  await until(async () => (await firstRows(1))[0] === list[0]);
  expect(await firstRows(6)).toEqual([...list, '合同 创建']);

  await rows().first().click(besideName);
  await keys.press('Delete');
  await confirmDeletion();
  await rowsOf('租约.txt').first().waitFor({ state: 'detached' });
  expect(await firstRows(1)).toEqual(['合同 创建']);

  await cloud.call(harbelOrdiskClient.DiskRecycleDirFileBatchRestore, {
    dir_list: [],
    file_list: [{ recycle_file_id: file_id }],
    dst_pdir_key: folder,
  });
  await keys.press('F5');
  await until(async () => (await firstRows(5)).join() === list.join());
});

test('the next name of an online document replaces all of the old one, also behind a dot', async () => {
  const file_id = (await cloud.ask('/create?type=tdoc')).headers.location!.split('/').at(-1)!;
  await cloud.call(DiskFileRename, { pdir_key: '', file_id, filename: '计划 1.2' });
  await page.page().keyboard.press('F5');
  await rowsOf('计划 1.2').first().click(besideName);
  await page.page().keyboard.press('F2');
  await page.page().keyboard.type('预算');
  await page.page().keyboard.press('Enter');
  await rowsOf('预算').first().waitFor();
});

test('pictures that are dropped on home stand there as one row that can be downloaded, and are deleted together', async () => {
  const files = Array.from({ length: 12 }, (_, at) => {
    const file = path.join(machine.folder, `${at}.svg`);
    writeFileSync(file, `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="${at + 1}"/>`);
    return file;
  });
  await dropFiles(page, files);
  await page.getByRole('dialog').getByRole('button', { name: '开始上传' }).click();
  const group = rowsOf('12张图片');
  await group.waitFor();
  await group.click(besideName);
  const match = { name: 'PageGetRecentFeedDetail' };
  // All together are a large download, which the first ones aren't.
  await cloud.control('PUT', 'faults', [{ match, fields: { file_size: 10 * 1024 ** 2 } }]);
  await page.getByRole('toolbar').getByRole('button', { name: '下载', exact: true }).click();
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).click();
  await cloud.control('PUT', 'faults', [{ match, retcode: 1020, times: 1 }]);
  await page.page().keyboard.press('Delete');
  await page.getByText('文件/目录无效').waitFor();
  expect(await page.getByRole('alertdialog').count()).toBe(0);

  // Whoever has gone to another page meanwhile isn't asked there.
  await cloud.control('PUT', 'faults', [{ match, bytesPerSecond: 1 }]);
  await page.page().keyboard.press('Delete');
  await page.getByRole('button', { name: '文件', exact: true }).click();
  await page.getByText('处理中...').waitFor();
  await cloud.control('PUT', 'faults', []);
  await page.getByText('处理中...').waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '首页', exact: true }).click();
  await confirmDeletion();
  await group.waitFor({ state: 'detached' });
  const { file_list } = await cloud.call(harbelOrdiskClient.DiskRecycleList, {
    start: 0,
    count: 50,
    sort_field: 0,
    reverse_order: false,
  });
  expect(file_list.filter(file => file.filename.endsWith('.svg'))).toHaveLength(12);
});

test('a folder that is made in the files stands on home when one comes back', async () => {
  await page.getByRole('button', { name: '新建' }).click();
  await page.getByRole('menuitem', { name: '文件夹' }).click();
  await page.getByRole('textbox').and(page.locator(':focus')).fill('新合同');
  await page.page().keyboard.press('Enter');
  await page.getByRole('button', { name: '首页', exact: true }).click();
  await rowsOf('新合同').waitFor();
});

test('the rest of a day comes below the row where the keys are', async () => {
  await cloud.control('POST', 'activity', { uid: demoAccount, days: 1 });
  await page.page().keyboard.press('F5');
  const more = page.getByRole('button', { name: '查看更多' }).first();
  await more.waitFor();
  const above = await more.evaluate(button => {
    const row = button.closest('[role=row]')!.previousElementSibling as HTMLElement;
    return row.dataset.rowId;
  });
  await more.press('Enter');
  await expect.poll(() => page.locator(':focus').getAttribute('data-row-id')).toBe(above);
});

test('recent files stay when they cannot be loaded again, and the reason stands above them', async () => {
  const match = { name: 'GetRecentFeedDayList' };
  await page.evaluate(() => {
    location.hash = '/files/recent';
  });
  const list = page.locator('.files-recent-page');
  await list.getByText('今天', { exact: true }).waitFor();
  await cloud.control('PUT', 'faults', [{ match, retcode: 1020 }]);
  // Refreshes that follow each other too soon are held back.
  await wait(300);
  await page.page().keyboard.press('F5');
  await list.getByText('加载失败：文件/目录无效').waitFor();
  expect(await list.locator('[data-row-id]').count()).toBeGreaterThan(1);
  await cloud.control('PUT', 'faults', []);
  await list.getByText('加载失败').waitFor({ state: 'detached' });
});
