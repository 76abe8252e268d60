import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { FileEntry } from '../common/wire/harbelOrdiskClient';
import { CloudFiles } from './CloudFiles';
import { type Client, demoAccount } from './client';
import { hasMousepad, Mousepad } from './editors';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let page: Frame;
let files: CloudFiles;
let mousepad: Mousepad;
beforeAll(async () => {
  machine = await Machine.start({ display: true, bus: true });
  files = await CloudFiles.of(Number(machine.env.VD_CLOUD_PORT), demoAccount);
  mousepad = new Mousepad(machine);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  files?.cloud.close();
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
const requests = async (name: string) =>
  ((await files.cloud.control('GET', 'calls')) as Record<string, number>)[name] ?? 0;

test.skipIf(!hasMousepad)('each save in Mousepad is in the cloud, and nothing else is sent', async () => {
  const name = '空文件.txt';
  const file = await files.find(name);
  await open(name);
  await mousepad.write(name, 'one');
  await page.getByText(`正在上传 ${name}`).waitFor();
  await arrives(file, 'one');
  await mousepad.write(name, 'two');
  await arrives(file, 'two');

  const sent = await requests('DiskFileUpload');
  await mousepad.write(name, 'two');
  await open(name);
  await wait(8000);
  expect(await requests('DiskFileUpload')).toBe(sent);
  expect(mousepad.windows(name).length).toBe(1);
});
