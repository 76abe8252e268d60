import { setTimeout as wait } from 'node:timers/promises';
import type { Frame, Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import type { Command } from '../common/wire/command';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelFileSearch } from '../common/wire/harbelFileSearch';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { besideName, demoAccount, until } from './client';
import { Machine } from './machine';

const { FileSearchbyKeyWord } = harbelFileSearch;
const { LibDirPathGet } = harbelFileLibClient;

let machine: Machine;
let cloud: CloudClient;
let page: Frame;
let field: Locator;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  await cloud.fill('/季度报告 100%', 0);
  await cloud.fill('/A_b', 500);
  const client = await machine.startClient();
  page = await client.signIn();
  await page.getByRole('button', { name: '全局搜索文件名' }).click();
  field = page.getByPlaceholder('全局搜索文件名');
});
afterAll(() => machine?.stop());

const press = (keys: string) => page.page().keyboard.press(keys);
const suggested = () => page.locator('.search-entry').allTextContents();
/** Of all searches so far, or calls of another command: the codes of their answers. */
const answers = async ({ protocol, name } = FileSearchbyKeyWord as Command) =>
  ((await cloud.control('GET', 'log')) as LoggedRequest[])
    .filter(({ command }) => command === `${protocol}/${name}`)
    .map(({ code }) => code);

test('what was typed last is suggested, though the answer to what was typed before comes last', async () => {
  await cloud.control('PUT', 'faults', [
    { match: { name: FileSearchbyKeyWord.name }, times: 2, delayMs: 1500 },
  ]);
  await field.pressSequentially('报');
  await until(async () => (await answers()).length === 2);
  await field.pressSequentially('告');
  await expect.poll(suggested).toEqual(['季度报告 100%']);
  await expect.poll(answers).toEqual([0, 0, 0, 0]);
  expect(await suggested()).toEqual(['季度报告 100%']);
  for (const [text, found] of [
    ['0%', '季度报告 100%'],
    ['a_B', 'A_b'],
  ] as const) {
    await field.fill(text);
    await expect.poll(suggested).toEqual([found]);
  }
});

test('whoever only hears the suggestions learns how many there are, and that a search has failed', async () => {
  // Another element would not be read out.
  const status = await page.locator('.search-list [role=status]').elementHandle();
  const told = () => status!.textContent();
  await expect.poll(told).toBe('1 个结果');
  await field.fill('没有这个');
  await expect.poll(told).toBe('未找到相关内容');
  await field.fill('A_b');
  await expect.poll(told).toBe('1 个结果');
  await cloud.control('PUT', 'faults', [{ match: { protocol: 'harbelFileSearch' }, hang: true }]);
  await field.fill('A_');
  // Else this would be the last that is heard before the results page.
  await expect.poll(told).toBe('');
  await cloud.control('PUT', 'faults', [{ match: { protocol: 'harbelFileSearch' }, retcode: 1000 }]);
  await field.fill('别的');
  await expect.poll(told).toContain('服务器繁忙');
  expect(await suggested()).toEqual([]);
  await cloud.control('PUT', 'faults', []);
});

test('a picture among the suggestions opens by keys alone', async () => {
  await field.fill('花田.jpg');
  await expect.poll(suggested).toContain('花田.jpg');
  await press('ArrowDown');
  await press('Enter');
  const picture = page.getByRole('dialog', { name: '花田.jpg' });
  await picture.waitFor();
  await press('Escape');
  await picture.waitFor({ state: 'detached' });
});

test('the results page lists every hit once, however many there are', async () => {
  await field.fill('文件');
  await press('Enter');
  await page.getByText('“文件”').waitFor();
  const { total_number } = await cloud.call(FileSearchbyKeyWord, {
    key_word: '文件',
    local_context: '',
    type: 0,
    suffix: 0,
    count: 1,
  });
  await page.getByText(`共 ${total_number} 个结果`).waitFor();
  const keys = new Set<string>();
  const end = page.getByText('已显示全部结果');
  await until(async () => {
    const seen = await page.$$eval('[data-row-id]', rows => {
      // Whatever hasn't been read lies below it.
      rows.at(-1)!.scrollIntoView();
      return rows.map(row => row.getAttribute('data-row-id')!);
    });
    expect(new Set(seen).size).toBe(seen.length);
    for (const key of seen) keys.add(key);
    return keys.size >= total_number && end.isVisible();
  });
  expect(keys.size).toBe(total_number);
});

test('Escape closes what was opened from the results, then lets go of the selection, then ends the search', async () => {
  await field.fill('.jpg');
  await press('Enter');
  const row = page.getByRole('row').filter({ hasText: '花田.jpg' }).first();
  await row.locator('[data-row-name]').click();
  await page.getByRole('dialog', { name: '花田.jpg' }).waitFor();
  await press('ArrowRight');
  const picture = page.getByRole('dialog', { name: /^IMG_/ });
  await picture.waitFor();
  await press('Escape');
  await picture.waitFor({ state: 'detached' });
  await row.click(besideName);
  await page.getByText('已选择').waitFor();
  await press('Escape');
  await page.getByText('已选择').waitFor({ state: 'detached' });
  expect(await row.isVisible()).toBe(true);
  await press('Escape');
  await row.waitFor({ state: 'detached' });
  expect(await field.count()).toBe(0);
});

test('a file that lies in two folders is two hits, and one click selects one of them', async () => {
  for (const folder of ['/甲', '/乙']) await cloud.fill(folder, 1, { ending: 'twin' });
  const match = { name: FileSearchbyKeyWord.name };
  await cloud.control('PUT', 'faults', [{ match, fields: { file_id: 'same' } }]);
  await page.evaluate(() => {
    location.hash = '/search?q=.twin';
  });
  await page.getByRole('row').filter({ hasText: '文件 1.twin' }).first().click(besideName);
  await page.getByText(/已选择\s1\s项/).waitFor();
  // Each is suggested once.
  await page.getByRole('button', { name: '全局搜索文件名' }).click();
  await cloud.fill('/z1.twin', 0);
  await field.fill('1.twin');
  await expect.poll(suggested).toHaveLength(3);
  await press('Escape');
  await press('Escape');
  await cloud.control('PUT', 'faults', []);
});

test('who goes on while the way to a folder is still being looked up is not called back', async () => {
  await cloud.control('PUT', 'faults', [{ match: { name: LibDirPathGet.name }, bytesPerSecond: 1 }]);
  await page.evaluate(() => {
    location.hash = `/search?q=${encodeURIComponent('花田.jpg')}`;
  });
  await page.getByRole('row').filter({ hasText: '花田.jpg' }).first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '跳转到所在目录' }).click();
  const place = () => page.evaluate(() => location.hash);
  await expect.poll(place).toBe('#/files/all');
  await page.getByRole('button', { name: '首页', exact: true }).click();
  await cloud.control('PUT', 'faults', []);
  await expect.poll(() => answers(LibDirPathGet)).toEqual([0]);
  await wait(300);
  expect(await place()).toBe('#/');
});

test('a folder opens among the files, also when the way to it begins at the root of the account', async () => {
  const { root_dir_key } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  const items = [
    { dir_key: root_dir_key, dir_name: '' },
    { dir_key: await cloud.fill('/A_b', 0), dir_name: 'A_b' },
  ];
  await cloud.control('PUT', 'faults', [{ match: { name: LibDirPathGet.name }, fields: { items } }]);
  await page.evaluate(() => {
    location.hash = '/search?q=A_b';
  });
  await page.getByRole('row').locator('[data-row-name]').getByText('A_b').click();
  await page.getByRole('row').filter({ hasText: '文件 1.txt' }).first().waitFor();
  expect(await page.evaluate(() => location.hash)).toBe('#/files/all');
  await cloud.control('PUT', 'faults', []);
});

test('a file of the main folder leads there, also when the service tells no way to it', async () => {
  await cloud.control('PUT', 'faults', [{ match: { name: LibDirPathGet.name }, fields: { items: [] } }]);
  await page.evaluate(() => {
    location.hash = `/search?q=${encodeURIComponent('花田.jpg')}`;
  });
  await page.getByRole('row').filter({ hasText: '花田.jpg' }).first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: '跳转到所在目录' }).click();
  // They stand over the main folder only.
  await page.getByRole('tab', { name: '音乐' }).waitFor();
  await cloud.control('PUT', 'faults', []);
});
