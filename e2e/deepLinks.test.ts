import { readdirSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { demoAccount, until } from './client';
import { Machine } from './machine';

/** Without a membership. */
const otherAccount = 700002;

let machine: Machine;
beforeAll(async () => {
  machine = await Machine.start();
});
afterAll(() => machine?.stop());

async function linkTo(folder: string): Promise<string> {
  const cloud = machine.cloudClient();
  await cloud.fill(folder, 2);
  await cloud.fill(`${folder}/下面`, 3);
  const script = fileURLToPath(new URL('../scripts/share-cloud.mjs', import.meta.url));
  const [link] = await machine.run(process.execPath, [script, folder]).prints(/harbel:\S+/);
  return link;
}

/** Five files and a folder. What is still on its way has other names. */
const arrived = (folder: string) =>
  until(() => {
    const names = readdirSync(folder, { recursive: true }).map(String);
    const files = names.filter(name => name.endsWith('.txt'));
    return files.length === 5 && names.length === 6 && names.sort();
  });

test('a link downloads a shared folder after the sign-in, also when that takes another account', async () => {
  const client = await machine.startClient({ args: [await linkTo('/第一')] });
  const page = await client.enter(otherAccount);
  const question = page.getByRole('dialog', { name: '下载到' });
  await question.getByText('设为默认路径').click();
  const asked = await question.getByRole('textbox').inputValue();
  await question.getByRole('button', { name: '下载', exact: true }).click();
  const names = ['文件 1.txt', '文件 2.txt', '文件 3.txt'];
  expect(await arrived(path.join(asked, '第一'))).toEqual([
    '下面',
    ...names.map(name => `下面/${name}`),
    ...names.slice(0, 2),
  ]);

  const link = await linkTo('/第二');
  await page.getByRole('button', { name: '用户头像' }).click();
  const menu = page.getByRole('dialog', { name: '用户头像' });
  await menu.waitFor();
  machine.runClient([`${link}&uin=${demoAccount}`]);
  const offer = page.getByRole('alertdialog', { name: '下载' }).getByRole('button', { name: '切换账号' });
  await offer.waitFor();
  await menu.waitFor({ state: 'detached' });
  await offer.click();
  await client.enter(demoAccount);
  await arrived(path.join(asked, '第二'));
});
