import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { answerDialog } from './answerDialog';
import { invoke } from './bridge';
import type { Client } from './client';
import { Machine } from './machine';

const { fs, settings, offline } = channels;

let machine: Machine;
let client: Client;
let page: Frame;
let home: string;
beforeAll(async () => {
  machine = await Machine.start();
  home = machine.env.HOME!;
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(() => machine?.stop());

function make(name: string, content = ''): string {
  const file = path.join(home, name);
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
}

test('a page gets the files that a person picks, and nothing of a cancelled dialog', async () => {
  const picture = make('一 picture.png');
  make('text.txt');
  const picked = invoke(page, fs.pickFiles, { imageOnly: true });
  await answerDialog(client, async dialog => {
    await dialog.getByText('一 picture.png').click();
    expect(await dialog.getByText('text.txt').count()).toBe(0);
    await dialog.getByRole('button', { name: '打开' }).click();
  });
  expect(await picked).toEqual({ canceled: false, filePaths: [picture] });

  const cancelled = invoke(page, fs.showSaveDialog, { defaultPath: 'a.txt' });
  await answerDialog(client, dialog => dialog.getByRole('button', { name: '取消' }).click());
  expect(await cancelled).toEqual({ canceled: true, filePath: '' });
});

test('trashed files lie in the trash, whatever stands beside them', async () => {
  const files = [make('old-a.txt'), path.join(home, 'nowhere'), make('old-b.txt')];
  await invoke(page, fs.trashFiles, files);
  expect(machine.trashed()).toEqual([files[0], files[2]]);
  expect(files.filter(existsSync)).toEqual([]);
});

test('a page makes folders only where it says exactly', async () => {
  const folder = path.join(home, 'made/by the page');
  await invoke(page, fs.ensureDir, folder);
  expect(existsSync(folder)).toBe(true);
  await expect(invoke(page, fs.ensureDir, 'made elsewhere')).rejects.toThrow('下载目标路径无效');
});

test('pages learn what lies under a path, and read no file but torrents', async () => {
  const torrent = make('tree/a.TORRENT', 'd4:');
  const secret = make('secret.txt', 'secret');
  symlinkSync('nowhere', path.join(home, 'tree/dangling'));
  const [tree, missing] = await invoke(page, fs.expandFolders, [path.join(home, 'tree'), '/no/such']);
  expect(tree).toMatchObject({ dirs: ['tree'], files: [{ relativePath: 'tree/a.TORRENT', size: 3 }] });
  expect(tree!.entryErrors).toHaveLength(1);
  expect(missing).toMatchObject({ errorMessage: '本地文件已不存在。请重新选择文件。' });

  expect(await invoke(page, offline.readTorrentHex, torrent)).toBe('64343a');
  await expect(invoke(page, offline.readTorrentHex, secret)).rejects.toThrow('仅支持 .torrent 种子文件');
  await expect(invoke(page, fs.writeEmptyFile, 'relative.txt')).rejects.toThrow('下载目标路径无效');
});

test('the settings window gets the cloud folder that is chosen in the main window', async () => {
  await invoke(page, settings.openSettings, {});
  const asking = await client.page('settings');
  const chosen = invoke(asking, settings.pickCloudDir);
  await page.getByRole('treeitem', { name: '文档' }).click();
  await page.getByRole('button', { name: '选择此目录' }).click();
  expect(await chosen).toMatchObject({
    dirKey: expect.stringMatching(/./),
    name: '文档',
    path: 'Harbel / 文档',
  });

  const cancelled = invoke(asking, settings.pickCloudDir);
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).click();
  expect(await cancelled).toBeNull();
});
