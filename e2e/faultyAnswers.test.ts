import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { harbelOdOfflineDownloadClient } from '../common/wire/harbelOdOfflineDownloadClient';
import { demoAccount } from './client';
import { Machine } from './machine';

// npm run answers tries every field of every room.

let machine: Machine;
let cloud: CloudClient;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  page = await (await machine.startClient()).signIn();
});
afterAll(() => machine?.stop());

const open = (path: string) => page.evaluate(`location.hash = '${path}'`);
const shown = (text: string) => page.getByText(text).filter({ visible: true }).first();
const retry = () => page.getByRole('button', { name: '重试' }).filter({ visible: true }).last();

test('a room that fails while it is drawn says so, and the others live on', async () => {
  await page.locator('[data-row-id]:visible').first().waitFor();
  await page.evaluate(() => {
    const { getMonth } = Date.prototype;
    Date.prototype.getMonth = () => {
      throw new TypeError('Cannot read properties of null');
    };
    Object.assign(window, { mend: () => Object.assign(Date.prototype, { getMonth }) });
  });
  await open('/files/recent');
  await shown('页面显示失败').waitFor();
  expect(await page.getByText('Cannot read').count()).toBe(0);
  await page.getByText('传输', { exact: true }).click();
  await page.getByRole('tab', { name: '上传' }).waitFor();
  await open('/files/recent');
  await page.evaluate('mend()');
  await retry().click();
  await page.locator('[data-row-id]:visible').first().waitFor();
});

test('an answer with another kind of key is refused in plain words, until a better one comes', async () => {
  const fault = { match: { name: 'LibPageListGet' }, fields: { file_id: 7 } };
  await cloud.control('PUT', 'faults', [fault]);
  await open('/album');
  await shown('服务器返回的数据有误，请稍后重试').waitFor();
  await cloud.control('PUT', 'faults', []);
  await page.locator('.photo-card').first().waitFor();
});

test('an offline download with a wrong name has its row like any other', async () => {
  await cloud.call(harbelOdOfflineDownloadClient.OdAddUrlTask, { url: 'http://127.0.0.1:1/a.bin' });
  const fields = { task_name: 7, dir_path: [], retmsg: {} };
  await cloud.control('PUT', 'faults', [{ match: { name: 'OdGetTaskList' }, fields }]);
  await open('/transfer');
  await page.getByRole('tab', { name: '下载 (1)' }).click();
  await page.locator('[data-row-id]:visible').waitFor();
});
