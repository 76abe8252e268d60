import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { ReportBody, StoredReport } from '../cloud/collectors/ReportTable';
import { transferTasksKey } from '../common/storedTransfers';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { invokeSync } from './bridge';
import { besideName, type Client, demoAccount, dropFiles, rowOf, showFiles, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
});
afterAll(() => machine?.stop());
afterEach(() => cloud.control('PUT', 'faults', []));

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const show = (route: string) =>
  page.evaluate(hash => {
    location.hash = hash;
  }, route);
const key = (name: string) => page.page().keyboard.press(name);
const type = (text: string) => page.page().keyboard.insertText(text);

/** Those with this name, oldest first. */
const reports = async (name: string) =>
  ((await cloud.control('GET', `reports?name=${name}`)) as StoredReport[]).reverse();
const fieldsOf = async (name: string, ...fields: string[]) =>
  (await reports(name)).map(report => fields.map(field => report.fields[field]).join(' '));

const setSpace = (total_space: number) => cloud.control('PATCH', `accounts/${demoAccount}`, { total_space });
/** But for a byte: of a full account the client speaks by itself. */
async function fillUp(): Promise<void> {
  const { used_space } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  await setSpace(used_space + 1);
}
const hasFailed = (name: string) =>
  until(async () => (await reports(name)).some(({ fields }) => fields.result !== 'success'));

/** In every name, text and secret that the account's person has. */
const marks = ['Zqxv', '密甲'];
const password = 'Zqxv-7k-box';
const shareCode = 'qx7vzk';

function everyForm(text: string): string[] {
  const escaped = text.replace(/\P{ASCII}/gu, sign => `\\u${sign.charCodeAt(0).toString(16)}`);
  return [text, encodeURIComponent(text), escaped, escaped.replaceAll('\\', '\\\\')];
}

test('whatever somebody does with private things, no word of them leaves', async () => {
  const home = path.join(machine.folder, 'home 密甲 (Zqxv)');
  const folder = path.join(home, '密甲 [Zqxv] 文件');
  mkdirSync(folder, { recursive: true });
  const text = 'Zqxv 密甲 的第一句话';
  for (const name of ['密甲.txt', '密甲 (Zqxv) 计划.log', 'Zqxv'])
    writeFileSync(path.join(folder, name), text);
  const failure = `open '${folder}/密甲.txt' token=Zqxv`;
  const hostFailure = `process.on('SIGUSR2', () => { throw new Error(${JSON.stringify(failure)}) })`;
  const options = `--import=data:text/javascript,${encodeURIComponent(hostFailure)}`;
  // Such a user is watched in full.
  await cloud.control('PUT', 'collectors', { whiteList: true });
  client = await machine.startClient({ env: { HOME: home, NODE_OPTIONS: options } });
  page = await client.signIn();

  await page.locator('[data-row-id]:visible').first().waitFor();
  await dropFiles(page, [folder]);
  await rowOf(page, path.basename(folder)).click(besideName);
  await until(async () => (await page.locator('.side-entry .lu-badge').count()) === 0);
  await key('Enter');
  await rowOf(page, '密甲 (Zqxv) 计划.log').dblclick(besideName);
  await page.getByRole('dialog').getByText(text).waitFor();
  await key('Escape');
  await rowOf(page, 'Zqxv').click(besideName);
  await key('F2');
  await type('密甲 Zqxv 2');
  await key('Enter');
  await rowOf(page, '密甲 Zqxv 2').waitFor();

  // What fails names its file, or the place on the disk.
  await cloud.control('PUT', 'faults', [{ match: { path: '/download/' }, status: 404 }]);
  await rowOf(page, '密甲.txt').click(besideName);
  await key('Control+d');
  await page.getByRole('dialog', { name: '下载到' }).waitFor();
  await key('Enter');
  await hasFailed('download_result');
  await fillUp();
  const refused = path.join(folder, '密甲 Zqxv 3.txt');
  writeFileSync(refused, `${text} 3`);
  await dropFiles(page, [refused]);
  await hasFailed('upload_result');
  await setSpace(2 ** 40);
  await cloud.control('PUT', 'faults', []);
  await key('Escape');

  await rowOf(page, '密甲 (Zqxv) 计划.log').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '分享' }).click();
  await page.getByRole('radio', { name: '自定义生成' }).click();
  await page.getByRole('textbox', { name: '自定义提取码' }).fill(shareCode);
  await press('创建链接');
  await page.getByText('链接已复制').waitFor();
  const shared = await page.evaluate(() => vdBridge.clipboard.readText());
  const [, shareKey] = /^链接：\S+\/(\S+) /.exec(shared)!;
  await key('Escape');

  await press('全局搜索文件名');
  await page.getByPlaceholder('全局搜索文件名').fill('密甲 (Zqxv)');
  await key('Enter');
  await page.getByText('“密甲 (Zqxv)”').waitFor();

  await show('/files/note');
  await press('新建');
  await page.getByRole('menuitem', { name: '新建笔记' }).click();
  await page.locator('.ql-editor').click();
  await type(text);
  await until(
    async () => (await cloud.control('GET', 'calls')) && page.getByText('已保存').first().isVisible(),
  );

  await show('/safe-box');
  await press('开启保险箱');
  await page.getByPlaceholder('请输入密码（至少 6 位）').fill(password);
  await page.getByPlaceholder('请再次输入密码').fill(password);
  await press('下一步');
  await page.getByRole('button', { name: '密保问题' }).click();
  for (const index of [0, 1]) await page.getByPlaceholder('请输入答案').nth(index).fill(`密甲 ${index}`);
  await press('完成');
  await page.getByText('保险箱为空').waitFor();
  await press('上锁');
  await page.getByPlaceholder('请输入保险箱密码').fill(`${password}?`);
  await key('Enter');

  await page.evaluate(failure => {
    setTimeout(() => {
      throw new Error(failure);
    });
    void Promise.reject(new Error(failure));
    // React hangs all that the page shows on its elements.
    void Promise.reject(document.querySelector('main, #root'));
    console.error(failure);
  }, failure);
  client.program.signal('SIGUSR2');
  const { uidKey } = (await page.evaluate(() => vdBridge.auth.getCredential()))!;
  await page.evaluate(key => fetch(`${vdBuild.siteAddress}/nowhere?uid_key=${key}`), uidKey).catch(() => {});
  for (const source of ['page', 'host']) {
    await until(async () => (await reports('error')).some(report => report.source === source));
  }
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage }));
  await client.quit();

  const bodies = (await cloud.control('GET', 'reports?raw=1')) as ReportBody[];
  expect(new Set(bodies.map(({ source }) => source))).toEqual(
    new Set(['usage', 'telemetry', 'page', 'host']),
  );
  const told = [...bodies.map(({ address, body }) => `${address} ${body}`), stored];
  const secrets = [...marks, password, uidKey, shareCode, shareKey!, path.basename(machine.folder)].flatMap(
    everyForm,
  );
  const found = told.filter(each =>
    secrets.some(secret => each.toLowerCase().includes(secret.toLowerCase())),
  );
  expect(found).toEqual([]);
});

test('after a crash, one sees from outside what it has cut off and that it went on', async () => {
  await machine.forgetClient();
  client = await machine.startClient();
  page = await client.signIn();
  await cloud.control('PUT', 'faults', [{ match: { path: '/upload/' }, bytesPerSecond: 20_000 }]);
  // The collector refuses a name that stands for a missing ending.
  const names = ['private', ...Array.from({ length: 9 }, (_, index) => `${index}.bin`)];
  const files = names.map(name => path.join(machine.folder, name));
  for (const [index, file] of files.entries()) writeFileSync(file, Buffer.alloc(2_000_000, index + 1));
  await dropFiles(page, files);
  await transferPage(page).open('上传');
  await transferPage(page).moves();
  // The lists are saved a few seconds after they change.
  const saved = () => invokeSync(page, channels.storage.get, transferTasksKey(String(demoAccount)));
  await expect.poll(saved).toContain('"running"');
  client.program.signal('SIGKILL');
  await client.program.ended;

  await cloud.control('PUT', 'faults', []);
  client = await machine.startClient();
  page = await client.page('index');
  await until(async () => (await reports('upload_interrupted')).length === 10);
  expect(new Set(await fieldsOf('upload_interrupted', 'cleanExit', 'stage'))).toEqual(
    new Set(['false restart']),
  );
  await transferPage(page).open('上传');
  await press('全部开始');
  await expect
    .poll(async () => (await fieldsOf('upload_task_settled', 'recovered')).filter(each => each === 'true'))
    .toHaveLength(10);
});

test('a failure that the collector did not take comes after the next start, once', async () => {
  await cloud.control('PUT', 'faults', [{ match: { path: '/collect' }, status: 500 }]);
  await fillUp();
  const before = (await reports('upload_result')).length;
  await showFiles(page);
  await rowOf(page, '花田.jpg').waitFor();
  const file = path.join(machine.folder, 'late.txt');
  writeFileSync(file, 'late');
  await dropFiles(page, [file]);
  await until(() => page.evaluate(() => localStorage.getItem('harbel:tarrow:failed-replay:v1')));
  // Sooner than it could have been refused.
  await client.quit();
  await cloud.control('PUT', 'faults', []);
  client = await machine.startClient();
  await client.page('index');
  await until(async () => (await reports('upload_result')).length > before);
  const late = (await reports('upload_result')).slice(before);
  expect(late.map(({ times, fields }) => [times, fields.errorCategory, fields.replayedFromDisk])).toEqual([
    [1, 'capacity', 'true'],
  ]);
});
