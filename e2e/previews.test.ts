import { setTimeout as wait } from 'node:timers/promises';
import type { Frame, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { uploadFile } from '../cloud/client/uploadFile';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { besideName, type Client, demoAccount, pressKey, rowOf, until } from './client';
import { isInstalled, Machine } from './machine';
import { startBrowser } from './startBrowser';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  const folder = await cloud.fill('/Kinds', 0, { kinds: true });
  await uploadFile(cloud, { folder, name: '坏图.jpg', content: Buffer.from('no picture') });
  await uploadFile(cloud, { folder, name: '空.pdf', content: Buffer.alloc(0) });
  client = await machine.startClient();
  page = await client.signIn();
  // All files are in view, and none has to be looked for.
  await page.page().setViewportSize({ width: 1280, height: 3600 });
  await open('Kinds');
});
afterAll(() => machine?.stop());
beforeEach(() => cloud.control('PUT', 'faults', []));

const nameOf = (name: string) => page.locator('.files-page [data-row-name]').getByText(name, { exact: true });
const open = (name: string) => nameOf(name).click();
const press = (key: string) => pressKey(page, key);
const layer = () => page.locator('.preview-layer');
const picture = (name: string) => page.getByAltText(name, { exact: true });
const documentPage = () => layer().frameLocator('iframe');
const firstPage = () => documentPage().getByText('我们想把旧码头的候船室').first();
const lastOpened = () => machine.opened().at(-1) ?? '';

test.each([
  ['中文.pdf', () => firstPage()],
  ['空.pdf', () => documentPage().getByText('无法打开此文档')],
  ['便条.txt', () => documentPage().getByText('不需要办证。')],
  ['计划.rtf', () => page.getByText('此文件类型无法预览，推荐下载后打开')],
  ['手机照片.jpg', () => picture('手机照片.jpg')],
  ['12000 × 9000.jpg', () => picture('12000 × 9000.jpg')],
  ['照片.heic', () => picture('照片.heic')],
  ['图.svg', () => picture('图.svg')],
  ['图.bmp', () => picture('图.bmp')],
  ['图.tiff', () => page.getByText('该图片无法预览，请下载后查看')],
  ['坏图.jpg', () => layer().getByText('该图片无法预览，请下载后查看')],
  ['GB18030.log', () => layer().getByText('不需要办证。')],
  ['Big5.log', () => layer().getByText('系統啟動完成')],
  ['UTF-16.log', () => layer().getByText('不需要办证。')],
  ['3 MB.log', () => layer().getByText('文件过大，仅展示前 2MB 内容')],
  ['网页.html', () => layer().getByText("<script>document.title = '运行了'")],
  ['声音.mp3', () => page.getByText('此文件类型无法预览，推荐下载后打开')],
])('%s is shown, and Escape leads back to it', async (name, content) => {
  await open(name);
  await content().waitFor();
  await press('Escape');
  await until(async () => !(await page.getByRole('dialog').count()));
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain(name);
});

test('who leafs through pictures comes back to the last one', async () => {
  await open('手机照片.jpg');
  await press('ArrowRight');
  await picture('照片.heic').waitFor();
  await press('Escape');
  await until(() => page.evaluate(() => document.activeElement?.textContent?.includes('照片.heic')));
});

test('keys scroll a text as soon as it is there', async () => {
  await open('3 MB.log');
  const end = page.getByText('文件过大，仅展示前 2MB 内容');
  await end.waitFor();
  // What hasn't been drawn yet may turn out longer than it was thought to be.
  await until(async () => {
    await press('End');
    return end.evaluate(element => element.getBoundingClientRect().bottom < innerHeight);
  });
  await press('Escape');
});

test('the second half of a double-click closes nothing', async () => {
  await nameOf('声音.mp3').dblclick();
  await wait(500);
  await page.getByRole('button', { name: '取消' }).click();
});

test('a picture follows the pointer, however it is turned and scaled, and stands upright', async () => {
  await open('手机照片.jpg');
  await picture('手机照片.jpg').waitFor();
  const { width, height } = (await picture('手机照片.jpg').boundingBox())!;
  expect(height).toBeGreaterThan(width);
  await page.getByRole('button', { name: '向左旋转' }).click();
  for (let step = 0; step < 4; step++) await page.getByRole('button', { name: '放大' }).click();
  await page.getByText('200%').waitFor();
  const place = async () => (await picture('手机照片.jpg').boundingBox())!;
  await until(async () => Math.abs((await place()).width - 2 * height) < 1);
  const before = await place();
  const { mouse } = page.page();
  await mouse.move(600, 1000);
  await mouse.down();
  await mouse.move(700, 1030, { steps: 5 });
  await mouse.up();
  await until(async () => Math.abs((await place()).x - before.x - 100) < 1);
  expect(Math.abs((await place()).y - before.y - 30)).toBeLessThan(1);
  await press('Escape');
});

test('the first page of a long document is there before the rest', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/file/' }, bytesPerSecond: 200_000 }]);
  await open('300 页.pdf');
  await firstPage().waitFor();
  const log = (await cloud.control('GET', 'log')) as LoggedRequest[];
  const path = log.findLast(each => each.path.startsWith('/file/'))!.path;
  const sent = log.filter(each => each.path === path).reduce((sum, each) => sum + each.sent, 0);
  expect(sent).toBeLessThan(700_000);
  await press('Escape');
});

test('pages that a broken line holds back come later', async () => {
  await open('300 页.pdf');
  await firstPage().waitFor();
  await cloud.control('PUT', 'faults', [{ match: { path: '/file/' }, drop: true }]);
  await press('End');
  const requests = async () => (await cloud.control('GET', 'log')) as LoggedRequest[];
  await until(async () => (await requests()).some(({ fault }) => fault?.drop));
  await cloud.control('PUT', 'faults', []);
  await documentPage().locator('[data-page-number="300"] .textLayer span').first().waitFor();
  await press('Escape');
});

test('a document whose address has ended says so when somebody reads on', async () => {
  await open('300 页.pdf');
  await firstPage().waitFor();
  await cloud.control('POST', 'expire-links');
  await press('End');
  await documentPage().getByText('链接已失效，请重新打开').waitFor();
  await press('Escape');
});

test('a document that comes late leaves who renames a file meanwhile alone, and who has gone to another folder', async () => {
  const isLate = [{ match: { path: '/webapp/' }, bytesPerSecond: 1 }];
  const comes = async () => {
    await cloud.control('PUT', 'faults', []);
    await until(() => page.evaluate(() => document.documentElement.style.cursor !== 'wait'));
  };
  await cloud.control('PUT', 'faults', isLate);
  await open('中文.pdf');
  await rowOf(page, '程序.py').click(besideName);
  await press('F2');
  await page.page().keyboard.type('新');
  await comes();
  await page.page().keyboard.type('程序');
  await press('Enter');
  await nameOf('新程序.py').waitFor();

  await cloud.control('PUT', 'faults', isLate);
  await open('中文.pdf');
  await page.getByRole('button', { name: '全部', exact: true }).click();
  await nameOf('Kinds').waitFor();
  await comes();
  expect(await layer().count()).toBe(0);
  await open('Kinds');
});

test('a document whose page does not load can be tried again', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/page/' }, drop: true }]);
  await open('中文.pdf');
  const retry = page.getByRole('button', { name: '重试' });
  await retry.waitFor();
  await cloud.control('PUT', 'faults', []);
  await retry.click();
  await firstPage().waitFor();
  await press('Escape');
});

test('a document with a password asks for it', async () => {
  await open('密码是 1234.pdf');
  await documentPage().getByLabel('请输入文档密码').fill('1');
  await press('Enter');
  await documentPage().getByLabel('密码有误，请重新输入').fill('1234');
  await press('Enter');
  await firstPage().waitFor();
  await press('Escape');
});

test('what can not be had tells why', async () => {
  const faults = ['/webapp/', '/api/v3/transcode/'].map(path => ({ match: { path }, status: 502 }));
  await cloud.control('PUT', 'faults', faults);
  await open('中文.pdf');
  await page.getByText('获取文档预览信息失败：服务器繁忙，请稍后重试').waitFor();
  await open('影片.mp4');
  await page.getByText(/^视频播放失败：/).waitFor();
});

test.skipIf(!isInstalled('soffice'))(
  'a document that no program opens is shown by the browser, once that is signed in',
  async () => {
    await cloud.control('PUT', 'faults', [
      { match: { name: 'DiskFileBatchDownload' }, retcode: 1000, times: 1 },
    ]);
    await open('计划.docx');
    await until(() => lastOpened().includes('/trans?'));
    const browser = await startBrowser();
    try {
      const other: Page = await browser.newPage();
      await other.goto(lastOpened());
      await other.frameLocator('iframe').locator(`button[value="${demoAccount}"]`).click();
      await other.getByText('海边图书角项目计划').waitFor();
    } finally {
      await browser.close();
    }
  },
);
