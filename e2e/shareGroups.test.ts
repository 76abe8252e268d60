import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser, BrowserContext, Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { besideName, demoAccount, dropFiles, rowOf } from './client';
import { Machine } from './machine';
import { startBrowser } from './startBrowser';
import { transferPage } from './transferPage';

/** No member, with little room. */
const plainAccount = 700002;

let machines: Machine[];
let browser: Browser;
/** Ben's own browser, beside the client. */
let visitor: BrowserContext;
let control: CloudClient;
let ann: Frame;
let ben: Frame;
/** The invitation. */
let link: string;
beforeAll(async () => {
  const first = await Machine.start();
  machines = [first, await Machine.start({ cloud: first.cloud })];
  control = first.cloudClient();
  browser = await startBrowser();
  visitor = await browser.newContext({ locale: 'zh-CN' });
  const enter = async (machine: Machine, account: number) => {
    const page = await (await machine.startClient()).signIn(account);
    await page.getByRole('button', { name: '首页', exact: true }).click();
    await page.getByRole('button', { name: '共享组', exact: true }).click();
    await page.getByText('暂无共享组').waitFor();
    return page;
  };
  [ann, ben] = await Promise.all([enter(first, demoAccount), enter(machines[1]!, plainAccount)]);
});
afterAll(async () => {
  await browser?.close();
  await Promise.all((machines ?? []).reverse().map(machine => machine.stop()));
});

const open = (page: Frame, name: string) => rowOf(page, name).getByText(name, { exact: true }).click();
const select = (page: Frame, name: string) => rowOf(page, name).click(besideName);
const press = (page: Frame, name: string) => page.getByRole('button', { name, exact: true }).click();
const answer = (page: Frame, name: string) =>
  page.locator('[role$=dialog]').getByRole('button', { name, exact: true }).click();
const keys = (page: Frame) => page.page().keyboard;
const remove = async (page: Frame, name: string) => {
  await select(page, name);
  await keys(page).press('Delete');
  await answer(page, '确定移除');
  await page.getByText('已从共享组移除').waitFor();
};
/** As when the window comes to the front. */
const comeBack = (page: Frame) => page.evaluate(() => window.dispatchEvent(new Event('focus')));
const names = (page: Frame) => page.locator('.share-dir-page [data-row-name]').allTextContents();
/** What the page says of its selection when all is selected, which needs the whole list. */
const countAll = async (page: Frame) => {
  await keys(page).press('Control+A');
  return (await page.locator('.batch-bar__count').allTextContents()).join();
};
const showPlace = (page: Frame, place: string) =>
  page.evaluate(hash => {
    location.hash = hash;
  }, place);
const below = { x: 640, y: 600 };

test('two people work in one group, and each sees what the other does', async () => {
  await press(ann, '新建共享组');
  await keys(ann).type('帆船队');
  await keys(ann).press('Enter');
  await rowOf(ann, '帆船队').hover();
  await press(ann, '邀请好友加入');
  await answer(ann, '复制');
  await ann.getByText('链接已复制').waitFor();
  link = await ann.evaluate(() => window.vdBridge!.clipboard.readText());
  await keys(ann).press('Escape');

  const invitation = await visitor.newPage();
  await invitation.goto(link);
  await invitation.getByText('登录并加入').click();
  await invitation.frameLocator('iframe').locator(`button[value="${plainAccount}"]`).click();
  await invitation.getByRole('button', { name: '加入共享组' }).click();
  await invitation.getByText('您已加入').waitFor();

  await keys(ben).press('F5');
  await open(ben, '帆船队');
  await open(ann, '帆船队');
  const folder = path.join(machines[1]!.folder, '春游');
  mkdirSync(folder);
  for (const name of ['a.txt', 'b.txt']) writeFileSync(path.join(folder, name), name);
  await dropFiles(ben, [folder], below);
  await open(ben, '春游');
  await expect.poll(() => names(ben)).toHaveLength(2);

  await comeBack(ann);
  await open(ann, '春游');
  await select(ann, 'a.txt');
  await keys(ann).press('F2');
  await keys(ann).type('名单');
  await keys(ann).press('Enter');
  await rowOf(ann, '名单.txt').waitFor();
  await remove(ann, 'b.txt');
  await comeBack(ben);
  await expect.poll(() => names(ben)).toEqual(['名单.txt']);

  await select(ben, '名单.txt');
  await press(ben, '保存到Harbel');
  await answer(ben, '保存');
  await ben.getByText('已保存到Harbel').waitFor();
  await control.fill('/清单', 1, { uid: plainAccount });
  await press(ben, '导入Harbel文件');
  await ben.getByRole('dialog').getByText('名单.txt').waitFor();
  await ben.getByRole('dialog').getByText('清单', { exact: true }).click();
  await answer(ben, '添加到共享组');
  await ben.getByText('导入成功').waitFor();
  await comeBack(ann);
  await expect.poll(() => names(ann)).toEqual(['清单', '名单.txt']);

  await select(ben, '名单.txt');
  await press(ben, '保存到Harbel');
  await remove(ann, '名单.txt');
  await comeBack(ben);
  await expect.poll(() => names(ben)).toEqual(['清单']);
  await answer(ben, '保存');
  await ben.getByText('文件/目录无效').waitFor();
});

test('who leaves a group takes nothing along, and a dissolved one ends for everybody', async () => {
  await control.fill('/图书角', 250);
  await keys(ann).press('Alt+ArrowLeft');
  await rowOf(ann, '春游').waitFor();
  await press(ann, '导入Harbel文件');
  await ann.getByRole('dialog').getByText('图书角', { exact: true }).dblclick();
  await ann.getByRole('dialog').getByText('文件 1.txt').waitFor();
  await ann.getByRole('dialog').getByText('全选').click();
  await answer(ann, '添加到共享组');
  await ann.getByText('导入成功').waitFor();
  await ben.getByRole('button', { name: '帆船队' }).click();
  await comeBack(ben);
  await expect.poll(() => countAll(ben)).toContain('251');

  await ben.getByRole('button', { name: /位成员/ }).click();
  await ben.getByRole('menuitem', { name: '退出' }).click();
  await answer(ben, '确定');
  await ben.getByText('暂无共享组').waitFor();
  await keys(ann).press('F5');
  await expect.poll(() => countAll(ann)).toContain('251');

  const invitation = await visitor.newPage();
  await invitation.goto(link);
  await invitation.getByRole('button', { name: '加入共享组' }).click();
  await keys(ben).press('F5');
  await open(ben, '帆船队');
  await showPlace(ann, '/files/share');
  await rowOf(ann, '帆船队').getByRole('link').waitFor();
  await showPlace(ann, '/files/share-dir');
  const film = path.join(machines[1]!.folder, '航行.mp4');
  writeFileSync(film, Buffer.alloc(30_000_000, 'sail'));
  await control.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 10_000 }]);
  await dropFiles(ben, [film], below);
  const transfers = transferPage(ben);
  await transfers.open('上传');
  await transfers.moves();
  await ann.getByRole('button', { name: /位成员/ }).click();
  await ann.getByRole('menuitem', { name: '解散' }).click();
  await answer(ann, '确定');
  await ann.getByText('共享组已解散').waitFor();
  await ann.locator(':focus', { hasText: '暂无共享组' }).waitFor();
  await showPlace(ann, '/files/share');
  await ann.getByText('暂无分享内容').waitFor();
  await control.control('PUT', 'faults', []);
  await transfers.row('航行.mp4').getByText('目标目录不存在或已被删除').waitFor();

  await ben.getByRole('button', { name: '首页', exact: true }).click();
  await press(ben, '共享组');
  await comeBack(ben);
  await ben.getByText('共享组文件列表请求失败').waitFor();
  await press(ben, '共享组');
  await ben.getByText('暂无共享组').waitFor();
});

test('the invitation on the screen is for the group that was clicked last', async () => {
  await showPlace(ann, '/files/share-dir');
  for (const name of ['合唱团', '读书会']) {
    await press(ann, '新建共享组');
    await keys(ann).type(name);
    await keys(ann).press('Enter');
    await rowOf(ann, name).waitFor();
  }
  await control.control('PUT', 'faults', [{ match: { name: 'HarbelShareAddV2' }, hang: true, times: 1 }]);
  for (const name of ['合唱团', '读书会']) {
    await rowOf(ann, name).hover();
    await press(ann, '邀请好友加入');
  }
  const invitation = await visitor.newPage();
  await invitation.goto(await ann.getByRole('dialog').getByRole('textbox').inputValue());
  await invitation.getByText('读书会').waitFor();
});

test('who was sent to a file of a group comes back from there at once, though another group was open', async () => {
  await keys(ann).press('Escape');
  await open(ann, '读书会');
  const list = path.join(machines[0]!.folder, '书单.txt');
  writeFileSync(list, '书单');
  await dropFiles(ann, [list], below);
  await rowOf(ann, '书单.txt').waitFor();
  await keys(ann).press('Alt+ArrowLeft');
  await open(ann, '合唱团');
  const transfers = transferPage(ann);
  await transfers.open('完成');
  await transfers.row('书单.txt').hover();
  await transfers.row('书单.txt').getByRole('button', { name: '打开所在位置' }).click();
  await rowOf(ann, '书单.txt').waitFor();
  await keys(ann).press('Alt+ArrowLeft');
  await transfers.row('书单.txt').waitFor();
});
