import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame, Locator } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { createFolder } from '../cloud/client/createFolder';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, dropFiles, rowOf, until } from './client';
import { noteOpened } from './editors';
import { Machine } from './machine';

const { DiskFileRename, DiskFileStarSet, DiskUserInfoGet } = harbelOrdiskClient;
const password = 'open sesame';

let machine: Machine;
let cloud: CloudClient;
let drive: CloudFiles;
let box: SafeBoxClient;
let client: Client;
let page: Frame;
let main: string;
/** In the main folder. */
let folder: string;
/** Where the path of what an application gets is written down. */
let opened: string;
beforeAll(async () => {
  machine = await Machine.start();
  opened = noteOpened(machine, 'text/plain');
  cloud = machine.cloudClient();
  drive = await CloudFiles.of(cloud);
  main = (await cloud.call(DiskUserInfoGet, {})).main_dir_key;
  folder = await createFolder(cloud, main, '日记');
  for (const name of ['files', 'search', 'home']) await upload(`${name}.txt`, Buffer.from(name));
  const { file_id } = await upload('favorites.txt', Buffer.from('favorites'));
  const file = [{ pdir_key: folder, ppdir_key: main, file_id, filename: 'favorites.txt' }];
  await cloud.call(DiskFileStarSet, { file, add_star: true, to_modify_mtime: true });
  for (const [name, background] of Object.entries({ album: 'teal', photos: 'orange' })) {
    const picture = sharp({ create: { width: 40, height: 30, channels: 3, background } });
    await upload(`${name}.jpg`, await picture.jpeg().toBuffer());
  }
  box = await new SafeBoxClient(cloud).setUp(password);
  client = await machine.startClient();
  page = await client.signIn();
  await rowOf(page, '日记').dblclick(besideName);
  await rowOf(page, 'files.txt').waitFor();
});
afterAll(() => machine?.stop());

const upload = (name: string, content: Buffer) => uploadFile(cloud, { folder, name, content });
const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const top = () => page.getByRole('navigation', { name: '面包屑导航' }).getByRole('button', { name: '全部' });
const cards = () => page.locator('[data-row-id]:visible');

/** Answers the file of this machine in which an application edits it. */
async function openCopyOf(name: string): Promise<string> {
  writeFileSync(opened, '');
  await rowOf(page, name).dblclick(besideName);
  return until(() => readFileSync(opened, 'utf8').trim());
}

async function search(name: string): Promise<void> {
  await press('全局搜索文件名');
  await page.getByPlaceholder('全局搜索文件名').fill(name);
  await page.page().keyboard.press('Enter');
}

const places: { place: string; name: string; find(): Promise<Locator> }[] = [
  { place: 'all files', name: 'files.txt', find: async () => rowOf(page, 'files.txt') },
  {
    place: 'the favourites',
    name: 'favorites.txt',
    async find() {
      await press('更多');
      await page.getByText('收藏夹', { exact: true }).click();
      return rowOf(page, 'favorites.txt');
    },
  },
  {
    place: 'the results of a search',
    name: 'search.txt',
    async find() {
      await search('search.txt');
      return rowOf(page, 'search.txt');
    },
  },
  {
    place: 'all photos',
    name: 'photos.jpg',
    async find() {
      await press('照片');
      return cards().first();
    },
  },
  {
    place: 'an album',
    name: 'album.jpg',
    async find() {
      await page.getByRole('tab', { name: '相册' }).click();
      await page.getByText('未分组').click();
      return cards().first();
    },
  },
  {
    place: 'home',
    name: 'home.txt',
    async find() {
      await press('首页');
      return rowOf(page, 'home.txt').first();
    },
  },
];

async function moveIn(row: Locator, beforeAnswer: () => unknown = () => {}): Promise<void> {
  await row.click({ button: 'right' });
  await page.getByRole('menuitem', { name: '移入保险箱', exact: true }).click();
  const yes = page.getByRole('alertdialog').getByRole('button', { name: '确定' });
  await yes.waitFor();
  await beforeAnswer();
  await yes.click();
}

test.for(places)('a file is moved into the locked box from $place, and leaves it', async ({ find, name }) => {
  const row = await find();
  const id = await row.getAttribute('data-row-id');
  await moveIn(row);
  await expect.poll(() => box.names()).toContain(name);
  await page.locator(`[data-row-id="${id}"]`).filter({ visible: true }).waitFor({ state: 'detached' });
});

test('the folder that they lay in has forgotten them, also when the service is silent', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, hang: true }]);
  await press('文件');
  await page.getByText('日记').filter({ visible: true }).waitFor();
  for (const { name } of places) expect(await page.getByText(name, { exact: true }).count()).toBe(0);
  await cloud.control('PUT', 'faults', []);
});

/** The service does once what it is asked, and nobody hears of it. */
const loseAnswerOf = (name: string) =>
  cloud.control('PUT', 'faults', [{ match: { name }, times: 1, after: true, drop: true }]);

test('a move whose answer gets lost counts', async () => {
  await uploadFile(cloud, { folder, name: 'unheard.txt', content: Buffer.from('unheard') });
  await page.page().keyboard.press('F5');
  await loseAnswerOf('SafeBoxMoveIn');
  await moveIn(rowOf(page, 'unheard.txt'));
  await page.getByText('已移入保险箱').waitFor();
});

test('what is moved out again is what it was', async () => {
  await press('首页');
  await press('保险箱');
  await page.getByPlaceholder('请输入保险箱密码').fill(password);
  await page.page().keyboard.press('Enter');
  await rowOf(page, 'home.txt').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '移出保险箱' }).click();
  await page.getByRole('dialog').getByText('日记').click();
  await loseAnswerOf('SafeBoxMoveOut');
  await page.getByRole('dialog').getByRole('button', { name: '确认移出' }).click();
  await page.getByText('已移出 1 项').waitFor();
  await rowOf(page, 'home.txt').waitFor({ state: 'detached' });
  await press('文件');
  await rowOf(page, 'home.txt').waitFor();
  const { files } = await drive.list(folder);
  expect(files.map(({ filename }) => filename)).toEqual(['home.txt']);
  expect(await drive.contentOf(files[0]!)).toEqual(Buffer.from('home'));
});

test('a move that never arrived is no success, though the document has got another name elsewhere', async () => {
  await cloud.ask(`/create?type=tdoc&pdirKey=${folder}`);
  const { files } = await drive.list(folder);
  const { file_id, filename } = files.find(({ ext_info }) => ext_info?.valdren_docs_info)!;
  await page.page().keyboard.press('F5');
  await cloud.control('PUT', 'faults', [{ match: { name: 'SafeBoxMoveIn' }, times: 1, drop: true }]);
  await moveIn(rowOf(page, filename), () =>
    cloud.call(DiskFileRename, { pdir_key: folder, file_id, filename: 'renamed' }),
  );
  await page.getByText('网络不可用，请检查网络连接').waitFor();
});

test('a document that is open can still be saved when nobody knows whether it has moved', async () => {
  const name = 'open.txt';
  await upload(name, Buffer.from('old'));
  await page.page().keyboard.press('F5');
  const copy = await openCopyOf(name);
  await moveIn(rowOf(page, name), () =>
    cloud.control('PUT', 'faults', [{ match: { path: '/' }, drop: true }]),
  );
  await rowOf(page, name).waitFor({ state: 'detached' });
  await cloud.control('PUT', 'faults', []);
  await rowOf(page, name).waitFor();
  writeFileSync(copy, 'new');
  const content = async () => {
    const { files } = await drive.list(folder);
    return String(await drive.contentOf(files.find(({ filename }) => filename === name)!));
  };
  await expect.poll(content).toBe('new');
});

test('a folder takes the last save of a document deep in it along, and no copy stays here', async () => {
  const way = ['外', '中', '内'];
  let inner = main;
  for (const name of way) inner = await createFolder(cloud, inner, name);
  await uploadFile(cloud, { folder: inner, name: 'plan.txt', content: Buffer.from('old') });
  await top().click();
  await page.page().keyboard.press('F5');
  for (const name of way) await rowOf(page, name).dblclick(besideName);
  const copy = await openCopyOf('plan.txt');
  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, delayMs: 2000 }]);
  await top().click();
  await moveIn(rowOf(page, '外'), () => writeFileSync(copy, 'the last save'));
  await rowOf(page, '外').waitFor({ state: 'detached' });
  const { file_list } = await box.list(inner);
  expect(file_list).toMatchObject([{ filename: 'plan.txt', file_size: 'the last save'.length }]);
  await expect.poll(() => existsSync(copy)).toBe(false);
});

test('of what another device has moved into the box no copy and no name stays here', async () => {
  const outer = await createFolder(cloud, main, '别处');
  const inner = await createFolder(cloud, await createFolder(cloud, outer, '中'), '内');
  await uploadFile(cloud, { folder: inner, name: 'secret.txt', content: Buffer.from('secret') });
  await page.page().keyboard.press('F5');
  for (const name of ['别处', '中', '内']) await rowOf(page, name).dblclick(besideName);
  const copy = await openCopyOf('secret.txt');
  await search('别处');
  await box.moveIn([outer]);
  // The folder that was open there has gone.
  await press('文件');
  await rowOf(page, '别处').waitFor({ state: 'detached' });
  await expect.poll(() => existsSync(copy)).toBe(false);
  await press('全局搜索文件名');
  expect(await page.getByText('别处').filter({ visible: true }).count()).toBe(0);
  await press('文件');
});

test('nor does a copy of what the open box lists', async () => {
  const { file_id } = await upload('diary.txt', Buffer.from('diary'));
  await rowOf(page, '日记').dblclick(besideName);
  const copy = await openCopyOf('diary.txt');
  await press('首页');
  await box.moveIn([file_id]);
  await press('保险箱');
  await rowOf(page, 'diary.txt').waitFor();
  await expect.poll(() => existsSync(copy)).toBe(false);
  await press('文件');
  await top().click();
});

test('a folder takes along what is still on its way into it', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, delayMs: 2000 }]);
  const source = path.join(machine.folder, '上传中');
  mkdirSync(source);
  for (const name of ['a.txt', 'b.txt']) writeFileSync(path.join(source, name), name);
  await dropFiles(page, [source]);
  await rowOf(page, '上传中').waitFor();
  await moveIn(rowOf(page, '上传中'));
  await rowOf(page, '上传中').waitFor({ state: 'detached' });
  const { dir_list } = await box.list();
  const { file_list } = await box.list(dir_list.find(({ dir_name }) => dir_name === '上传中')!.dir_key);
  expect(file_list).toHaveLength(2);
});

test('the list of transfers no longer names what was uploaded there', async () => {
  await press('传输');
  await page.getByRole('tab', { name: /^完成/ }).click();
  await page.getByText('p***n.txt').waitFor();
  expect(await page.getByText('plan.txt').filter({ visible: true }).count()).toBe(0);
});

test.each([
  {
    end: 'the line was back to tell',
    name: 'away.txt',
    faults: [
      { match: { name: 'SafeBoxMoveIn' }, times: 1, after: true, drop: true },
      { match: { path: '/' }, drop: true },
    ],
    hasMoved: () => rowOf(page, 'away.txt').waitFor({ state: 'detached' }),
  },
  {
    end: 'the answer came',
    name: 'slow.txt',
    faults: [{ match: { name: 'SafeBoxMoveIn' }, after: true, hang: true }],
    hasMoved: () =>
      expect
        .poll(async () => (await box.list()).file_list.map(({ filename }) => filename))
        .toContain('slow.txt'),
  },
])(
  'no copy stays of a document that has moved, though the client ended before $end',
  async ({ name, faults, hasMoved }) => {
    await upload(name, Buffer.from(name));
    await press('文件');
    await rowOf(page, '日记').dblclick(besideName);
    const copy = await openCopyOf(name);
    await moveIn(rowOf(page, name), () => cloud.control('PUT', 'faults', faults));
    await hasMoved();
    await client.quit();
    expect(existsSync(copy)).toBe(true);
    await cloud.control('PUT', 'faults', []);
    client = await machine.startClient();
    page = await client.page('index');
    await expect.poll(() => existsSync(copy)).toBe(false);
  },
);

test('a move that was still waiting when the client ended is told after the next start', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, hang: true }]);
  const source = path.join(machine.folder, '未到');
  mkdirSync(source);
  writeFileSync(path.join(source, 'late.txt'), 'late');
  await press('文件');
  await dropFiles(page, [source]);
  await rowOf(page, '未到').waitFor();
  await moveIn(rowOf(page, '未到'));
  await page.getByText('正在上传的内容完成后，将移入保险箱').waitFor();
  await client.quit();
  page = await (await machine.startClient()).page('index');
  await page.getByRole('alertdialog', { name: '移入保险箱失败' }).getByText('未到').waitFor();
});
