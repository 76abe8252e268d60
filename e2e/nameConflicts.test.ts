import { hash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { uploadFile } from '../cloud/client/uploadFile';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { demoAccount, dropFiles, openMainFolder, rowOf, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

let machine: Machine;
let cloud: CloudClient;
let files: CloudFiles;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  files = await CloudFiles.of(cloud);
  const client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());

/** The key and the content's SHA-1 of each file. */
async function filesIn(dirKey: string): Promise<Record<string, string[]>> {
  const listed = await files.list(dirKey);
  return Object.fromEntries(listed.files.map(file => [file.filename, [file.file_id, file.file_sha]]));
}

async function openFolder(name: string): Promise<void> {
  await openMainFolder(page);
  await page.locator('[data-row-name]').getByText(name, { exact: true }).click();
}

const shaOf = (file: string) => hash('sha1', readFileSync(file));

interface Case {
  answers: string[];
  /** Of the first two files, which are there, and the third, which isn't. */
  sent: string[];
  isMerged: boolean;
}

test.each<Case>([
  { answers: ['替换', '跳过', '合并'], sent: ['文件 1.txt', '文件 3.txt'], isMerged: true },
  {
    answers: ['应用到全部', '替换', '合并'],
    sent: ['文件 1.txt', '文件 2.txt', '文件 3.txt'],
    isMerged: true,
  },
  { answers: ['应用到全部', '跳过', '跳过'], sent: ['文件 3.txt'], isMerged: false },
  { answers: ['替换', '取消'], sent: [], isMerged: false },
])('the cloud holds what was answered: $answers', async ({ answers, sent, isMerged }) => {
  const name = answers.join(' ');
  const folder = await cloud.fill(`/${name}`, 2);
  const album = await cloud.fill(`/${name}/album`, 1);
  const [wanted, wantedAlbum] = await Promise.all([filesIn(folder), filesIn(album)]);

  const source = path.join(machine.folder, name);
  mkdirSync(path.join(source, 'album'), { recursive: true });
  for (const file of ['文件 1.txt', '文件 2.txt', '文件 3.txt', 'album/other.txt'])
    writeFileSync(path.join(source, file), `${name} ${file}`);
  for (const file of sent)
    wanted[file] = [wanted[file]?.[0] ?? expect.any(String), shaOf(path.join(source, file))];
  if (isMerged) wantedAlbum['other.txt'] = [expect.any(String), shaOf(path.join(source, 'album/other.txt'))];

  await openFolder(name);
  await page.locator('[data-row-name]').getByText('album', { exact: true }).waitFor();
  await dropFiles(
    page,
    ['文件 1.txt', '文件 2.txt', '文件 3.txt', 'album'].map(file => path.join(source, file)),
  );
  // Many people double-click everything.
  for (const answer of answers)
    await page
      .getByRole('alertdialog')
      .getByText(answer, { exact: true })
      .click({ clickCount: answer === '应用到全部' ? 1 : 2 });

  await expect.poll(() => filesIn(folder)).toEqual(wanted);
  await expect.poll(() => filesIn(album)).toEqual(wantedAlbum);
  await until(async () => (await page.locator('.side-entry .lu-badge').count()) === 0);
  expect([await filesIn(folder), await filesIn(album)]).toEqual([wanted, wantedAlbum]);
});

test('a question about a name waits for whoever writes, and leaves its buttons to who reads it', async () => {
  const folder = await cloud.fill('/late', 1);
  const source = path.join(machine.folder, '文件 1.txt');
  writeFileSync(source, 'new');
  await openFolder('late');
  await rowOf(page, '文件 1.txt').waitFor();
  await cloud.control('PUT', 'faults', [{ match: { name: 'DiskDirFileInfoList' }, bytesPerSecond: 1 }]);
  await dropFiles(page, [source]);
  await page.getByRole('button', { name: '全局搜索文件名' }).click();
  const field = page.getByRole('textbox', { name: '全局搜索文件名' });
  await page.page().keyboard.type('half');
  await cloud.control('PUT', 'faults', []);
  // Writers think, too.
  await wait(3000);
  await page.page().keyboard.type(' a name');
  expect(await field.inputValue()).toBe('half a name');
  await page.page().keyboard.press('Escape');

  const question = page.getByRole('alertdialog');
  await question.waitFor();
  await page.page().keyboard.press('Enter');
  await question.getByText('替换', { exact: true }).click();
  await expect.poll(async () => (await filesIn(folder))['文件 1.txt']![1]).toBe(shaOf(source));
});

test('a drive without room for it hides from nobody that another try replaces what others have saved', async () => {
  const megabyte = 1024 * 1024;
  const folder = await cloud.fill('/full');
  const save = (text: string) => {
    const content = Buffer.alloc(3 * megabyte, text);
    return uploadFile(cloud, { folder, name: 'film.mp4', content, replaces: true });
  };
  await save('old');
  const { used_space } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  const total_space = Math.ceil(used_space / megabyte + 1) * megabyte;
  await cloud.control('PATCH', `accounts/${demoAccount}`, { total_space });
  const source = path.join(machine.folder, 'film.mp4');
  writeFileSync(source, Buffer.alloc(3 * megabyte, 'mine'));
  await openFolder('full');
  await rowOf(page, 'film.mp4').waitFor();
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.getByText(`/ ${total_space / megabyte} MB`).waitFor();
  await dropFiles(page, [source]);
  const replace = page.getByRole('alertdialog').getByText('替换', { exact: true });
  await replace.waitFor();
  await save('theirs');
  await replace.click();
  const transfers = transferPage(page);
  await transfers.open('上传');
  await transfers.row('film.mp4').getByText('重试将替换它').waitFor();

  // Nor does it go with others that are started together.
  await page.getByRole('checkbox').first().click();
  await transfers.press('开始');
  await page.getByText('1 项要替换的文件已有变化').waitFor();
  await transfers.row('film.mp4').getByText('重试将替换它').waitFor();
});
