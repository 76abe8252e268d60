import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { strToU8, zipSync } from 'fflate';
import type { Frame, Locator } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import { createFolder } from '../cloud/client/createFolder';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { uploadFile } from '../cloud/client/uploadFile';
import { transferTasksKey } from '../common/storedTransfers';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { answerDialog } from './answerDialog';
import { invokeSync } from './bridge';
import { besideName, type Client, demoAccount, dropFiles, rowOf, showFiles, until } from './client';
import { noteOpened } from './editors';
import { Machine } from './machine';

const password = 'password-Vrzlq';
const answers = ['answer-Kwnxd', 'answer-Tgpjb'];
/** In the names and in the contents of what lies in the box. */
const marker = 'Qxvmz';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
/** Where the path of what an application gets is written down. */
let opened: string;
beforeAll(async () => {
  machine = await Machine.start();
  machine.env.TMPDIR = path.join(machine.folder, 'tmp');
  mkdirSync(machine.env.TMPDIR);
  opened = noteOpened(machine, 'text/plain');
  noteOpened(machine, 'video/mp4');
  cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  client = await machine.startClient();
  page = await client.enter();
});
afterAll(() => machine?.stop());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const key = (name: string) => page.page().keyboard.press(name);

/** Whatever must not be found. */
const secrets: Buffer[] = [];
const addSecret = (...texts: string[]) =>
  secrets.push(...texts.flatMap(text => [Buffer.from(text), Buffer.from(text, 'utf16le')]));

/** The browser removes files of its own at any time. */
function contentOf(file: string): Buffer {
  try {
    return readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return Buffer.of();
    throw error;
  }
}

/** Which files of the client and which temporary ones tell something. */
function traces(): string[] {
  const folders = [machine.userData, machine.env.TMPDIR!];
  return folders.flatMap(folder =>
    readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap(entry => {
      const at = path.join(entry.parentPath, entry.name);
      const content = Buffer.concat([Buffer.from(at), entry.isFile() ? contentOf(at) : Buffer.of()]);
      return secrets.some(secret => content.includes(secret)) ? [at] : [];
    }),
  );
}

/** Opens it in its application, and answers the copy. */
async function open(name: string): Promise<string> {
  rmSync(opened, { force: true });
  await rowOf(page, name).dblclick(besideName);
  return until(() => readFileSync(opened, 'utf8').trim());
}

/** From now on the page remembers the token that it sends. */
const watchToken = () =>
  page.evaluate(() => {
    const { stringify } = JSON;
    JSON.stringify = ((...value: Parameters<typeof stringify>) => {
      const text = stringify(...value);
      const [, token] = /"safe_token":"([^"]+)/.exec(text) ?? [];
      if (token) Object.assign(globalThis, { token });
      return text;
    }) as typeof stringify;
  });
const watchedToken = () => page.evaluate(() => (globalThis as { token?: string }).token!);

/** Waits for a picture, of which nothing may be left either. */
async function look(picture: Locator): Promise<void> {
  await picture.waitFor();
  const { bytes } = await cloud.ask((await picture.getAttribute('src'))!);
  secrets.push(bytes.subarray(-60, -20));
}

test('a box is set up', async () => {
  await press('保险箱');
  await press('开启保险箱');
  await page.getByPlaceholder('请输入密码（至少 6 位）').fill(password);
  await page.getByPlaceholder('请再次输入密码').fill(password);
  await press('下一步');
  await page.getByRole('button', { name: '密保问题' }).click();
  const fields = page.getByPlaceholder('请输入答案');
  for (const [index, answer] of answers.entries()) await fields.nth(index).fill(answer);
  await press('完成');
  await page.getByText('保险箱为空').waitFor();
});

test('after the lock, nothing that was looked at is left on the machine', async () => {
  const box = new SafeBoxClient(cloud);
  await box.unlock(password);
  const text = strToU8(`text ${marker}`);
  const picture = sharp({ create: { width: 400, height: 300, channels: 3, background: 'teal' } });
  await box.upload(`${marker}.png`, await picture.png().toBuffer());
  await box.upload(`${marker}.txt`, text);
  await box.upload(`${marker}.mp4`, text);
  await box.upload(`${marker}.zip`, zipSync({ [`in ${marker}.log`]: text }, { level: 0 }));
  addSecret(marker, password, ...answers);
  await watchToken();

  await key('F5');
  await look(rowOf(page, `${marker}.png`).locator('img'));
  await rowOf(page, `${marker}.png`).dblclick(besideName);
  await look(page.locator('[role=dialog] img').first());
  await key('Escape');
  for (const name of [`${marker}.txt`, `${marker}.mp4`])
    expect(readFileSync(await open(name))).toEqual(Buffer.from(text));
  await rowOf(page, `${marker}.zip`).dblclick(besideName);
  await page.getByText(`in ${marker}.log`).waitFor();
  await press('解压到此处');
  await press('完成');
  await press('退出');
  await rowOf(page, `in ${marker}.log`).click(besideName);
  await key('F2');
  await page.page().keyboard.insertText(`new ${marker}`);
  await key('Enter');
  await rowOf(page, `new ${marker}.log`).waitFor();

  addSecret(await watchedToken());
  await expect.poll(traces).toHaveLength(2);
  const upload = `up ${marker}`;
  mkdirSync(path.join(machine.env.HOME!, upload));
  writeFileSync(path.join(machine.env.HOME!, upload, `${marker}.txt`), text);
  await press('上传文件夹');
  await answerDialog(client, async dialog => {
    await dialog.getByText(upload).click();
    await dialog.getByRole('button', { name: `上传「${upload}」` }).click();
  });
  await rowOf(page, upload).getByText(`${text.length} B`).waitFor();
  await press('上锁');
  await page.getByPlaceholder('请输入保险箱密码').waitFor();
  const transfers = await invokeSync(page, channels.storage.get, transferTasksKey(String(demoAccount)));
  expect(transfers).not.toContain(marker);
  await expect.poll(traces).toEqual([]);
  await client.quit();
  await expect.poll(traces).toEqual([]);
});

test('a start removes what a killed client has left', async () => {
  client = await machine.startClient();
  page = await client.page('index');
  await press('保险箱');
  await page.getByPlaceholder('请输入保险箱密码').fill(password);
  await key('Enter');
  await open(`${marker}.txt`);
  client.program.signal('SIGKILL');
  await client.program.ended;
  await expect.poll(traces).toHaveLength(1);
  client = await machine.startClient();
  page = await client.page('index');
  await expect.poll(traces).toEqual([]);
});

/** A page with this text, which anybody can read in the file. */
const pdfOf = (text: string) =>
  Buffer.from(`%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length ${text.length + 32}>>stream
BT /F 12 Tf 20 100 Td (${text}) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`);

test('of what has moved in, nothing is left that was opened, saved, uploaded or downloaded before', async () => {
  const [name, word] = ['Wkpjd', 'Hgtzb'];
  const { main_dir_key: main } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  const folder = await createFolder(cloud, main, name);
  const contents: Record<string, Uint8Array> = {
    'load.txt': strToU8(word),
    [`${name}.txt`]: strToU8(word),
    [`${name}.py`]: strToU8(`print("${word}")`),
    [`${name}.pdf`]: pdfOf(word),
    [`${name}.zip`]: zipSync({ [`in ${name}.log`]: strToU8(word) }, { level: 0 }),
    [`${name}.png`]: await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
      .png()
      .toBuffer(),
  };
  for (const [name, content] of Object.entries(contents))
    await uploadFile(cloud, { folder, name, content: Buffer.from(content) });
  await press('照片');
  await page.locator('[data-row-id]:visible').first().waitFor();
  await press('首页');
  await page.locator('.home-page').waitFor();
  // The page that comes now knows the photos only from the disk.
  await showFiles(page);
  await rowOf(page, name).dblclick(besideName);
  await look(rowOf(page, `${name}.png`).locator('img'));

  writeFileSync(await open(`${name}.txt`), `${word} saved`);
  await rowOf(page, `${name}.txt`).getByText('11 B').waitFor();
  const shown = page.locator('.preview-layer');
  await rowOf(page, `${name}.py`).dblclick(besideName);
  await shown.getByText(word).waitFor();
  await key('Escape');
  await rowOf(page, `${name}.pdf`).dblclick(besideName);
  await shown.frameLocator('iframe').getByText(word).first().waitFor();
  await shown.getByRole('button', { name: '关闭' }).click();
  await rowOf(page, `${name}.zip`).dblclick(besideName);
  await page.getByText(`in ${name}.log`).waitFor();
  await press('退出');

  const upload = path.join(machine.folder, name);
  mkdirSync(upload);
  writeFileSync(path.join(upload, `up ${name}.txt`), `up ${word}`);
  await dropFiles(page, [upload]);
  await rowOf(page, name).getByText('8 B').waitFor();
  await rowOf(page, 'load.txt').click(besideName);
  await key('Control+d');
  await page.getByRole('dialog', { name: '下载到' }).waitFor();
  await key('Enter');
  await until(() => readFileSync(path.join(machine.env.HOME!, 'Downloads/load.txt'), 'utf8'));

  addSecret(word, name);
  expect(traces()).not.toEqual([]);
  await page.getByRole('navigation', { name: '面包屑导航' }).getByRole('button', { name: '全部' }).click();
  await rowOf(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: '移入保险箱', exact: true }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click();
  await rowOf(page, name).waitFor({ state: 'detached' });
  // The log says what it said before.
  const left = () => traces().filter(file => !file.includes('/logs/'));
  await expect.poll(left).toEqual([]);
});
