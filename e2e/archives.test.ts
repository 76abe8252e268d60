import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { type Client, demoAccount, dropFiles, openMainFolder } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let drive: CloudFiles;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  drive = await CloudFiles.of(cloud);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());
beforeEach(() => cloud.control('POST', 'reset'));

const contentOf = (name: string) =>
  readFileSync(fileURLToPath(new URL(`../cloud/seed/kinds/${name}`, import.meta.url)));

/** A new folder with one of the archives that the cloud brings along, which is opened. Answers the folder's key. */
async function openArchive(name: string): Promise<string> {
  const place = `archive ${++opened}`;
  const folder = await cloud.fill(place);
  await uploadFile(cloud, { folder, name, content: contentOf(name) });
  await openMainFolder(page);
  await nameOf(place).click();
  await nameOf(name).click();
  return folder;
}
let opened = 0;

/** All that lies below a folder of the cloud, but for the archive itself. */
async function unpacked(folder: string, above = ''): Promise<Record<string, string>> {
  const { folders, files } = await drive.list(folder);
  const found: Record<string, string> = {};
  for (const file of files) {
    if (!/zip|7z|rar$/.test(file.filename)) {
      found[above + file.filename] = String(await drive.contentOf(file));
    }
  }
  for (const { dir_key, dir_name } of folders) {
    Object.assign(found, await unpacked(dir_key, `${above}${dir_name}/`));
  }
  return found;
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const nameOf = (name: string) => page.locator('[data-row-name]').getByText(name, { exact: true });
const press = (keys: string) => page.page().keyboard.press(keys);

test.each(['旧电脑.zip', '资料.7z', '资料.rar'])(
  '%s opens like a folder, and gives what was selected',
  async name => {
    const folder = await openArchive(name);
    await nameOf('报告').click();
    await nameOf('图表').click();
    await nameOf('借阅.csv').waitFor();
    await press('Alt+ArrowLeft');
    await nameOf('第一季度.txt').waitFor();
    await page.getByRole('navigation').getByRole('button', { name, exact: true }).click();
    for (const each of ['报告', '说明.txt'])
      await page.getByRole('checkbox', { name: each, exact: true }).click();
    await unpackHere();
    await page.getByText('解压成功').waitFor();
    await press('Enter');
    await button('退出').click();
    await nameOf('说明.txt').waitFor();
    expect(await unpacked(folder)).toEqual({
      '说明.txt': '选中一个文件夹和一个文件，再解压到此处。\n',
      '报告/第一季度.txt': '报告：一月到三月，海边图书角共借出 312 本书。\n',
      '报告/图表/借阅.csv': '月份,本数\n一月,98\n二月,101\n三月,113\n',
    });
  },
);

const unpackHere = () => page.locator('.page-header').getByRole('button', { name: '解压到此处' }).click();

test.each(['密码是 1234.zip', '密码是 1234.7z'])(
  '%s asks for its password, and nobody writes it down',
  async name => {
    const folder = await openArchive(name);
    await nameOf('报告').waitFor();
    await unpackHere();
    const wrong = 'open sesame';
    for (const [title, password] of [
      ['请输入压缩包密码', wrong],
      ['输入有误，请重新输入', '1234'],
    ] as const) {
      await page.getByText(title).waitFor();
      await page.page().keyboard.type(password);
      await press('Enter');
    }
    await page.getByText('解压成功').waitFor();
    await press('Enter');
    expect(Object.keys(await unpacked(folder))).toHaveLength(4);
    const logs = path.join(machine.userData, 'logs');
    const written = readdirSync(logs).map(log => readFileSync(path.join(logs, log), 'utf8'));
    expect([machine.cloud.output, ...written].join('\n')).not.toContain(wrong);
  },
);

test('what is dropped while an archive is open goes into the folder that holds it', async () => {
  const folder = await openArchive('资料.7z');
  await nameOf('报告').waitFor();
  const file = path.join(machine.folder, '新.txt');
  writeFileSync(file, 'new');
  await dropFiles(page, [file]);
  await expect.poll(() => unpacked(folder)).toEqual({ '新.txt': 'new' });
});

test('a refresh lists an open archive anew that was replaced elsewhere', async () => {
  const name = '旧电脑.zip';
  const folder = await openArchive(name);
  await nameOf('说明.txt').waitFor();
  await uploadFile(cloud, { folder, name, content: contentOf('通向外面.zip'), replaces: true });
  await wait(300); // An impatient one would be held back.
  await press('F5');
  await nameOf('里面.txt').waitFor();
});

test('an archive reaches nothing outside of it, and without room it leaves nothing', async () => {
  const folder = await openArchive('通向外面.zip');
  await nameOf('里面.txt').waitFor();
  const account = `accounts/${demoAccount}`;
  const { total_space, used_space } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  await cloud.control('PATCH', account, { total_space: used_space + 1 });
  await unpackHere();
  await page.getByText('存储空间不足').waitFor();
  await press('Escape');
  expect(await unpacked(folder)).toEqual({});
  await cloud.control('PATCH', account, { total_space });
  await unpackHere();
  await page.getByText('解压成功').waitFor();
  await press('Enter');
  expect(await unpacked(folder)).toEqual({ '里面.txt': '只有我该出现\n' });
});

test('nobody hears that unpacking has failed when only the answer to the order got lost', async () => {
  const folder = await openArchive('资料.7z');
  await nameOf('报告').waitFor();
  const lost = { match: { path: '/api/v3/decompress' }, times: 1, after: true, drop: true };
  await cloud.control('PUT', 'faults', [lost]);
  await unpackHere();
  await page.getByText('解压结果未知').waitFor();
  await press('Escape');
  await expect.poll(async () => Object.keys(await unpacked(folder))).toHaveLength(4);
});
