import { hash, randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { harbelOdOfflineDownloadClient } from '../common/wire/harbelOdOfflineDownloadClient';
import { answerDialog } from './answerDialog';
import { CloudFiles } from './CloudFiles';
import type { Client } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';
import { startWebSources, type WebSources } from './webSources';

let machine: Machine;
let web: WebSources;
let cloud: CloudClient;
let drive: CloudFiles;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  web = await startWebSources();
  cloud = machine.cloudClient();
  drive = await CloudFiles.of(cloud);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  web?.stop();
  await machine?.stop();
});

const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

async function openInput(): Promise<void> {
  await button('文件').click();
  await button('新建').click();
  await page.getByRole('menuitem', { name: 'BT/磁力链下载' }).click();
}

async function addLinks(...links: string[]): Promise<void> {
  await openInput();
  await page.getByRole('tab', { name: '链接下载' }).click();
  await page.getByRole('dialog').getByRole('textbox').fill(links.join('\n'));
  await button('下一步').click();
}

const isAdded = () => page.getByText('已添加到离线下载').last().waitFor();

/** The SHA-1 of each file below a folder of the main folder, by its path. */
async function filesIn(folder: string): Promise<Record<string, string>> {
  const entries = Object.entries(await drive.tree());
  return Object.fromEntries(entries.filter(([path, sha]) => path.startsWith(`${folder}/`) && sha));
}

test('links are fetched into the drive, one or several at once', async () => {
  const names = ['海.txt', 'a b.bin', '3.txt', '4.txt'];
  for (const name of names) web.files.set(name, randomBytes(50_000));
  await addLinks(web.linkTo(names[0]!));
  await isAdded();
  await addLinks(...names.slice(1).map(web.linkTo));
  await isAdded();
  const wanted = Object.fromEntries(
    names.map(name => [`离线下载/${name}`, hash('sha1', web.files.get(name)!)]),
  );
  await expect.poll(() => filesIn('离线下载')).toEqual(wanted);
  await page.getByText('离线下载', { exact: true }).waitFor();
});

test('of a torrent and of a magnet link come the chosen files, into the chosen folder', async () => {
  const contents = {
    'a.txt': randomBytes(20_000),
    'sub/b.txt': randomBytes(5000),
    'c.txt': randomBytes(30_000),
  };
  const { torrent, magnet } = await web.addTorrent('相册', contents);
  writeFileSync(path.join(machine.env.HOME!, '相册.torrent'), torrent);
  const dialog = page.getByRole('dialog', { name: '相册' });

  const takeTwo = async () => {
    const hasFocus = () =>
      dialog.getByRole('button', { name: '保存(3)' }).evaluate(button => button.matches(':focus'));
    await expect.poll(hasFocus).toBe(true);
    await dialog.getByRole('checkbox', { name: 'a.txt' }).click();
    await dialog.getByRole('button', { name: '修改' }).click();
    await page.getByRole('treeitem', { name: '文档' }).click();
    await button('确定').click();
    await dialog.getByRole('button', { name: '保存(2)' }).click();
    await isAdded();
  };
  const taken = (folder: string) => ({
    [`文档/${folder}/sub/b.txt`]: hash('sha1', contents['sub/b.txt']),
    [`文档/${folder}/c.txt`]: hash('sha1', contents['c.txt']),
  });

  await openInput();
  await button('选择本地BT文件').click();
  await answerDialog(client, async files => {
    await files.getByText('相册.torrent').click();
    await files.getByRole('button', { name: '打开' }).click();
  });
  await takeTwo();
  await expect.poll(() => filesIn('文档')).toMatchObject(taken('相册'));

  await addLinks(magnet);
  await takeTwo();
  await expect.poll(() => filesIn('文档')).toMatchObject(taken('相册(1)'));
  expect(Object.keys(await filesIn('文档')).filter(name => name.endsWith('/a.txt'))).toEqual([]);
});

test('a dead link says why and is asked for again, and what is removed is gone from the service', async () => {
  await addLinks(web.linkTo('gone.txt'), web.linkTo('never.txt'));
  await isAdded();
  const transfers = transferPage(page);
  await transfers.open('下载');
  const row = transfers.row('gone.txt');
  await row.getByText('链接已失效').waitFor();

  web.files.set('gone.txt', Buffer.from('back'));
  await transfers.press('重试失败项');
  await transfers.open('完成');
  await row.waitFor();
  expect(await filesIn('离线下载')).toMatchObject({ '离线下载/gone.txt': hash('sha1', Buffer.from('back')) });

  const { OdGetTaskList } = harbelOdOfflineDownloadClient;
  const tasks = async () => (await cloud.call(OdGetTaskList, {})).task_list.map(task => task.task_name);
  expect(await tasks()).toEqual(expect.arrayContaining(['gone.txt', 'never.txt']));
  await row.getByRole('button', { name: '删除任务' }).click();
  await row.waitFor({ state: 'detached' });
  await transfers.open('下载');
  await transfers.press('清空失败项');
  await transfers.row('never.txt').waitFor({ state: 'detached' });
  expect(await tasks()).not.toEqual(expect.arrayContaining([expect.stringMatching(/gone|never/)]));
});
