import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, openMainFolder, rowOf, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let files: CloudFiles;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  files = await CloudFiles.of(cloud);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());
const answerAll = () => cloud.control('PUT', 'faults', []);
beforeEach(answerAll);
/** Until `answerAll`, however long that takes on a busy machine. */
const holdBack = (name: string, fault = {}) =>
  cloud.control('PUT', 'faults', [{ match: { name }, bytesPerSecond: 1, ...fault }]);

const row = (name: string) => rowOf(page, name);
const shownNames = async () => (await page.locator('[data-row-name]:visible').allTextContents()).toSorted();
const press = (keys: string) => page.page().keyboard.press(keys);
const type = (text: string) => page.page().keyboard.type(text);
const openFolder = (name: string) =>
  page.locator('[data-row-name]:visible').getByText(name, { exact: true }).click();
/** By a click beside the name, which would open it. */
const select = (name: string) => row(name).click(besideName);

async function chooseFrom(menu: string, entry: string): Promise<void> {
  // The side bar has a "更多" of its own.
  await page.locator('.files-page').getByRole('button', { name: menu, exact: true }).click();
  // Many people double-click everything.
  await page.getByRole('menuitem', { name: entry }).dblclick({ delay: 50 });
}

test('folders are made, renamed and filled, and what was deleted comes back', async () => {
  const travel = await cloud.fill('/旅行', 4);
  await openMainFolder(page);
  await openFolder('旅行');
  await chooseFrom('新建', '文件夹');
  await type('照片');
  await press('Enter');
  await select('照片');
  await press('F2');
  await type('图片');
  await press('Enter');
  await row('图片').waitFor();

  await select('文件 1.txt');
  await press('Shift+ArrowDown');
  await chooseFrom('更多', '移动到');
  const picker = page.getByRole('dialog');
  const treeItem = (name: string) => picker.getByRole('treeitem', { name });
  await treeItem('旅行').getByRole('button', { name: '展开' }).click();
  await treeItem('图片').click();
  await picker.getByRole('button', { name: '确认' }).click();
  await page.getByText('已移动 2 项').waitFor();

  await select('文件 3.txt');
  await press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await press('Enter');
  await page.getByText('已删除 1 项').waitFor();
  expect(await shownNames()).toEqual(['图片', '文件 4.txt']);
  expect(await files.namesIn(travel)).toEqual(['图片', '文件 4.txt']);

  await page.getByRole('button', { name: '回收站' }).click();
  await select('文件 3.txt');
  await page.getByRole('button', { name: '还原' }).click();
  await page.getByText('还原成功').waitFor();
  expect(await files.namesIn(travel)).toEqual(['图片', '文件 3.txt', '文件 4.txt']);

  await page.getByRole('button', { name: '文件', exact: true }).click();
  await row('文件 3.txt').waitFor();
});

test('emptying the bin asks about what it holds now, and leaves what another device deletes after that', async () => {
  const removeElsewhere = async (name: string) =>
    cloud.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
      dir_list: [{ pdir_key: '', dir_key: await cloud.fill(`/${name}`, 1) }],
      file_list: [],
    });
  await removeElsewhere('旧稿');
  await page.getByRole('button', { name: '回收站' }).click();
  await row('旧稿').waitFor();
  await removeElsewhere('新稿');
  await page.getByRole('button', { name: '清空全部' }).click();
  const question = page.getByRole('alertdialog');
  await question.waitFor();
  await row('新稿').waitFor();
  await removeElsewhere('计划');
  await question.getByRole('button', { name: '确定' }).click();
  await page.getByText('已清空回收站').waitFor();
  await expect.poll(shownNames).toEqual(['计划']);
});

test('the bin says where it ends also after a restore, when the service calls no page the last one', async () => {
  const dir_list = [];
  for (const name of ['旧信', '旧照']) {
    dir_list.push({ pdir_key: '', dir_key: await cloud.fill(`/${name}`, 1) });
  }
  await cloud.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list, file_list: [] });
  const match = { name: 'DiskRecycleList' };
  await cloud.control('PUT', 'faults', [{ match, fields: { finish_flag: false } }]);
  await page.getByRole('button', { name: '回收站' }).click();
  await press('F5');
  await select('旧信');
  await page.getByRole('button', { name: '还原' }).click();
  await page.getByText('还原成功').waitFor();
  await page.getByText('已经到底了').waitFor();
});

test('the keys alone delete one file after another', async () => {
  await cloud.fill('/按键', 5);
  await openMainFolder(page);
  await openFolder('按键');
  await row('文件 5.txt').waitFor();
  const selected = page.getByRole('row', { selected: true });
  for (const [key, next] of [
    ['End', '文件 5.txt'],
    ['ArrowUp', '文件 4.txt'],
    ['ArrowUp', '文件 3.txt'],
    ['Delete', '文件 4.txt'],
    ['Delete', '文件 5.txt'],
  ] as const) {
    await press(key);
    if (key === 'Delete') {
      await page.getByRole('alertdialog').waitFor();
      await press('Enter');
      await selected.waitFor({ state: 'detached' });
      await page.getByRole('alertdialog').waitFor({ state: 'detached' });
      await press('ArrowDown');
    }
    await expect.poll(() => selected.allTextContents()).toEqual([expect.stringContaining(next)]);
  }
  expect(await shownNames()).toEqual(['文件 1.txt', '文件 2.txt', '文件 5.txt']);
  // With nothing selected, the row with the ring is meant.
  await press('Escape');
  await selected.waitFor({ state: 'detached' });
  await press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await press('Enter');
  await expect.poll(shownNames).toEqual(['文件 1.txt', '文件 2.txt']);
});

test('back and forward go through the folders one at a time, by the names that they have now', async () => {
  await cloud.fill('/甲/乙/丙', 1);
  await openMainFolder(page);
  for (const name of ['甲', '乙', '丙']) await openFolder(name);
  await select('文件 1.txt');
  await press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await press('Escape');
  // While the dialog still fades away.
  await press('Alt+ArrowLeft');
  await row('丙').waitFor();
  await press('Alt+ArrowLeft');
  await select('乙');
  await press('F2');
  await type('丁');
  await press('Enter');
  await press('Alt+ArrowRight');
  await row('丙').waitFor();
  await page.getByRole('button', { name: '首页' }).click();
  await page.getByRole('button', { name: '文件', exact: true }).click();
  await row('丙').waitFor();
  await page.getByRole('navigation', { name: '面包屑导航' }).getByText('丁').waitFor();
});

test('names that can not be are refused before anybody is asked', async () => {
  await cloud.fill('/名字', 2);
  await openMainFolder(page);
  await openFolder('名字');
  await select('文件 1.txt');
  const field = page.getByRole('textbox', { name: '重命名' });
  await press('F2');
  for (const [name, message] of [
    [' ', '文件名不能为空'],
    ['x'.repeat(256), '文件名不能超过 255 个字符'],
    ['a/b', '文件名不能包含以下字符'],
    ['文件 2.txt', '该目录下已存在同名文件或文件夹'],
  ] as const) {
    await field.fill(name);
    await press('Enter');
    await page.getByText(message).waitFor();
    expect(await field.inputValue()).toBe(name);
  }
  await expect.poll(() => field.evaluate(element => element === document.activeElement)).toBe(true);
  await press('Escape');
  await field.waitFor({ state: 'detached' });
  expect(await shownNames()).toEqual(['文件 1.txt', '文件 2.txt']);
  expect(await cloud.control('GET', 'calls')).not.toHaveProperty(['harbelOrdiskClient/DiskFileRename']);
});

test('a name that nobody has changed may stay, whatever blanks it has', async () => {
  await cloud.fill('/空白/重要', 0);
  await cloud.fill('/空白/ 重要', 0);
  await openMainFolder(page);
  await openFolder('空白');
  const rows = page.locator('[data-row-id]:visible');
  await expect.poll(() => rows.count()).toBe(2);
  for (const each of await rows.all()) {
    await each.click(besideName);
    await press('F2');
    await press('Enter');
    await page.getByRole('textbox', { name: '重命名' }).waitFor({ state: 'detached' });
  }
});

test('a half-typed name goes on where it was when its row comes back into view', async () => {
  await cloud.fill('/滚动', 100);
  await openMainFolder(page);
  await openFolder('滚动');
  await select('文件 1.txt');
  await press('F2');
  await type('半');
  const field = page.getByRole('textbox', { name: '重命名' });
  await page.page().mouse.wheel(0, 5000);
  await field.waitFor({ state: 'detached' });
  await page.page().mouse.wheel(0, -5000);
  await field.waitFor();
  await type('个');
  expect(await field.inputValue()).toBe('半个.txt');
  await press('Escape');
});

test('who only looked at a name leaves the one that the file has got elsewhere meanwhile', async () => {
  const folder = await cloud.fill('/改名', 2);
  await openMainFolder(page);
  await openFolder('改名');
  await row('文件 2.txt').waitFor();
  await press('Alt+ArrowLeft');
  const [file] = (await files.list(folder)).files;
  await cloud.call(harbelOrdiskClient.DiskFileRename, {
    pdir_key: folder,
    file_id: file!.file_id,
    filename: '新.txt',
  });
  await holdBack('DiskDirFileInfoList');
  await openFolder('改名');
  await select(file!.filename);
  await press('F2');
  const field = page.getByRole('textbox', { name: '重命名' });
  await field.waitFor();
  await answerAll();
  await expect.poll(() => field.inputValue()).toBe('新.txt');
  await press('Enter');
  await row('新.txt').waitFor();
  expect(await cloud.control('GET', 'calls')).toHaveProperty(['harbelOrdiskClient/DiskFileRename'], 1);
});

test('only a new folder that nobody has named gets a name made up for it', async () => {
  const place = await cloud.fill('/新的', 0);
  await cloud.fill('/新的/照片', 0);
  await openMainFolder(page);
  await openFolder('新的');
  for (let made = 0; made < 2; made += 1) {
    await chooseFrom('新建', '文件夹');
    await press('Enter');
  }
  await expect.poll(() => files.namesIn(place)).toHaveLength(3);
  await chooseFrom('新建', '文件夹');
  await type('照片');
  await press('Enter');
  await page.getByText('该目录下已存在同名文件夹').waitFor();
  await press('End');
  await type(' 2');
  await press('Enter');
  await expect
    .poll(() => files.namesIn(place))
    .toEqual(['新建文件夹', expect.stringMatching(/^新建文件夹\d{17}$/), '照片', '照片 2']);
});

test('a new folder that the service refuses keeps its field and what was typed', async () => {
  const place = await cloud.fill('/拒绝', 0);
  await openMainFolder(page);
  await openFolder('拒绝');
  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, status: 502, times: 1 }]);
  await chooseFrom('新建', '文件夹');
  await type('很长的名字');
  await press('Enter');
  await page.getByText(/^新建文件夹失败/).waitFor();
  await press('End');
  await type('甲');
  await press('Enter');
  await expect.poll(() => files.namesIn(place)).toEqual(['很长的名字甲']);
});

test('what was moved before a refusal stays moved, and the reason is told', async () => {
  const source = await cloud.fill('/五十', 50);
  await cloud.fill('/目标', 0);
  await openMainFolder(page);
  await openFolder('五十');
  await row('文件 1.txt').waitFor();
  const name = 'DiskDirFileBatchMove';
  await cloud.control('PUT', 'faults', [
    { match: { name }, times: 2 },
    { match: { name }, retcode: 1053 },
  ]);
  await press('Control+a');
  await chooseFrom('更多', '移动到');
  const picker = page.getByRole('dialog');
  await picker.getByRole('treeitem', { name: '目标' }).click();
  await picker.getByRole('button', { name: '确认' }).click();
  await page.getByText(/^移动失败：/).waitFor();
  await expect.poll(async () => (await shownNames()).length).toBe(30);
  expect(await files.namesIn(source)).toHaveLength(30);
});

test('a folder just made can be renamed and opened while the service is still busy with it', async () => {
  const folder = await cloud.fill('/忙', 1);
  await openMainFolder(page);
  await openFolder('忙');
  await select('文件 1.txt');
  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, delayMs: 1500 }]);
  await chooseFrom('新建', '文件夹');
  await type('甲');
  await press('Enter');
  await press('F2');
  await type('乙');
  await until(async () => (await files.namesIn(folder)).includes('甲'));
  await page.waitForTimeout(200);
  await type('丙');
  await press('Enter');
  await press('Enter');
  await page.getByRole('navigation', { name: '面包屑导航' }).getByText('乙丙').waitFor();
  await expect.poll(() => files.namesIn(folder)).toEqual(['乙丙', '文件 1.txt']);
  await press('Alt+ArrowLeft');
});

test('new names show before the service answers, and only what was deleted leaves the selection', async () => {
  await cloud.fill('/慢', 3);
  await openMainFolder(page);
  await openFolder('慢');
  await holdBack('DiskFileRename', { retcode: 1000 });
  await select('文件 1.txt');
  await press('F2');
  await type('新');
  await press('Enter');
  await row('新.txt').waitFor();
  const log = async () => (await cloud.control('GET', 'log')) as LoggedRequest[];
  await until(async () => (await log()).some(({ fault }) => fault?.retcode === 1000));
  await answerAll();
  // The service has refused it: the new name is there to be mended.
  const field = page.getByRole('textbox', { name: '重命名' });
  await expect.poll(() => field.inputValue()).toBe('新.txt');
  await press('Escape');
  await row('文件 1.txt').waitFor();

  await holdBack('DiskDirFileBatchDeleteEx');
  await press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await press('Enter');
  await page.locator('.file-row--dimmed').getByText('文件 1.txt').waitFor();
  await select('文件 2.txt');
  await answerAll();
  await row('文件 1.txt').waitFor({ state: 'detached' });
  await page.getByText('已删除 1 项').waitFor();
  expect(await page.getByRole('row', { selected: true }).allTextContents()).toEqual([
    expect.stringContaining('文件 2.txt'),
  ]);
});

test('a double-click opens the row, also where its first click brings up the selection bar, and whoever goes to the bar means that', async () => {
  await openMainFolder(page);
  await openFolder('三千个小文件');
  await page.locator('[data-row-id]:visible', { hasText: '记录-' }).first().press('Space');
  const remove = await page.getByRole('toolbar').getByRole('button', { name: '删除' }).boundingBox();
  await press('Escape');
  await page.getByRole('toolbar').waitFor({ state: 'detached' });
  // What opens texts here is another matter, and would cover the page.
  const path = '/webapp/json/harbelOrdiskClient/DiskFile';
  await cloud.control('PUT', 'faults', [{ match: { path }, retcode: 1000 }]);
  const { mouse } = page.page();
  await mouse.click(700, 300);
  await mouse.move(remove!.x + 10, remove!.y + 10, { steps: 3 });
  await mouse.down();
  await mouse.up();
  await page.getByRole('alertdialog').waitFor();
  await press('Escape');
  await page.getByRole('button', { name: '取消选择' }).click();
  await page.getByRole('toolbar').waitFor({ state: 'detached' });
  await mouse.dblclick(remove!.x + 10, remove!.y + 10, { delay: 50 });
  await page.getByText('获取文档预览信息失败').waitFor();
  expect(await page.getByRole('alertdialog').count()).toBe(0);
});

test('rows stay a moment after a click on a slow folder, and then bars stand where its own will be', async () => {
  await cloud.fill('/迟', 3);
  await openMainFolder(page);
  await row('迟').waitFor();
  await holdBack('DiskDirFileInfoList');
  // They stay only for a quarter of a second.
  await page.locator('.files-page .list-content').evaluate(list =>
    new MutationObserver(() => {
      if (list.matches('[inert]:has([data-row-id])')) list.setAttribute('data-stayed', '');
    }).observe(list, { attributeFilter: ['inert'] }),
  );
  await openFolder('迟');
  await page.locator('[data-stayed]').waitFor();
  const middleOf = async (picture: string) => {
    const { x, y, width, height } = (await page.locator(`.files-page ${picture}`).first().boundingBox())!;
    return [x + width / 2, y + height / 2];
  };
  const bar = await middleOf('.lu-skeleton__picture');
  expect(await page.getByRole('columnheader', { name: '名称' }).isVisible()).toBe(true);
  await answerAll();
  await row('文件 1.txt').waitFor();
  expect(await middleOf('.file-row__name > :first-child')).toEqual(bar);
});

test('a folder that can not be listed says so, and one that is gone leads to its parent', async () => {
  const far = await cloud.fill('/远方', 1);
  await openMainFolder(page);
  await row('远方').waitFor();
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, drop: true }]);
  await openFolder('远方');
  await page.getByRole('alert').waitFor();
  expect(await page.getByText('暂无文件').count()).toBe(0);
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, bytesPerSecond: 1 }]);
  await page.getByRole('button', { name: '重试' }).click();
  await page.locator('[aria-busy=true]').getByText('重试').waitFor();
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, drop: true }]);
  // It goes on by itself.
  await cloud.control('PUT', 'faults', []);
  await row('文件 1.txt').waitFor();

  // The account is read anew after a change. When that fails, F5 is about the folder all the same.
  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskUserInfoGet' }, status: 502 }]);
  await chooseFrom('新建', '文件夹');
  await type('近处');
  await press('Enter');
  await until(async () => {
    const log = (await cloud.control('GET', 'log')) as LoggedRequest[];
    return log.some(({ command, status }) => command?.endsWith('/DiskUserInfoGet') && status === 502);
  });
  await cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, status: 502 }]);
  await press('F5');
  await page.getByText('显示的是上次的内容。服务器繁忙，请稍后重试').waitFor();
  expect(await shownNames()).toEqual(['文件 1.txt', '近处']);
  await cloud.control('PUT', 'faults', []);
  await cloud.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [{ pdir_key: '', dir_key: far }],
    file_list: [],
  });
  await page.getByText('“远方”已不存在').waitFor();
  await row('三千个小文件').waitFor();
});

test('a folder seen before is there at once after a restart, and then becomes what it is now', async () => {
  const folder = await cloud.fill('/旧', 3);
  await openMainFolder(page);
  await openFolder('旧');
  await row('文件 3.txt').waitFor();
  await client.quit();

  const [oldest] = (await files.list(folder)).files;
  await cloud.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [],
    file_list: [oldest!],
  });
  client = await machine.startClient();
  page = await client.page('index');
  await page.getByRole('button', { name: '文件', exact: true }).click();
  await row('旧').waitFor();
  await holdBack('DiskDirFileInfoList');
  await openFolder('旧');
  await row('文件 3.txt').waitFor();
  // The service would bring two.
  expect(await shownNames()).toHaveLength(3);
  await answerAll();
  await until(async () => (await shownNames()).length === 2);
});

test('a band drawn while a long list flies by leaves no row out', async () => {
  await cloud.fill('/长', 500);
  await openMainFolder(page);
  await openFolder('长');
  // Its first rows come before the others.
  await expect.poll(() => page.getByRole('grid').getAttribute('aria-rowcount')).toBe('501');
  await row('文件 2.txt').hover({ position: { x: 600, y: 20 } });
  const { mouse } = page.page();
  await mouse.down();
  await mouse.move(800, 500, { steps: 3 });
  await mouse.wheel(0, 500 * 56);
  await row('文件 500.txt').hover(besideName);
  await mouse.up();
  await page.getByText('已选择\u00A0499\u00A0项').waitFor();
});
