import { hash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import { answerDialog } from './answerDialog';
import { invoke } from './bridge';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, dropFiles, rowOf, showFiles, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

const mebibyte = 1024 * 1024;

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
let files: CloudFiles;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  client = await machine.startClient();
  page = await client.signIn();
  files = await CloudFiles.of(cloud);
});
afterAll(() => machine?.stop());

const home = (...names: string[]) => path.join(machine.env.HOME!, ...names);

test('the settings keep what the main window has saved since, and show it', async () => {
  mkdirSync(home('elsewhere'));
  writeFileSync(home('一.txt'), 'one');
  await dropFiles(page, [home('一.txt')]);
  await transferPage(page).open('上传');
  await transferPage(page).press('传输设置');
  const settings = await client.page('settings');
  await settings.getByText(home('Downloads')).waitFor();

  await showFiles(page);
  await rowOf(page, '一.txt').click(besideName);
  await page.page().keyboard.press('Control+d');
  const question = page.getByRole('dialog', { name: '下载到' });
  await question.getByRole('button', { name: '修改' }).click();
  await answerDialog(client, async dialog => {
    await dialog.getByText('elsewhere').click();
    await dialog.getByRole('button', { name: '选择' }).click();
  });
  await question.getByText('设为默认路径').click();
  await question.getByRole('button', { name: '下载', exact: true }).click();
  await until(() => existsSync(home('elsewhere/一.txt')));

  await settings.evaluate(() => dispatchEvent(new Event('focus')));
  await settings.getByText(home('elsewhere')).waitFor();
  await settings.getByRole('radiogroup', { name: '下载' }).getByText('限速', { exact: true }).click();
  await settings.getByRole('textbox', { name: '限速 下载' }).pressSequentially('90,000');
  await until(async () => {
    const saved = await invoke(page, channels.settings.getTransfer);
    return saved.downloadSpeedLimitValue === 90000 && saved.downloadPath === home('elsewhere');
  });
});

test('the client starts at login as its switch says, which shows what holds', async () => {
  const settings = await client.page('settings');
  await settings.getByRole('navigation').getByText('常规设置').click();
  const autoStart = settings.getByRole('switch', { name: '登录时自动启动Harbel' });
  const isOff = () =>
    settings.getByRole('switch', { name: '登录时自动启动Harbel', checked: false }).waitFor();
  const items = path.join(machine.env.XDG_CONFIG_HOME!, 'autostart');
  writeFileSync(items, 'in the way');
  await autoStart.click();
  await settings.getByText('保存失败，请重试').waitFor();
  await isOff();
  rmSync(items);
  for (const isOn of [true, false, true]) {
    await autoStart.click();
    await until(() => (existsSync(items) && readdirSync(items).length > 0) === isOn);
  }
  // By the desktop's own settings.
  rmSync(items, { recursive: true });
  await settings.evaluate(() => dispatchEvent(new Event('focus')));
  await isOff();
});

test('of a proxy that can’t be one nothing is kept, not even its first digits', async () => {
  const settings = await client.page('settings');
  await settings.getByRole('navigation').getByText('传输设置').click();
  await settings.getByRole('button', { name: '配置' }).click();
  await settings.getByRole('combobox', { name: '代理类型' }).click();
  await settings.getByRole('option', { name: 'HTTP 代理' }).click();
  await settings.getByPlaceholder('127.0.0.1').fill('127.0.0.1');
  const port = settings.getByPlaceholder('1080');
  await port.pressSequentially('9999');
  const keptPort = async () => (await invoke(page, channels.settings.getProxy)).port;
  await expect.poll(keptPort).toBe(9999);
  await port.pressSequentially('9');
  await settings.getByRole('dialog').getByText('保存失败，请重试').waitFor();
  await expect.poll(keptPort).toBe(0);
  await settings.page().keyboard.press('Escape');
});

test('a dialog begins with the chosen one of its radio buttons, and Tab comes back to it', async () => {
  const settings = await client.page('settings');
  await settings.getByRole('navigation').getByText('关于').click();
  await settings.getByRole('button', { name: '导出', exact: true }).click();
  const chosen = settings.locator('[role=radio][aria-checked=true]:focus');
  await chosen.waitFor();
  const { keyboard } = settings.page();
  await keyboard.press('Tab');
  await chosen.waitFor({ state: 'detached' });
  await keyboard.press('Shift+Tab');
  await chosen.waitFor();
  await keyboard.press('Escape');
});

test('a change of language in the middle of transfers loses none, and does none twice', async () => {
  const film = randomBytes(20 * mebibyte);
  writeFileSync(home('film.bin'), film);
  await showFiles(page);
  await dropFiles(page, [home('film.bin')]);
  await rowOf(page, 'film.bin').waitFor();
  const held = ['/download/', '/upload/'].map(path => ({ match: { path }, bytesPerSecond: 16 * 1024 }));
  await cloud.control('PUT', 'faults', held);
  await rowOf(page, 'film.bin').click(besideName);
  await page.page().keyboard.press('Control+d');
  const photos = ['1.bin', '2.bin', '3.bin', '4.bin'];
  for (const name of photos) writeFileSync(home(name), randomBytes(4 * mebibyte));
  await dropFiles(
    page,
    photos.map(name => home(name)),
  );
  await transferPage(page).open('下载');
  await transferPage(page).moves();

  // Loaded anew, the window shows the section that it was opened with.
  await (await client.page('settings')).page().close();
  await invoke(page, channels.settings.openSettings, undefined);
  const settings = await client.page('settings');
  await settings.getByRole('combobox', { name: '界面语言' }).click();
  await settings.getByRole('option', { name: 'English' }).click();
  await settings.getByText('General Settings').waitFor();
  await settings.locator('[aria-label="Interface Language"]:focus').waitFor();
  const tab = (name: string) => page.getByRole('tab', { name });
  for (const direction of ['Upload', 'Download']) {
    await tab(direction).click();
    await transferPage(page).shows('Paused');
    await page.getByRole('button', { name: 'Start All' }).click();
  }
  await cloud.control('PUT', 'faults', []);
  for (const direction of ['Upload', 'Download']) await tab(`${direction} (0)`).waitFor();
  expect(readFileSync(home('elsewhere/film.bin')).equals(film)).toBe(true);
  expect(readdirSync(home('elsewhere')).sort()).toEqual(['film.bin', '一.txt']);
  const tree = await files.tree();
  const uploaded = Object.keys(tree).filter(name => name.endsWith('.bin'));
  expect(uploaded.sort()).toEqual([...photos, 'film.bin']);
  for (const name of photos) {
    expect(tree[name]).toBe(hash('sha1', readFileSync(home(name))));
  }
});
