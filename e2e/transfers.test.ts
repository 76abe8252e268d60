import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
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

/** Relative paths and contents of all files below a folder. */
const contentOf = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .map(entry => {
      const file = path.join(entry.parentPath, entry.name);
      return [path.relative(folder, file), entry.isFile() ? readFileSync(file, 'utf8') : ''];
    })
    .toSorted();

test('a dropped folder goes up, and comes down again to the chosen place', async () => {
  const source = path.join(machine.folder, '照片 100%');
  mkdirSync(path.join(source, 'below/empty'), { recursive: true });
  writeFileSync(path.join(source, 'a#1.txt'), 'one');
  writeFileSync(path.join(source, 'below/🌊.txt'), 'two');
  writeFileSync(path.join(source, 'below/nothing'), '');
  await page.getByText('暂无文件').waitFor();
  await dropFiles(page, [source]);
  await row('照片 100%').click(besideName);
  await row('照片 100%').getByText('6 B', { exact: true }).waitFor();
  await until(async () => (await page.locator('.side-entry .lu-badge').count()) === 0);

  await page.page().keyboard.press('Control+d');
  await page.getByRole('dialog', { name: '下载到' }).waitFor();
  await page.page().keyboard.press('Enter');
  const target = path.join(machine.env.HOME!, 'Downloads/照片 100%');
  await expect.poll(() => contentOf(target)).toEqual(contentOf(source));
});

test('files that are let go as soon as they are over a folder go into it', async () => {
  const meant = path.join(machine.folder, 'meant');
  mkdirSync(meant);
  await dropFiles(page, [meant]);
  const { x, y, height } = (await row('meant').boundingBox())!;
  // A mouse that doesn't move on sends none of these; the browser's tools do.
  await page.evaluate(() => {
    const keep = (event: DragEvent) => {
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    addEventListener('dragover', keep, true);
    addEventListener('drop', () => removeEventListener('dragover', keep, true), { once: true });
  });
  const file = path.join(machine.folder, 'straight in.txt');
  writeFileSync(file, '');
  await dropFiles(page, [file], { x: x + 400, y: y + height / 2 });
  await row('meant').getByText('meant').click();
  await row('straight in.txt').waitFor();
  await page.getByRole('navigation', { name: '面包屑导航' }).getByRole('button', { name: '全部' }).click();
});

/** The browser takes its time to tell the paths of so many. */
const filesNamed = (name: string) =>
  Array.from({ length: 300 }, (_, at) => {
    const file = path.join(machine.folder, `${name}${at}.txt`);
    writeFileSync(file, file);
    return file;
  });

test('dropped files go to the folder that was open, though another one is before their paths are known', async () => {
  const openSoon = (name: HTMLElement | SVGElement) => {
    addEventListener('drop', () => (name as HTMLElement).click(), { capture: true, once: true });
  };
  await row('照片 100%').getByText('照片 100%').evaluate(openSoon);
  await dropFiles(page, filesNamed('dropped '));
  const folders = page.getByRole('navigation', { name: '面包屑导航' });
  await folders.getByRole('button', { name: '全部' }).click();
  await page
    .getByText(/^dropped \d+\.txt$/)
    .first()
    .waitFor();
});

test('dropped files go up, though somebody has gone to another page before their paths were known', async () => {
  await dropFiles(page, filesNamed(''));
  await page.evaluate(() => {
    location.hash = '/transfer';
  });
  // Those of the test before have come, too.
  await page.getByText(/^完成 \(6\d\d\)$/).waitFor();
});
