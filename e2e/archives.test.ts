import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { CloudClient } from '../cloud/CloudClient';
import { downloadFile } from '../cloud/downloadFile';
import { uploadFile } from '../cloud/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { type Client, demoAccount } from './client';
import { Machine } from './machine';

const { DiskDirFileInfoList } = harbelOrdiskClient;

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = new CloudClient(Number(machine.env.VD_CLOUD_PORT));
  await cloud.signIn(demoAccount);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  cloud?.close();
  await machine?.stop();
});
beforeEach(() => cloud.control('POST', 'reset'));

/** A new folder with one of the archives that the cloud brings along, which is opened. Answers the folder's key. */
async function openArchive(name: string): Promise<string> {
  const path = `archive ${++opened}`;
  const filled = await cloud.control('POST', 'fill', { uid: demoAccount, path });
  const folder = (filled as { dir_key: string }).dir_key;
  const content = readFileSync(fileURLToPath(new URL(`../cloud/seed/kinds/${name}`, import.meta.url)));
  await uploadFile(cloud, { folder, name, content });
  await button('文件').click();
  const top = page.getByRole('navigation', { name: '面包屑导航' }).getByRole('button', { name: '全部' });
  if (await top.isVisible()) await top.click();
  await press('F5');
  await nameOf(path).click();
  await nameOf(name).click();
  return folder;
}
let opened = 0;

/** All that lies below a folder of the cloud, but for the archive itself. */
async function unpacked(folder: string, above = ''): Promise<Record<string, string>> {
  const { DirItem_items = [], FileItem_items = [] } = await cloud.call(DiskDirFileInfoList, {
    dir_key: folder,
    load_type: 1,
  });
  const found: Record<string, string> = {};
  for (const { filename, file_id } of FileItem_items) {
    if (!/zip|7z|rar$/.test(filename)) {
      found[above + filename] = String(await downloadFile(cloud, folder, file_id));
    }
  }
  for (const { dir_key, dir_name } of DirItem_items) {
    Object.assign(found, await unpacked(dir_key, `${above}${dir_name}/`));
  }
  return found;
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const nameOf = (name: string) => page.locator('[data-row-name]').getByText(name, { exact: true });
const press = (keys: string) => page.page().keyboard.press(keys);

test.each(['旧电脑.zip', '资料.7z', '资料.rar'])(
  '%s opens like a folder, and gives what was selected',
  async name => {
    const folder = await openArchive(name);
    await nameOf('报告').click();
    await nameOf('图表').click();
    await nameOf('借阅.csv').waitFor();
    await press('Alt+ArrowLeft');
    await nameOf('第一季度.txt').waitFor();
    await page.getByRole('navigation').getByRole('button', { name, exact: true }).click();
    for (const each of ['报告', '说明.txt'])
      await page.getByRole('checkbox', { name: each, exact: true }).click();
    await page.locator('.page-header').getByRole('button', { name: '解压到此处' }).click();
    await page.getByText('解压成功').waitFor();
    await press('Enter');
    await button('退出').click();
    await nameOf('说明.txt').waitFor();
    expect(await unpacked(folder)).toEqual({
      '说明.txt': '选中一个文件夹和一个文件，再解压到此处。\n',
      '报告/第一季度.txt': '报告：一月到三月，海边图书角共借出 312 本书。\n',
      '报告/图表/借阅.csv': '月份,本数\n一月,98\n二月,101\n三月,113\n',
    });
  },
);
