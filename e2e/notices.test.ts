import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Client, demoAccount, dropFiles, rowOf, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

let machine: Machine;
let client: Client;
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
});
afterAll(() => machine?.stop());

test('an account over quota is told so, and after buying space it goes on where it was', async () => {
  const cloud = machine.cloudClient();
  await cloud.control('PATCH', `accounts/${demoAccount}`, {
    total_space: 1_000_000,
    space_clean_info: { user_status: 1, left_cleaning_days: 7 },
  });
  const page = await client.enter();
  const notice = page.getByRole('alertdialog');
  const bar = page.getByText('当前账号有被冻结风险，7天后账号将被冻结');
  await notice.getByText('存储空间超额提醒').waitFor();
  await page.page().keyboard.press('Escape');
  await bar.waitFor();

  await page.getByRole('button', { name: '上传', exact: true }).click();
  await page.getByRole('menuitem', { name: '文件', exact: true }).click();
  await notice.getByText('当前操作被禁用').waitFor();
  await page.page().keyboard.press('Escape');
  await page.locator('.side-entry', { hasText: '文件' }).click();
  const names = ['1.txt', '2.txt', '3.txt'];
  for (const name of names) writeFileSync(path.join(machine.env.HOME!, name), name);
  await dropFiles(
    page,
    names.map(name => path.join(machine.env.HOME!, name)),
  );
  const transfers = transferPage(page);
  await transfers.open('上传');
  for (const name of names) await transfers.row(name).getByText('购买容量').waitFor();
  expect(await bar.count()).toBe(0);

  await page.locator('.side-entry', { hasText: '文件' }).click();
  await page.getByRole('button', { name: '了解详情' }).click();
  await notice.getByRole('button', { name: '升级存储空间' }).click();
  // In the browser, where the address signs in.
  const jump = await until(() => machine.opened().find(address => address.includes('/jump/')));
  const { headers } = await cloud.ask(jump);
  await cloud.ask(headers.location!, { method: 'POST', body: 'offer=capacity' });
  await transfers.open('上传');
  await transfers.press('全部开始');
  await transfers.ends('上传');
  await page.locator('.side-entry', { hasText: '文件' }).click();
  for (const name of names) await rowOf(page, name).waitFor();
  await bar.waitFor({ state: 'detached' });
});
