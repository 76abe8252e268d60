import type { Browser, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { buildGallery } from './buildGallery';
import { startBrowser } from './startBrowser';

let browser: Browser;
let page: Page;
let address: string;

beforeAll(async () => {
  [address, browser] = await Promise.all([buildGallery('lists'), startBrowser()]);
  page = await browser.newPage({ viewport: { width: 1280, height: 640 }, reducedMotion: 'reduce' });
});
afterAll(() => browser?.close());

beforeEach(async () => {
  await page.goto('about:blank');
  await page.goto(`${address}#list`);
  // A name is being edited there, and may have come into view.
  await page.locator('.list-body').evaluate(list => list.scrollTo(0, 0));
});

const rowHeight = 56;
/** Where a row stands at first, beside its texts. */
const besideRow = async (index: number): Promise<[number, number]> => {
  const list = await page.locator('.list-body').boundingBox();
  return [700, list!.y + (index + 0.5) * rowHeight];
};
const selectedRows = () =>
  page.$$eval('[data-row-id]', rows =>
    rows.flatMap((row, index) => (row.getAttribute('aria-selected') === 'true' ? [index] : [])),
  );

async function drag(from: number, to: [number, number]): Promise<void> {
  await page.mouse.move(...(await besideRow(from)));
  await page.mouse.down();
  await page.mouse.move(...to, { steps: 4 });
}

test('a band selects what it covers, and its release clicks nothing', async () => {
  const [x, y] = await besideRow(1);
  await drag(1, [x + 3, y]);
  await page.mouse.up();
  await expect.poll(selectedRows).toEqual([1]);

  await drag(3, await besideRow(5));
  await page.mouse.up();
  await expect.poll(selectedRows).toEqual([3, 4, 5]);
  expect(await page.locator('.marquee').count()).toBe(0);

  await page.keyboard.down('Control');
  await drag(0, [x, y]);
  await page.mouse.up();
  await page.keyboard.up('Control');
  await expect.poll(selectedRows).toEqual([0, 1, 3, 4, 5]);
});

test('a band at the lower edge scrolls the list and grows', async () => {
  await drag(2, [800, 630]);
  await expect.poll(selectedRows).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10]);
  await page.mouse.up();
});

test('a name opens at the first click, a row at the second', async () => {
  const opened = page.locator('.lu-name-field input');
  await page.locator('[data-row-name]').nth(1).dblclick();
  expect(await opened.count()).toBe(1);
  await page.keyboard.press('Escape');
  await page.mouse.click(...(await besideRow(3)));
  expect(await opened.count()).toBe(0);
  await page.mouse.dblclick(...(await besideRow(3)));
  expect(await opened.count()).toBe(1);
});

test('a new folder is named in the picker, and Escape closes one thing at a time', async () => {
  await page.goto('about:blank');
  await page.goto(`${address}#overlays`);
  await page.click('#folders');
  const field = page.locator('.dir-picker__new input');
  const wrong = page.locator('.dir-picker__new [role=alert]');
  const create = async (name: string) => {
    await page.click('.dir-picker__new-button');
    await field.fill(name);
    await field.press('Enter');
  };
  await page.getByRole('treeitem', { name: '设计部' }).click();
  await create('  ');
  await expect.poll(() => field.count()).toBe(0);
  await create(' 品牌 ');
  expect(await wrong.textContent()).toBe('该目录下已存在同名文件夹');
  await field.fill('a/b');
  expect(await wrong.count()).toBe(0);
  await field.press('Enter');
  expect(await wrong.textContent()).toContain('文件名不能包含以下字符');
  await field.fill('品牌2');
  await field.press('Enter');
  await expect.poll(() => page.getByRole('treeitem', { name: '品牌2' }).count()).toBe(1);
  expect(await field.count()).toBe(0);

  await page.click('.dir-picker__new-button');
  await page.focus('.dir-picker__new-button');
  await page.keyboard.press('Escape');
  await expect.poll(() => field.count()).toBe(0);
  expect(await page.locator('.dir-picker__tree').count()).toBe(1);
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('.dir-picker__tree').count()).toBe(0);
});
