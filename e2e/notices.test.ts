import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Client, demoAccount, dropFiles, pressKey, rowOf, until } from './client';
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

test('what nobody has asked for leaves the keys to a writer, and then comes one after the other if it can be shown', async () => {
  const cloud = machine.cloudClient();
  const site = `http://www.harbel.localhost:${machine.env.VD_CLOUD_PORT}`;
  const isOverQuota = (is: boolean) =>
    cloud.control('PATCH', `accounts/${demoAccount}`, {
      total_space: is ? 1_000_000 : 1e12,
      space_clean_info: { user_status: Number(is), left_cleaning_days: 7 },
    });
  const offerActivity = (popup_url: string) =>
    cloud.control('PUT', 'promotions', {
      ads: [{ iAdId: 1, argList: { img: `${site}/ads/1.png`, text: '半价' } }],
      notion: { popup: { need_popup: true, act_id: 1, popup_url } },
    });
  const page = await client.page('index');
  const startAnew = async () => {
    await page.evaluate(() => {
      document.body.id = 'before';
      location.reload();
    });
    await page.locator('body:not(#before)').waitFor();
  };
  const notices = page.locator('[role=dialog], [role=alertdialog]').filter({ visible: true });
  const nextNotice = async () => {
    await notices.first().waitFor();
    // It was meant for the page.
    await page.page().keyboard.press('Enter');
    expect(await notices.count()).toBe(1);
    const name = (await notices.getAttribute('aria-label'))!;
    await pressKey(page, 'Escape');
    await notices.and(page.getByLabel(name)).waitFor({ state: 'hidden' });
    return name;
  };

  await isOverQuota(true);
  await offerActivity(`${site}/activity.html`);
  const requests = [{ path: '/ads/' }, { path: '/activity.html' }, { name: 'DiskUserInfoGet' }];
  const late = requests.map(match => ({ match, bytesPerSecond: 1 }));
  await cloud.control('PUT', 'faults', late);
  await startAnew();
  await page.getByRole('button', { name: '全局搜索文件名' }).click();
  const field = page.getByRole('textbox', { name: '全局搜索文件名' });
  await field.fill('half a name');
  await cloud.control('PUT', 'faults', []);
  await until(() => page.getByAltText('半价').evaluate(picture => (picture as HTMLImageElement).complete));
  // Writers think, too.
  await wait(3000);
  await page.page().keyboard.type(' more');
  expect(await field.inputValue()).toBe('half a name more');
  await page.page().keyboard.press('Escape');
  const seen = [await nextNotice(), await nextNotice(), await nextNotice()];
  expect(seen.sort()).toEqual(['半价', '存储空间超额提醒', '活动通知']);

  await isOverQuota(false);
  await offerActivity('http://127.0.0.1:1/');
  await startAnew();
  expect(await nextNotice()).toBe('半价');
});

test('whose drive another machine has filled is offered more room beside the upload that needs it', async () => {
  await machine.cloudClient().control('PATCH', `accounts/${demoAccount}`, { total_space: 1 });
  const page = await client.page('index');
  const file = path.join(machine.env.HOME!, 'more.txt');
  writeFileSync(file, 'more');
  await page.locator('.side-entry', { hasText: '文件' }).click();
  await dropFiles(page, [file]);
  const transfers = transferPage(page);
  await transfers.open('上传');
  await transfers.row('more.txt').getByText('购买容量').waitFor();
});
