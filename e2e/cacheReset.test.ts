import { randomBytes } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { invoke, invokeSync } from './bridge';
import { besideName, dropFiles, rowOf, showFiles, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

const { storage, settings } = channels;
const { disk } = channels.cache;
const startAgain = 75;

let machine: Machine;
beforeAll(async () => {
  machine = await Machine.start();
  const client = await machine.startClient();
  await client.signIn();
  await client.quit();
});
afterAll(() => machine?.stop());

const item = { key: 'k', parentKey: 'folder', name: 'a', isDir: false, size: 1, modifyTime: 1 };

const contents = async (page: Frame) => [
  await page.evaluate(() => localStorage.getItem('kept')),
  await invokeSync(page, storage.get, 'kept'),
  await invokeSync(page, disk.getItems, 'folder'),
];

async function fill(page: Frame): Promise<void> {
  await page.evaluate(set => {
    localStorage.setItem('kept', 'by the page');
    vdBridge.ipc.send(set, { key: 'kept', value: 'by the host' });
  }, storage.set);
  const revision = (await invoke(page, disk.getRevisionAsync, 'folder'))!;
  const begin = { action: 'begin', dirKey: 'folder', revision } as const;
  const token = (await invoke(page, disk.replaceItemsAsync, begin)) as string;
  await invoke(page, disk.replaceItemsAsync, { action: 'append', token, items: [item] });
  await invoke(page, disk.replaceItemsAsync, { action: 'publish', token });
  expect(await contents(page)).toEqual(['by the page', 'by the host', [item]]);
}

const empty = [null, null, []];
const password = 'u/7/independentPassword';

test('a reset empties the caches; an installed client then starts anew', async () => {
  let client = await machine.startClient({ env: { VD_START_AGAIN_CODE: String(startAgain) } });
  let page = await client.page('index');
  await fill(page);
  await page.evaluate(([set, key]) => vdBridge.ipc.send(set, { key, value: 'open' }), [
    storage.set,
    password,
  ] as const);
  void invoke(page, settings.resetCache).catch(() => {});
  expect(await client.program.ended).toBe(startAgain);
  client = await machine.startClient();
  page = await client.page('index');
  expect(await contents(page)).toEqual(empty);
  // Else a reset without a network would open the account to everybody.
  expect(await invokeSync(page, storage.get, password)).toBe('open');
  await fill(page);
  await client.quit();
});

test('what was written in a note up to the reset is there after it, though nobody else has it', async () => {
  const env = { VD_START_AGAIN_CODE: String(startAgain) };
  const openNotes = async () => {
    const client = await machine.startClient({ env });
    const page = await client.page('index');
    await page.evaluate(() => {
      location.hash = '/files/note';
    });
    const editor = page.locator('.ql-editor');
    await editor.waitFor();
    return { client, page, editor };
  };
  const { client, page, editor } = await openNotes();
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'faults', [{ match: { protocol: 'harbelNote' }, drop: true }]);
  await editor.click();
  await page.page().keyboard.insertText('last words');
  await page.evaluate(reset => {
    // As when another window comes to the front.
    (document.activeElement as HTMLElement).blur();
    dispatchEvent(new Event('blur'));
    void vdBridge.ipc.invoke(reset).catch(() => {});
  }, settings.resetCache);
  expect(await client.program.ended).toBe(startAgain);
  await cloud.control('PUT', 'faults', []);
  const later = await openNotes();
  await later.editor.getByText('last words').waitFor();
  await later.client.quit();
});

test('a reset says what becomes of transfers, and leaves no half of a file, whoever has loaded it', async () => {
  const client = await machine.startClient({ env: { VD_START_AGAIN_CODE: String(startAgain) } });
  const cloud = machine.cloudClient();
  const holdTo = (bytesPerSecond: number) =>
    cloud.control('PUT', 'faults', [{ match: { path: '/download/' }, bytesPerSecond }]);
  const downloads = path.join(machine.env.HOME!, 'Downloads');
  const halves = () => (existsSync(downloads) ? readdirSync(downloads) : []);
  const loadHalf = async (page: Frame, name: string) => {
    const file = path.join(machine.env.HOME!, name);
    writeFileSync(file, randomBytes(40 * 1024 * 1024));
    await dropFiles(page, [file]);
    await rowOf(page, name).waitFor();
    await holdTo(512 * 1024);
    await rowOf(page, name).click(besideName);
    await page.page().keyboard.press('Control+d');
    await transferPage(page).open('下载');
    await until(async () => (await transferPage(page).percentOf(name)) > 40);
    await holdTo(1000);
  };
  let page = await showFiles(await client.page('index'));
  await invoke(page, settings.setTransfer, {
    ...(await invoke(page, settings.getTransfer)),
    downloadPath: downloads,
    useDefaultDownloadPath: true,
  });
  await loadHalf(page, 'one.bin');
  await page.getByRole('button', { name: '用户头像' }).click();
  await page.getByRole('button', { name: '退出登录' }).click();
  await page.getByRole('button', { name: '确定' }).click();
  page = await client.signIn('new');
  await loadHalf(page, 'two.bin');
  expect(halves().some(half => half.includes('one.bin'))).toBe(true);

  await invoke(page, settings.openSettings, undefined);
  const window = await client.page('settings');
  await window.getByRole('button', { name: '立即重置' }).click();
  await window.getByText('未下载完的文件将从磁盘删除').waitFor();
  await window.getByRole('button', { name: '确定' }).click();
  await client.program.ended;
  expect(halves()).toEqual([]);
});

test('a link that started the client is not opened again', async () => {
  const client = await machine.startClient({ args: ['harbel://playVideo?file_id=1'] });
  void invoke(await client.page('index'), settings.resetCache).catch(() => {});
  await client.program.ended;
  const commandLine = (pid: number) => readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  const next = await until(() =>
    machine.clientProcesses().find(pid => commandLine(pid).includes('main/index.js')),
  );
  expect(commandLine(next)).toContain('--user-data-dir');
  expect(commandLine(next)).not.toContain('harbel://');
  process.kill(next, 'SIGKILL');
  await until(() => !machine.clientProcesses().length);
});

test('while it is developed, its pages load anew', async () => {
  const client = await machine.startClient({ env: { NODE_ENV: 'development' } });
  const page = await client.page('index');
  await fill(page);
  await page.evaluate(() => Object.assign(window, { isOld: true }));
  void invoke(page, settings.resetCache).catch(() => {});
  await until(() => page.evaluate(() => !('isOld' in window) && document.readyState === 'complete'));
  expect(await contents(page)).toEqual(empty);
  await fill(page);
});
