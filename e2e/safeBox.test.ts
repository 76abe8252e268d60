import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { answerDialog } from './answerDialog';
import { besideName, type Client, demoAccount, rowOf, until } from './client';
import { Machine } from './machine';

const password = 'open sesame';
const minute = 60_000;

let machine: Machine;
let cloud: CloudClient;
let box: SafeBoxClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  box = await new SafeBoxClient(cloud).setUp(password);
  await box.createFolder('旅行');
  const picture = sharp({ create: { width: 400, height: 300, channels: 3, background: 'teal' } });
  await box.upload('sea.png', await picture.png().toBuffer());
  client = await machine.startClient();
  page = await client.enter();
  await press('保险箱');
});
beforeEach(() => cloud.control('POST', 'reset'));
afterAll(() => machine?.stop());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const field = () => page.getByPlaceholder('请输入保险箱密码');
async function unlock(): Promise<void> {
  await field().fill(password);
  await page.page().keyboard.press('Enter');
  await rowOf(page, '旅行').waitFor();
}

/** How many listings of the box were answered. */
const listings = async () =>
  ((await cloud.control('GET', 'log')) as LoggedRequest[]).filter(
    ({ command, status }) => command?.endsWith('/SafeBoxDirFileBatchList') && status,
  ).length;

async function uploadFolder(name: string, files: string[]): Promise<void> {
  for (const file of files) {
    const at = path.join(machine.env.HOME!, name, file);
    mkdirSync(path.dirname(at), { recursive: true });
    writeFileSync(at, `${file} ${Date.now()}`);
  }
  await press('上传文件夹');
  await answerDialog(client, async dialog => {
    await dialog.getByText(name).click();
    await dialog.getByRole('button', { name: `上传「${name}」` }).click();
  });
}

/** Nothing else of the box is on the screen. */
async function expectLocked(): Promise<void> {
  await field().waitFor();
  expect(await page.getByText('旅行').count()).toBe(0);
  expect(await page.locator('[role=dialog]').count()).toBe(0);
}

test('a wrong password whose answer gets lost counts once', async () => {
  const lost = { match: { name: 'SafeBoxPasswordVerify' }, times: 1, drop: true, after: true };
  await cloud.control('PUT', 'faults', [lost]);
  for (const message of ['网络不可用', '还有 3 次机会']) {
    await field().fill('wrong');
    await page.page().keyboard.press('Enter');
    await page.getByText(message).waitFor();
  }
});

test('a lock that is shown late takes no keys that are meant for a search', async () => {
  await unlock();
  await cloud.control('PUT', 'faults', [{ match: { name: 'SafeBoxCheckStatus' }, delayMs: 2000 }]);
  await press('上锁');
  await press('全局搜索文件名');
  const { keyboard } = page.page();
  await keyboard.type('ab');
  await field().waitFor();
  await keyboard.type('cd');
  expect(await page.getByRole('textbox', { name: '全局搜索文件名' }).inputValue()).toBe('abcd');
  await keyboard.press('Escape');
  await keyboard.press('Escape');
});

test('a locked box stays locked, whatever answers come late', async () => {
  await unlock();
  // Answers bring fresh tokens from now on.
  await cloud.control('PUT', 'clock', { aheadMs: 6 * minute });
  await cloud.control('PUT', 'faults', [{ match: { name: 'SafeBoxDirFileBatchList' }, delayMs: 2000 }]);
  const before = await listings();
  await page.page().keyboard.press('F5');
  await press('上锁');
  await expect.poll(listings).toBe(before + 1);
  await page.waitForTimeout(500);
  await expectLocked();
});

test('a row of the box shows no time where the service tells none', async () => {
  const fields = { dir_mtime: null, file_mtime: null };
  await cloud.control('PUT', 'faults', [{ match: { name: 'SafeBoxDirFileBatchList' }, fields }]);
  await unlock();
  expect(await rowOf(page, '旅行').innerText()).not.toContain('1970');
  await press('上锁');
  await expectLocked();
});

test('a folder goes on being uploaded into the locked box', async () => {
  await unlock();
  await cloud.control('PUT', 'clock', { aheadMs: 6 * minute });
  await cloud.control('PUT', 'faults', [{ match: { name: 'SafeBoxFileUpload' }, delayMs: 500 }]);
  const files = Array.from({ length: 200 }, (_, day) => `${day % 2 ? 'more/' : ''}${day}.txt`);
  await uploadFolder('diary', files);
  await until(async () => (await box.names()).includes('diary'));
  await press('上锁');
  const days = async () => {
    const { dir_list } = await box.list();
    const { dir_key } = dir_list.find(({ dir_name }) => dir_name === 'diary')!;
    const { total_file_count, dir_list: inside } = await box.list(dir_key);
    return total_file_count + (inside[0] ? (await box.list(inside[0].dir_key)).total_file_count : 0);
  };
  await expect.poll(days).toBe(200);
  await page.waitForTimeout(2000);
  await expectLocked();
  await unlock();
  await rowOf(page, 'diary').waitFor();
});

/** When the file has arrived, the folder is listed again. */
const heal = () => cloud.control('PUT', 'faults', []);

test.for([
  { what: 'the details', open: () => choose('旅行', '详细信息'), next: heal },
  {
    what: 'a picker of folders',
    async open() {
      await choose('旅行', '移动到');
      await page.getByRole('dialog').getByText('diary').waitFor();
    },
    async next() {
      await page.getByRole('dialog').getByText('diary').click();
      await page.page().keyboard.press('ArrowRight');
      await heal();
    },
  },
  { what: 'a picture', open: () => rowOf(page, 'sea.png').dblclick(besideName), next: heal },
])(
  'when the unlock has run out behind $what, the next call leaves nothing but the lock',
  async ({ what, open, next }) => {
    await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 1 }]);
    await uploadFolder(what, ['a.txt']);
    // The list is read again for it. Later, that would close the box too early.
    await rowOf(page, what).waitFor();
    await open();
    await page.locator('[role=dialog]').waitFor();
    await cloud.control('PUT', 'clock', { aheadMs: 40 * minute });
    await next();
    await expectLocked();
    await cloud.control('POST', 'reset');
    await unlock();
  },
);

async function choose(name: string, entry: string): Promise<void> {
  await rowOf(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
}
