import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import readQr from 'jsqr';
import type { Browser, Frame, Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { besideName, demoAccount, rowOf, showFiles } from './client';
import { Machine } from './machine';
import { startBrowser } from './startBrowser';

const day = 86_400_000;

let machine: Machine;
let cloud: CloudClient;
let page: Frame;
let browser: Browser;
/** Somebody without an account. */
let visitor: Page;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  await cloud.fill('/作业', 2);
  await cloud.fill('/作业/附件', 1, { ending: 'md' });
  await cloud.fill('/照片投稿', 1);
  await cloud.fill('/报名表', 1);
  page = await (await machine.startClient()).signIn();
  browser = await startBrowser();
});
beforeEach(async () => {
  await cloud.control('POST', 'reset', {});
  await showFiles(page);
  visitor = await browser.newPage({ locale: 'zh-CN' });
});
afterAll(async () => {
  await browser?.close();
  await machine?.stop();
});

const press = (keys: string) => page.page().keyboard.press(keys);
const row = (name: string) => rowOf(page, name);
const dialog = () => page.getByRole('dialog');
const copied = () => page.evaluate(() => window.vdBridge!.clipboard.readText());

test('a folder opens with its code alone, and at once where the link holds it', async () => {
  await row('作业').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '分享' }).click();
  await dialog().getByText('7天').click();
  await dialog().getByRole('radio', { name: '随机生成' }).click();
  await dialog().getByRole('button', { name: '创建链接' }).click();
  await page.getByText('链接已复制').waitFor();
  const [, link, code] = /^链接：(\S+) 提取码：(\w{6})$/.exec(await copied())!;

  await visitor.goto(link!);
  const shown = visitor.getByRole('main');
  expect(await shown.textContent()).not.toContain('作业');
  await visitor.getByRole('textbox').fill(code!);
  await visitor.keyboard.press('Enter');
  await visitor.getByText('附件').click();
  await visitor.getByText('文件 1.md').waitFor();

  await dialog().getByText('提取码自动填充').click();
  await dialog().getByRole('button', { name: '查看二维码' }).click();
  // It may still be fading in.
  const picture = await page.getByRole('img', { name: '分享二维码' }).screenshot({ animations: 'disabled' });
  await page.locator('[aria-label="分享二维码"]:focus-within').waitFor();
  for (const key of ['Tab', 'Tab']) {
    await page.page().keyboard.press(key);
    await page.locator('[aria-label="关闭二维码"]:focus').waitFor();
  }
  const { data, info } = await sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  const scanned = readQr(new Uint8ClampedArray(data), info.width, info.height)!.data;
  expect(scanned).toBe(`${link}?pwd=${code}`);
  const other = await browser.newPage();
  await other.goto(scanned);
  await other.getByText('文件 1.txt').waitFor();
  expect(other.url()).toBe(link);
});

test('a link ends when its code is changed, its time is over, or its maker wants it', async () => {
  await page.evaluate(() => {
    location.hash = '/files/share';
  });
  await row('作业').click({ button: 'right', ...besideName });
  await page.getByRole('menuitem', { name: '修改提取码' }).click();
  await page.page().keyboard.type('haibian'.slice(0, 6));
  await press('Enter');
  await page.getByText('提取码已修改').waitFor();
  const link = await row('作业').getByRole('link').textContent();
  await visitor.goto(`${link}?pwd=haibia`);
  const folder = visitor.getByText('附件');
  await folder.waitFor();

  const isOver = visitor.getByText('分享链接已失效');
  await cloud.control('PUT', 'clock', { aheadMs: 8 * day });
  await visitor.reload();
  await isOver.waitFor();
  await press('F5');
  await row('作业').getByText('已失效').waitFor();

  await cloud.control('PUT', 'clock', { aheadMs: 0 });
  await visitor.reload();
  await page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem', { name: '取消分享' }).click();
  await page.getByText('已取消分享').waitFor();
  await folder.click();
  await isOver.waitFor();
});

test('the list says of a link that what it led to has been deleted', async () => {
  await cloud.fill('/海报', 1);
  await press('F5');
  await row('海报').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '分享' }).click();
  await dialog().getByRole('button', { name: '创建链接' }).click();
  await page.getByText('链接已复制').waitFor();
  await press('Escape');
  const showLinks = () =>
    page.evaluate(() => {
      location.hash = '/files/share';
    });
  await showLinks();
  await row('海报').waitFor();

  await showFiles(page);
  await row('海报').click(besideName);
  await press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  await row('海报').waitFor({ state: 'detached' });
  await showLinks();
  await row('分享链接已失效').waitFor();
});

test('one link is made, however often Enter is pressed while that takes its time', async () => {
  const calls = () => cloud.control('GET', 'calls');
  await cloud.control('PUT', 'faults', [{ match: { name: 'HarbelShareAddV2' }, bytesPerSecond: 1 }]);
  await row('作业').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '分享' }).click();
  await dialog().getByRole('radio', { name: '自定义生成' }).click();
  await dialog().getByRole('textbox').fill('4711');
  for (let times = 0; times < 3; times++) await press('Enter');
  await cloud.control('PUT', 'faults', []);
  await page.getByText('链接已复制').waitFor();
  expect(await calls()).toMatchObject({ 'harbelShare/HarbelShareAddV2': 1 });
  await press('Escape');
});

test('a code that is chosen for a link that is there already is asked of its visitors', async () => {
  await row('报名表').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '分享' }).click();
  await dialog().getByRole('button', { name: '创建链接' }).click();
  await dialog().getByRole('button', { name: '复制链接' }).waitFor();
  await dialog().getByRole('radio', { name: '随机生成' }).click();
  await dialog().getByRole('button', { name: '创建链接' }).click();
  await expect.poll(copied).toMatch(/ 提取码：\w{6}$/);
  await press('Escape');
});

test('a code that is set late leaves the dialog of another link open', async () => {
  await page.evaluate(() => {
    location.hash = '/files/share';
  });
  const edit = async (place: number) => {
    const link = row('报名表').nth(place);
    await link.click({ button: 'right', ...besideName });
    await page.getByRole('menuitem', { name: '提取码' }).click();
  };
  const match = { name: 'HarbelSharePwdModify' };
  await cloud.control('PUT', 'faults', [{ match, delayMs: 2000, times: 1 }]);
  await edit(0);
  await press('Enter');
  await press('Escape');
  await edit(1);
  // It is free once the first answer is there. One that closes could still be clicked.
  await page.locator('[role=dialog][data-open]').getByRole('button', { name: '确定' }).click();
  await page.getByText('提取码已创建').waitFor();
});

/** Lets a file or folder of the visitor's machine fall on the page. */
async function drop(file: string) {
  const session = await visitor.context().newCDPSession(visitor);
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 400, y: 300, data });
  }
}

test('people send files into a folder until its deadline, or until the collecting is stopped', async () => {
  const collect = async (name: string) => {
    await row(name).click(besideName);
    await page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
    await page.getByRole('menuitem', { name: '收集文件' }).click();
    return dialog().getByRole('textbox').inputValue();
  };
  const send = async (name: string, text: string) => {
    await visitor.setInputFiles('input', { name, mimeType: 'text/plain', buffer: Buffer.from(text) });
    await visitor.getByRole('listitem').filter({ hasText: name }).getByText(text).waitFor();
  };
  const isOver = visitor.getByText('不再接收文件');

  await visitor.goto(await collect('照片投稿'));
  await send('文件 1.txt', '已发送');
  await visitor.getByText('已全部发送，共 1 个文件').waitFor();
  const folder = path.join(machine.folder, '夏天');
  mkdirSync(path.join(folder, '海边'), { recursive: true });
  for (const name of ['船.jpg', '海边/灯塔.jpg']) writeFileSync(path.join(folder, name), name);
  await drop(folder);
  await visitor.getByText('已全部发送，共 3 个文件').waitFor();
  await dialog().getByText('设置截止时间').click();
  await dialog().getByRole('button', { name: '选择日期时间' }).click();
  const tomorrow = new Date(Date.now() + day).getDate();
  if (tomorrow === 1) await page.getByRole('button', { name: '下个月' }).click();
  await page.getByRole('button', { name: String(tomorrow), exact: true }).click();
  await page.getByRole('button', { name: '确定' }).click();
  await page.getByText('截止时间设置成功').waitFor();
  await cloud.control('PUT', 'clock', { aheadMs: 3 * day });
  await visitor.reload();
  await isOver.waitFor();
  await cloud.control('PUT', 'clock', { aheadMs: 0 });
  await press('Escape');

  await visitor.goto(await collect('报名表'));
  await cloud.control('PUT', 'faults', [{ match: { path: '/c/' }, status: 500, times: 2 }]);
  await send('简历.txt', '发送失败');
  await send('照片.txt', '发送失败');
  const again = visitor.getByRole('button', { name: '重试' });
  await again.first().press('Enter');
  await visitor.getByText('已发送 1 个，未发送 1 个').waitFor();
  expect(await visitor.locator(':focus').textContent()).toBe('简历.txt已发送');
  await dialog().getByText('设置截止时间').click();
  await dialog().getByRole('button', { name: '选择日期时间' }).waitFor();
  await press('Escape');
  await row('报名表').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '更多' }).click();
  await page.getByRole('menuitem', { name: '取消收集' }).click();
  await press('Enter');
  await page.getByText('已停止收集').waitFor();
  await send('名单.txt', '不再接收文件');
  expect(await again.count()).toBe(0);

  await page.locator('[data-row-name]').getByText('照片投稿', { exact: true }).click();
  for (const name of ['文件 1(1).txt', '船.jpg', '灯塔.jpg']) await row(name).waitFor();
  expect(await page.locator('[data-row-id]').count()).toBe(4);
});
