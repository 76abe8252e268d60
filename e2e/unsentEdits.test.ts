import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type FileEntry, harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { type Client, demoAccount, until } from './client';
import { chooseEditors, hasMousepad, Mousepad } from './editors';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let page: Frame;
let files: CloudFiles;
let mousepad: Mousepad;
let revealed: string;
beforeAll(async () => {
  machine = await Machine.start({ display: true, bus: true });
  files = await CloudFiles.of(Number(machine.env.VD_CLOUD_PORT), demoAccount);
  chooseEditors(machine);
  mousepad = new Mousepad(machine);
  revealed = noteOpenedFolders();
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  files?.cloud.close();
  await machine?.stop();
});
beforeEach(async () => {
  await files.cloud.control('POST', 'reset');
  await showFiles();
});

async function startAgain(): Promise<void> {
  client = await machine.startClient();
  page = await client.page('index');
}

/** Stands in for a file manager. */
function noteOpenedFolders(): string {
  const note = path.join(machine.folder, 'revealed');
  const applications = path.join(machine.env.XDG_DATA_HOME!, 'applications');
  mkdirSync(applications, { recursive: true });
  const script = path.join(machine.folder, 'reveal.sh');
  writeFileSync(script, `#!/bin/sh\necho "$1" > '${note}'\n`, { mode: 0o755 });
  writeFileSync(
    path.join(applications, 'reveal.desktop'),
    `[Desktop Entry]\nType=Application\nName=reveal\nExec=${script} %f\nMimeType=inode/directory;\n`,
  );
  appendFileSync(
    path.join(machine.env.XDG_CONFIG_HOME!, 'mimeapps.list'),
    'inode/directory=reveal.desktop\n',
  );
  return note;
}

const faults = (...list: object[]) => files.cloud.control('PUT', 'faults', list);
const refusal = { retcode: 1053, form: 'top' };
const refuse = () => faults({ match: { path: '/upload/' }, ...refusal });
const uploads = async () =>
  ((await files.cloud.control('GET', 'calls')) as Record<string, number>)[
    'harbelOrdiskClient/DiskFileUpload'
  ] ?? 0;

const row = (name: string) =>
  page.locator('[data-row-id]').filter({ has: page.getByText(name, { exact: true }) });
const open = (name: string) => row(name).dblclick({ position: { x: 500, y: 20 } });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const showFiles = () => page.locator('.side-entry', { hasText: '文件' }).click();
async function showUploads(): Promise<void> {
  await page.locator('.side-entry', { hasText: '传输' }).click();
  await page.getByRole('tab', { name: '上传' }).click();
}

const textOf = async (file: FileEntry) => String(await files.contentOf(file));
const arrives = (file: FileEntry, text: string) =>
  expect.poll(() => textOf(file), { timeout: 30_000 }).toBe(text);
const failed = (name: string) => page.getByText(`${name} 上传失败，可在传输列表重试`);

test.skipIf(!hasMousepad)('a refused edit goes up by its row, the next save, start or sign-in', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await refuse();
  await open(name);
  await mousepad.write(name, 'one');
  await failed(name).waitFor();
  await failed(name).waitFor({ state: 'hidden' });
  await wait(4000);
  expect([await uploads(), await failed(name).count(), await textOf(file)]).toEqual([2, 0, '']);
  await faults();
  await showUploads();
  await button('重试任务').click();
  await arrives(file, 'one');

  await refuse();
  await mousepad.write(name, 'two');
  await failed(name).waitFor();
  await faults();
  await mousepad.write(name, 'three');
  await arrives(file, 'three');

  await files.cloud.control('POST', 'expire', { uid: String(demoAccount) });
  await mousepad.write(name, 'four');
  await client.page('login');
  page = await client.signIn();
  await files.cloud.signIn(demoAccount);
  await arrives(file, 'four');

  await refuse();
  await mousepad.write(name, 'five');
  await failed(name).waitFor();
  expect(await client.quit()).toBe(0);
  await faults();
  await startAgain();
  await arrives(file, 'five');
});

test.skipIf(!hasMousepad).each([
  { when: 'its upload was removed while a newer one waited', fault: { delayMs: 30_000 }, end: '删除任务' },
  { when: 'the failed uploads were cleared', fault: refusal, end: '清空失败项' },
])('the newest edit is there after $when', async ({ fault, end }) => {
  const name = '空文件.txt';
  const file = await files.find(name);
  const before = await textOf(file);
  await faults({ match: { path: '/upload/' }, ...fault });
  await open(name);
  await mousepad.write(name, 'one');
  await expect.poll(uploads, { timeout: 15_000 }).toBe(1);
  await mousepad.write(name, 'two');
  await wait(7000);
  await showUploads();
  await button(end).first().click();
  await faults();
  await wait(4000);
  expect(await textOf(file)).toBe(before);

  expect(await client.quit()).toBe(0);
  mousepad.close(name);
  await startAgain();
  await open(name);
  await mousepad.append(name, ' and more');
  await arrives(file, 'two and more');
});

test.skipIf(!hasMousepad)(
  'an edit whose cloud file was renamed stays here, as it was saved last',
  async () => {
    const name = '说明.txt';
    const file = await files.find(name);
    const before = await textOf(file);
    await open(name);
    await mousepad.show(name);
    await files.cloud.call(harbelOrdiskClient.DiskFileRename, { ...file, filename: '改名.txt' } as never);
    await mousepad.write(name, 'one');
    await page.getByText('云端文件已变化，请在「传输 → 上传」中定位本地编辑副本').waitFor();
    for (const text of ['two', 'three']) {
      await mousepad.write(name, text);
      await wait(6000);
    }
    expect(await textOf(file)).toBe(before);
    await showUploads();
    const copy = () => button('定位本地副本').click();
    for (const reveal of [copy, () => button('本地编辑副本').click().then(copy)]) {
      rmSync(revealed, { force: true });
      await reveal();
      const folder = await until(() => readFileSync(revealed, 'utf8').trim());
      expect(readFileSync(path.join(folder, readdirSync(folder)[0]!), 'utf8')).toBe('three');
    }
  },
);
