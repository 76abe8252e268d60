import { readdirSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { FileEntry } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { type Client, demoAccount, until } from './client';
import { chooseEditors, hasMousepad, hasWriter, Mousepad, Writer } from './editors';
import { Machine } from './machine';
import { hasSmallDisk, SmallDisk } from './SmallDisk';

let machine: Machine;
let client: Client;
let page: Frame;
let files: CloudFiles;
let mousepad: Mousepad;
let disk: SmallDisk | undefined;
beforeAll(async () => {
  machine = await Machine.start({ display: true, bus: true });
  files = await CloudFiles.of(Number(machine.env.VD_CLOUD_PORT), demoAccount);
  chooseEditors(machine);
  mousepad = new Mousepad(machine);
  if (hasSmallDisk) disk = new SmallDisk(path.join(machine.userData, 'editBackup'));
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  files?.cloud.close();
  disk?.unmount();
  await machine?.stop();
});
beforeEach(() => faults());

const faults = (...list: object[]) => files.cloud.control('PUT', 'faults', list);
const patient = { timeout: 30_000 };

const row = (name: string) =>
  page.locator('[data-row-id]').filter({ has: page.getByText(name, { exact: true }) });
const open = (name: string) => row(name).dblclick({ position: { x: 500, y: 20 } });
const textOf = async (file: FileEntry) => String(await files.contentOf(file));
const arrives = (file: FileEntry, text: string) => expect.poll(() => textOf(file), patient).toBe(text);
/** How many times the client has asked to upload a file. */
const uploads = async () => {
  const calls = (await files.cloud.control('GET', 'calls')) as Record<string, number>;
  return calls['harbelOrdiskClient/DiskFileUpload'] ?? 0;
};

/** How many the client keeps of all accounts. */
function snapshots(): number {
  const root = path.join(machine.userData, 'editBackup');
  const names = readdirSync(root).flatMap(account => readdirSync(path.join(root, account)));
  return names.filter(name => !name.startsWith('.')).length;
}

async function startAgain(): Promise<void> {
  client = await machine.startClient();
  page = await client.page('index');
}

async function signOut(): Promise<void> {
  await page.getByRole('button', { name: '用户头像' }).click();
  await page.getByRole('button', { name: '退出登录', exact: true }).click();
  await page.getByRole('button', { name: '确定', exact: true }).click();
  await client.page('login');
}

test.skipIf(!hasMousepad)('each save in Mousepad is in the cloud, and nothing else is sent', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, 'one');
  await page.getByText(`正在上传 ${name}`).waitFor();
  await arrives(file, 'one');
  await mousepad.write(name, 'two');
  await arrives(file, 'two');

  const sent = await uploads();
  await mousepad.write(name, 'two');
  await open(name);
  await wait(8000);
  expect(await uploads()).toBe(sent);
  expect(mousepad.windows(name).length).toBe(1);
});

test.skipIf(!hasWriter)('each save in Writer is in the cloud', async () => {
  const name = '项目计划.docx';
  const file = await files.find(name);
  const writer = new Writer(machine);
  await open(name);
  for (const text of ['one', 'two']) {
    await writer.write(name, text);
    await expect.poll(async () => Writer.textOf(await files.contentOf(file)), patient).toContain(text);
  }
});

test.skipIf(!hasMousepad).each<{ moment: string; comes(known: number): Promise<unknown> }>([
  { moment: 'right after a save', comes: async () => {} },
  { moment: 'when the snapshot is made', comes: known => until(() => snapshots() > known) },
  { moment: 'while it is uploaded', comes: () => until(async () => (await uploads()) > 0) },
])('a client that is killed $moment sends the newest edit at its next start', async ({ moment, comes }) => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, 'before');
  await arrives(file, 'before');
  await files.cloud.control('POST', 'reset');
  await faults({ match: { path: '/upload/' }, delayMs: 3000 });

  const known = snapshots();
  await mousepad.write(name, 'killed');
  await comes(known);
  client.program.signal('SIGKILL');
  await client.program.ended;
  await mousepad.write(name, `down ${moment}`);
  await faults();
  await startAgain();
  await arrives(file, `down ${moment}`);
  await mousepad.write(name, 'after');
  await arrives(file, 'after');
});

test.skipIf(!hasMousepad)('of many quick saves the last is in the cloud', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, '1');
  await mousepad.write(name, '2');
  await arrives(file, '2');

  await faults({ match: { path: '/upload/' }, delayMs: 4000, times: 1 });
  const seen = new Set<string>();
  for (const text of ['3', '4', '5', '6', '7']) {
    await mousepad.write(name, text);
    await wait(3000);
    seen.add(await textOf(file));
  }
  await arrives(file, '7');
  await wait(10_000);
  seen.add(await textOf(file));
  expect([...seen]).toEqual([...seen].toSorted());
});

test.skipIf(!hasMousepad || !hasSmallDisk)('a save that finds the disk full is sent later', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, 'room');
  await arrives(file, 'room');
  disk!.fill();
  await mousepad.write(name, 'full');
  await client.program.prints(/freeze backup failed/);
  disk!.makeRoom();
  await arrives(file, 'full');
});

test.skipIf(!hasMousepad)('what is saved while another account is signed in waits for its own', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, 'mine');
  await arrives(file, 'mine');
  await signOut();
  page = await client.signIn('new');
  await page.getByText('暂无文件').waitFor();
  await files.cloud.control('POST', 'reset');
  await mousepad.write(name, 'saved meanwhile');
  await wait(8000);
  expect(await uploads()).toBe(0);
  await page.locator('.side-entry', { hasText: '传输' }).click();
  await page.getByRole('tab', { name: '上传' }).click();
  await page.getByText('暂无任务').waitFor();

  await signOut();
  page = await client.signIn();
  await arrives(file, 'saved meanwhile');
});
