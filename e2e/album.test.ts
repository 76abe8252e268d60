import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { uploadFile } from '../cloud/client/uploadFile';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { type Client, demoAccount, dropFiles } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  client = await machine.startClient();
  page = await client.signIn();
  await page.getByRole('button', { name: '照片', exact: true }).click();
  await page.getByRole('tab', { name: '相册' }).waitFor();
});
afterAll(() => machine?.stop());

const { LibCreatePicGroup, LibDeletePicGroup, LibGetPicGroup, LibNewPageListGet, LibPageListGet } =
  harbelFileLibClient;

/** Pictures of this machine that were taken on these days. */
const photosOf = (days: string[]) =>
  Promise.all(
    days.map(async day => {
      const file = path.join(machine.folder, `${day}.jpg`);
      const DateTimeOriginal = `${day.replaceAll('-', ':')} 08:00:00`;
      await sharp({ create: { width: 40, height: 30, channels: 3, background: 'teal' } })
        .withExif({ IFD2: { DateTimeOriginal } })
        .jpeg()
        .toFile(file);
      return file;
    }),
  );
const startUpload = () => page.getByRole('dialog').getByRole('button', { name: '开始上传' }).click();
const card = (name: string) => page.locator('[data-row-id]').filter({ hasText: name });
const choose = async (name: string, entry: string) => {
  await card(name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry }).click();
};
const openTab = (name: string) => page.getByRole('tab', { name, exact: true }).click();

test('photos that were uploaded stand under their dates, and on home in one row', async () => {
  const days = ['2030-03-01', '2030-03-02', '2030-03-03'];
  const text = path.join(machine.folder, 'text.txt');
  writeFileSync(text, 'text');
  const folder = path.join(machine.folder, 'folder');
  mkdirSync(folder);
  symlinkSync('nowhere', path.join(folder, 'dead.jpg'));
  await dropFiles(page, [...(await photosOf(days)), text, folder]);
  await page.getByText('已过滤 1 个非图片文件').waitFor();
  await startUpload();
  for (const day of days) await page.getByText(day, { exact: true }).waitFor();
  await page.getByRole('button', { name: '首页', exact: true }).click();
  await page.getByText('3张图片', { exact: true }).waitFor();
  await page.getByRole('button', { name: '照片', exact: true }).click();
});

test('photos that are uploaded into an album join it also after a quit, but no older one that has the name of one of them', async () => {
  const { main_dir_key: folder } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  const days = ['2031-03-01', '2031-03-02', '2031-03-03'];
  const content = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>');
  await uploadFile(cloud, { folder, name: `${days[1]}.jpg`, content });
  const { group_id } = await cloud.call(LibCreatePicGroup, { group_name: '旅行' });
  await openTab('相册');
  await page.page().keyboard.press('F5');
  await card('旅行').click();
  await page.getByText('该相册暂无照片').waitFor();

  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, held: true }]);
  await dropFiles(page, await photosOf(days));
  await startUpload();
  const log = async () => (await cloud.control('GET', 'log')) as LoggedRequest[];
  const sent = async () => (await log()).filter(({ status }) => status === undefined);
  await expect.poll(sent).toHaveLength(days.length);
  expect(await client.quit()).toBe(0);
  client = await machine.startClient();
  page = await client.page('index');
  await page.getByRole('button', { name: '照片', exact: true }).click();
  await openTab('相册');
  await card('旅行').click();
  await cloud.control('PUT', 'faults', []);
  await page.getByText('已把 2 张照片加入当前相册，1 张因同名冲突未加入').waitFor();
  const { FileItem_items: photos } = await cloud.call(LibNewPageListGet, {
    lib_id: 2,
    group_id,
    sort_type: 3,
    is_desc_order: true,
    count: 100,
    local_version: '',
  });
  expect(photos.map(({ filename }) => filename)).toEqual(['2031-03-03.jpg', '2031-03-01.jpg']);
  for (const day of [days[0]!, days[2]!]) await page.getByText(day, { exact: true }).waitFor();
});

test('albums stay as they are when the service refuses a change, and the reason is told', async () => {
  const keys = page.page().keyboard;
  // Out of the open one.
  await keys.press('Alt+ArrowLeft');
  await card('旅行').waitFor();
  const albums = await cloud.call(LibGetPicGroup, {});
  const dialog = page.locator('[role$=dialog]');
  const confirm = () => dialog.getByRole('button', { name: '确定' }).click();
  const refuse = (name: string, retcode: number) =>
    cloud.control('PUT', 'faults', [{ match: { name }, retcode, times: 1 }]);

  await refuse('LibModPicGroup', 1051);
  await choose('旅行', '重命名');
  await keys.type('家');
  await keys.press('Enter');
  await page.getByText('文件/目录名重名错误').waitFor();
  // What was typed can be corrected, or given up.
  await keys.press('Escape');
  await card('旅行').waitFor();

  await refuse('LibDeletePicGroup', 1020);
  await choose('旅行', '删除');
  await confirm();
  await page.getByText('文件/目录无效').waitFor();
  await card('旅行').waitFor();

  await refuse('LibSetGroupCover', 1020);
  await choose('旅行', '更换封面');
  await page.getByRole('radio', { name: '2031-03-01.jpg' }).check();
  await confirm();
  await page.getByText('更换封面失败').waitFor();
  await dialog.getByRole('button', { name: '取消' }).click();

  await refuse('LibCreatePicGroup', 1080);
  await card('新建相册').click();
  await dialog.getByRole('textbox').press('Enter');
  await dialog.getByText('文件/目录名过长').waitFor();
  expect(await cloud.call(LibGetPicGroup, {})).toEqual(albums);
  await confirm();
  await card('未命名(0)').waitFor();
});

test('photos stay where they are on the screen while others come and go, and each is listed once', async () => {
  await cloud.control('POST', 'photos', { path: '/照片', photos: 400, years: 10, albums: 2 });
  await openTab('全部');
  const keys = page.page().keyboard;
  await keys.press('F5');
  const year = new Date().getFullYear() - 7;
  const heading = (year: number) => page.getByRole('button', { name: `${year}年`, exact: true });
  const foldAll = () => page.getByRole('radio', { name: '年', exact: true }).dblclick();
  await foldAll();
  for (let each = year - 2; each < year + 7; each += 1) await heading(each).waitFor();
  await heading(year).dblclick();

  const list = page.locator('.photo-view .list-body');
  const photos = page.getByTitle(`IMG_${year}`);
  await photos.nth(30).scrollIntoViewIfNeeded();
  const names = await photos.evaluateAll(cards => cards.map(card => (card as HTMLElement).title));
  const [watched, ...others] = names.slice(24, 30).map(name => page.getByTitle(name));
  const place = await watched!.boundingBox();
  const height = () => list.evaluate(({ scrollHeight }) => scrollHeight);
  const before = await height();
  await dropFiles(page, await photosOf(['2032-03-01', '2032-03-02', '2032-03-03']));
  await startUpload();
  await expect.poll(height).toBeGreaterThan(before);
  expect(await watched!.boundingBox()).toEqual(place);

  for (const other of others) await other.click({ modifiers: ['Control'] });
  await keys.press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click();
  await page.getByText('已删除 5 项').waitFor();
  await watched!.click({ modifiers: ['Control'] });
  await keys.press('F2');
  await page.getByRole('textbox', { name: '文件名' }).fill('家');
  await keys.press('Enter');
  await page.getByTitle('家.jpg').waitFor();

  await foldAll();
  const files: string[] = [];
  for (let before = -1; files.length > before; ) {
    before = files.length;
    const query = { lib_id: 2, group_id: 0, sort_type: 3, offset: files.length, count: 100 };
    const { FileItem_items: next } = await cloud.call(LibPageListGet, query);
    files.push(...next.map(({ filename }) => filename));
  }
  const listed = await list.evaluate(async list => {
    const names = new Map<string, string>();
    for (list.scrollTop = 0; ; list.scrollTop += 400) {
      await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      for (const { dataset, title } of list.querySelectorAll<HTMLElement>('[data-row-id]'))
        names.set(dataset.rowId!, title);
      const isAtEnd = list.scrollTop + list.clientHeight >= list.scrollHeight - 1;
      if (isAtEnd && list.textContent.includes('已经到底了')) return [...names.values()];
    }
  });
  expect(listed).toEqual(files);
  await keys.press('Control+a');
  await page.getByText(`已选择 ${files.length} 项`).waitFor();

  const showAs = (view: string) => page.getByRole('radio', { name: view }).click();
  await showAs('列表视图');
  const oldest = files.at(-1)!;
  await list.evaluate(list => list.scrollTo(0, list.scrollHeight));
  await page.getByText(oldest).waitFor();
  // There the same photos take a fraction of the height.
  await showAs('宫格视图');
  await page.getByTitle(oldest).waitFor();
});

test('an album that is gone leads back to the others', async () => {
  const { groups = [] } = await cloud.call(LibGetPicGroup, {});
  const { group_id, group_name } = groups.at(-1)!;
  // The page may not hear of it before the click.
  await cloud.control('PUT', 'faults', [{ match: { name: 'LibGetPicGroup' }, times: 1000, drop: true }]);
  await cloud.call(LibDeletePicGroup, { group_id, group_name });
  await openTab('相册');
  await card(group_name).click();
  await cloud.control('PUT', 'faults', []);
  await page.getByText(`“${group_name}”已不存在`).waitFor();
  await card('旅行').waitFor();
  // Neither does Back lead into it.
  await page.page().keyboard.press('Alt+ArrowLeft');
  await page.waitForFunction(id => history.state.usr?.album === id, group_id);
  await card('旅行').click();
  await page.getByText('2031-03-01', { exact: true }).waitFor();
});

test('the first album can be made where the service lists none at all', async () => {
  await openTab('全部');
  await openTab('相册');
  await card('旅行').waitFor();
  await cloud.control('PUT', 'faults', [{ match: { name: 'LibGetPicGroup' }, fields: { groups: [] } }]);
  await page.page().keyboard.press('F5');
  await page.getByText('暂无相册').waitFor();
  await page.getByRole('button', { name: '新建相册' }).click();
  await page.getByRole('dialog', { name: '新建相册' }).waitFor();
  await cloud.control('PUT', 'faults', []);
});
