import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { answerDialog } from './answerDialog';
import { besideName, type Client, dropFiles, rowOf, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
  page = await client.signIn('new');
});
afterAll(() => machine?.stop());

const row = (name: string) => rowOf(page, name);
const menuitem = (name: string) => page.getByRole('menuitem', { name, exact: true });

test('files and folders are chosen, and downloads go where they always shall', async () => {
  const home = machine.env.HOME!;
  mkdirSync(path.join(home, '相册/夏'), { recursive: true });
  writeFileSync(path.join(home, '相册/夏/海.txt'), 'sea');
  writeFileSync(path.join(home, '一.txt'), 'one');
  writeFileSync(path.join(home, '二.txt'), 'two');
  mkdirSync(path.join(home, 'elsewhere'));

  await page.getByRole('button', { name: '上传', exact: true }).click();
  await menuitem('文件').click();
  await answerDialog(client, async dialog => {
    await dialog.getByText('一.txt').click();
    await dialog.getByText('二.txt').click({ modifiers: ['Control'] });
    await dialog.getByRole('button', { name: '打开' }).click();
  });
  await row('一.txt').waitFor();
  await row('二.txt').waitFor();

  await page.locator('.files-page').click({ button: 'right', position: { x: 500, y: 500 } });
  await menuitem('上传文件夹').click();
  await answerDialog(client, async dialog => {
    await dialog.getByText('相册').click();
    await dialog.getByRole('button', { name: '上传「相册」' }).click();
  });
  await row('相册').waitFor();

  await row('一.txt').click(besideName);
  await page.getByRole('toolbar').getByRole('button', { name: '下载', exact: true }).click();
  await page.getByRole('dialog').getByRole('button', { name: '修改' }).click();
  await answerDialog(client, async dialog => {
    await dialog.getByText('elsewhere').click();
    await dialog.getByRole('button', { name: '选择' }).click();
  });
  await page.getByText('设为默认路径').click();
  await page.getByRole('dialog').getByRole('button', { name: '下载', exact: true }).click();
  await until(() => existsSync(path.join(home, 'elsewhere/一.txt')));
  await row('二.txt').click(besideName);
  await page.page().keyboard.press('Control+d');
  await until(() => existsSync(path.join(home, 'elsewhere/二.txt')));
  expect(await page.getByRole('dialog').count()).toBe(0);
});

test('what is dropped where only pictures are listed goes to a chosen folder', async () => {
  const file = path.join(machine.env.HOME!, '三.txt');
  writeFileSync(file, 'three');
  await page.getByRole('tab', { name: '图片' }).click();
  await dropFiles(page, [file]);
  await page.getByRole('treeitem', { name: '相册' }).click();
  await page.getByRole('button', { name: '开始上传' }).click();
  await page.getByRole('tab', { name: '全部' }).click();
  await page.locator('[data-row-name]').getByText('相册').click();
  await row('三.txt').waitFor();
  await row('夏').waitFor();
});
