import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CloudClient } from '../cloud/client/CloudClient';
import { besideName, type Client, dropFiles, showFiles, until } from './client';
import { Machine } from './machine';
import { transferPage } from './transferPage';

const mebibyte = 1024 * 1024;
const name = 'film.bin';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
let page: Frame;
let source: string;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  client = await machine.startClient();
  page = await client.signIn('new');
  source = path.join(machine.folder, name);
  writeFileSync(source, randomBytes(24 * mebibyte));
  await page.getByText('暂无文件').waitFor();
  await dropFiles(page, [source]);
  await transfers().open('完成');
  await transfers().finishes(name);
});
afterAll(() => machine?.stop());

const transfers = () => transferPage(page);
const percent = () => transfers().percentOf(name);

/** Bytes a second for each of its connections; without a number there is no limit. */
const holdDownloadTo = (bytesPerSecond?: number) =>
  cloud.control('PUT', 'faults', bytesPerSecond ? [{ match: { path: '/download/' }, bytesPerSecond }] : []);

/** Lets the download go on until it is so far, and sees that it never falls back. Then there is time for what follows. */
async function comesTo(goal: number, from = 0): Promise<number> {
  await holdDownloadTo(mebibyte / 4);
  const seen = [from];
  await until(async () => {
    seen.push(await percent());
    return seen.at(-1)! >= goal;
  });
  await holdDownloadTo(1000);
  expect(seen).toEqual(seen.toSorted((one, other) => one - other));
  return seen.at(-1)!;
}

test('a paused download goes on from where it was, also after a restart', async () => {
  await holdDownloadTo(1000);
  await page.getByRole('button', { name: '文件', exact: true }).click();
  await page.locator('[data-row-id]', { hasText: name }).click(besideName);
  await page.page().keyboard.press('Control+d');
  await page.getByRole('dialog', { name: '下载到' }).waitFor();
  await page.page().keyboard.press('Enter');
  await transfers().open('下载');

  let reached = await comesTo(20);
  // The only row has the focus, and its button stands right of it.
  await page.page().keyboard.press('ArrowRight');
  await page.page().keyboard.press('Enter');
  await transfers().shows('已暂停');
  await page.page().keyboard.press('Enter');
  reached = await comesTo(reached + 10, reached);

  await transfers().press('全部暂停');
  await transfers().shows('已暂停');
  reached = await percent();
  expect(await client.quit()).toBe(0);
  client = await machine.startClient();
  page = await showFiles(await client.page('index'));
  await transfers().open('下载');
  await transfers().shows('已暂停');
  await transfers().press('全部开始');
  await comesTo(reached + 10, reached);
  await holdDownloadTo();
  // The list of finished tasks comes by itself.
  await page.getByRole('tab', { name: '完成', selected: true }).waitFor();
  await transfers().finishes(name);
  expect(readFileSync(path.join(machine.env.HOME!, 'Downloads', name)).equals(readFileSync(source))).toBe(
    true,
  );
});
