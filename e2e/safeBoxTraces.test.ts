import { readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { zipSync } from 'fflate';
import type { Frame } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { SafeBoxClient } from '../cloud/client/SafeBoxClient';
import { besideName, type Client, demoAccount, rowOf, until } from './client';
import { noteOpened } from './editors';
import { Machine } from './machine';

/** Stands in the password, the answers, and all names and contents in the box. */
const marker = 'qvzkxj';

let machine: Machine;
let client: Client;
let page: Frame;
let noted: string;
beforeAll(async () => {
  machine = await Machine.start();
  noted = noteOpened(machine, 'text/plain');
  client = await machine.startClient();
  page = await client.enter();
});
afterAll(() => machine?.stop());

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
const nameOf = (name: string) => page.locator('[data-row-name]').getByText(name, { exact: true });

/** The files of this machine that hold one of the texts, in either form that browsers use; but for the cloud's. */
function traces(secrets: string[]): string[] {
  const forms = secrets.flatMap(text => [Buffer.from(text), Buffer.from(text, 'utf16le')]);
  const cloudFolder = path.basename(machine.env.VD_CLOUD_DATA!);
  const found: string[] = [];
  const look = (folder: string) => {
    for (const name of readdirSync(folder)) {
      const file = path.join(folder, name);
      const about = statSync(file, { throwIfNoEntry: false });
      if (!about || name === cloudFolder) continue;
      if (forms.some(form => Buffer.from(name).includes(form))) found.push(file);
      if (about.isDirectory()) look(file);
      else if (about.isFile()) {
        const content = readFileSync(file);
        if (forms.some(form => content.includes(form))) found.push(file);
      }
    }
  };
  look(machine.folder);
  return found;
}

async function fill(): Promise<void> {
  const user = machine.cloudClient();
  await user.signIn(demoAccount);
  const box = new SafeBoxClient(user);
  await until(async () => (await box.unlock(marker)) === undefined);
  const picture = await sharp({ create: { width: 2000, height: 900, channels: 3, background: 'teal' } })
    .withMetadata({ exif: { IFD0: { Copyright: marker } } })
    .jpeg()
    .toBuffer();
  await box.upload(`${marker}.jpg`, picture);
  await box.upload(`${marker}.txt`, Buffer.from(`${marker} in a text`));
  const inner = { [`${marker}-inner.txt`]: Buffer.from(`${marker} in an archive`) };
  await box.upload(`${marker}.zip`, zipSync(inner));
}

const unlock = async () => {
  await page.getByPlaceholder('请输入保险箱密码').fill(marker);
  await page.page().keyboard.press('Enter');
};

test('what is done in the box leaves nothing on this machine', async () => {
  await press('保险箱');
  await press('开启保险箱');
  await page.getByPlaceholder('请输入密码（至少 6 位）').fill(marker);
  await page.getByPlaceholder('请再次输入密码').fill(marker);
  await press('下一步');
  await page.getByRole('button', { name: '密保问题' }).click();
  for (const answer of await page.getByPlaceholder('请输入答案').all()) await answer.fill(marker);
  await press('完成');
  await page.getByText('保险箱为空').waitFor();
  await fill();
  await page.page().keyboard.press('F5');

  await nameOf(`${marker}.jpg`).click();
  await until(() =>
    page.locator('img[src*="size=1600"]').evaluate(img => (img as HTMLImageElement).complete),
  );
  await page.page().keyboard.press('Escape');
  await nameOf(`${marker}.txt`).click();
  const copy = await until(() => readFileSync(noted, 'utf8').trim());
  expect(traces([marker])).toContain(copy);
  await nameOf(`${marker}.zip`).click();
  await nameOf(`${marker}-inner.txt`).waitFor();
  await press('解压到此处');
  await page.getByText('解压成功').waitFor();
  await page.page().keyboard.press('Enter');
  await press('退出');
  await nameOf(`${marker}-inner.txt`).waitFor();
  await rowOf(page, `${marker}.zip`).click(besideName);
  await page.page().keyboard.press('F2');
  await page.page().keyboard.type(`${marker}-other`);
  await page.page().keyboard.press('Enter');
  await nameOf(`${marker}-other.zip`).waitFor();

  await press('上锁');
  await page.getByPlaceholder('请输入保险箱密码').waitFor();
  expect(await page.content()).not.toContain(marker);
  // Only what the stand-in for the application has written itself.
  await expect.poll(() => traces([marker])).toEqual([noted]);
  await client.quit();
  expect(traces([marker])).toEqual([noted]);
});

test('a client that was killed with the box open clears up at its next start', async () => {
  rmSync(noted);
  client = await machine.startClient();
  page = await client.page('index');
  await press('保险箱');
  await unlock();
  await nameOf(`${marker}.txt`).click();
  await until(() => readFileSync(noted, 'utf8').trim());
  await client.program.kill();
  expect(traces([marker])).not.toEqual([noted]);
  client = await machine.startClient();
  await client.page('index');
  await expect.poll(() => traces([marker])).toEqual([noted]);
});
