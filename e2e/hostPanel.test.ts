import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildGallery } from './buildGallery';
import { type Client, until } from './client';
import { Machine } from './machine';

// What pages keep, log, take and show in the language of the settings goes through all layers between page and host.
let machine: Machine;
let client: Client;
let address: string;
let first: Frame;
let second: Frame;

beforeAll(async () => {
  [machine, address] = await Promise.all([Machine.start(), buildGallery('host-panel')]);
  client = await machine.startClient();
  await client.signIn();
  first = await openPanel('first');
  second = await openPanel('second');
});
afterAll(() => machine?.stop());

/** Opens the panel in a tab of its own, which is then the one on the screen. */
async function openPanel(tabId: string): Promise<Frame> {
  const index = await client.page('index');
  const url = `${address}?${tabId}#host`;
  await index.evaluate(tab => vdBridge.tab.createTab(tab), { tabId, title: tabId, url });
  const panel = await client.frame(`?${tabId}#host`);
  await panel.locator('.host-panel').waitFor();
  return panel;
}

const press = (panel: Frame, name: string) => panel.getByRole('button', { name }).dispatchEvent('click');
const shows = (panel: Frame, name: string, text: string) =>
  until(async () => (await panel.locator(`[data-name=${name}]`).textContent()) === text);

test('what one page stores, the others read', async () => {
  await shows(second, 'stored', '–');
  await first.getByLabel('值').fill('hello');
  await press(first, '写入');
  await shows(first, 'stored', 'hello');
  await shows(second, 'stored', 'hello');
});

test('a line that a page logs stands in the day’s file', async () => {
  await first.getByLabel('日志内容').fill('seen from the panel');
  await press(first, '记录');
  const logs = path.join(machine.userData, 'logs');
  await until(() => {
    const file = readdirSync(logs).find(name => name.startsWith('harbel-renderer-'));
    return readFileSync(path.join(logs, file!), 'utf8').includes('seen from the panel');
  });
});

test('files and folders dropped on the panel show their local paths', async () => {
  const file = path.join(machine.folder, '一 file.txt');
  const folder = path.join(machine.folder, 'a folder');
  writeFileSync(file, 'hello');
  mkdirSync(folder);
  const session = await second.page().context().newCDPSession(second.page());
  const data = { items: [], files: [file, folder], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 400, y: 400, data });
  const dropped = second.locator('[data-name=dropped] li');
  await until(async () => (await dropped.count()) === 2);
  expect(await dropped.allTextContents()).toEqual([file, folder]);
});

test('a change of language reloads every page, and outlives the client', async () => {
  await first.evaluate(() => vdBridge.ipc.invoke('settings.setLanguage' as never, 'en-US' as never));
  await first.getByText('Storage').waitFor();
  await second.getByRole('tab', { name: 'Host' }).waitFor();
  await client.quit();

  client = await machine.startClient();
  first = await openPanel('third');
  await first.getByText('Storage').waitFor();
  await shows(first, 'stored', 'hello');
});
