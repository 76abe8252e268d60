import { rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import { invoke } from './bridge';
import { type Client, demoAccount, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let cloud: CloudClient;
let client: Client;
beforeAll(async () => {
  machine = await Machine.start();
  cloud = machine.cloudClient();
  client = await machine.startClient();
  // This one leaves the most cookies.
  await (await client.signIn(demoAccount, 'Yelk登录')).getByText('会员中心').waitFor();
});
afterAll(() => machine?.stop());

const dropCommands = () => cloud.control('PUT', 'faults', [{ match: { path: '/webapp/' }, drop: true }]);
const answerAgain = () => cloud.control('PUT', 'faults', []);

async function startAgain(): Promise<void> {
  await client.quit();
  client = await machine.startClient();
}

/** Half a minute later a person returns to the window, and the page reads the account anew. */
const comeBackLater = (index: Frame) =>
  index.evaluate(() => {
    const now = performance.now.bind(performance);
    performance.now = () => now() + 30_000;
    dispatchEvent(new Event('focus'));
  });

test('without the service the main window opens with what it knows, and hears what is new when it answers', async () => {
  await dropCommands();
  await startAgain();
  const index = await client.page('index');
  await index.locator('.storage-button', { hasText: '6 TB' }).waitFor();
  await cloud.control('PATCH', `accounts/${demoAccount}`, { total_space: 7 * 1024 ** 4 });
  await answerAgain();
  await index.locator('.storage-button', { hasText: '7 TB' }).waitFor();
});

test('the browser keeps no cookies on the disk, and has those of the sign-in again after a restart', async () => {
  const cookies = async () =>
    (await client.browser.contexts()[0]!.cookies())
      .filter(({ name }) => name !== 'hbctoken')
      .map(({ expires: _, ...cookie }) => cookie)
      .sort((a, b) => (a.name + a.domain < b.name + b.domain ? -1 : 1));
  const profile = path.join(machine.userData, 'browser/Default');
  const ofSignIn = await cookies();
  expect(ofSignIn.map(({ name }) => name)).toContain('uid_key');
  await client.quit();
  // As an older client has left it.
  rmSync(path.join(profile, 'Cookies'), { recursive: true });
  writeFileSync(path.join(profile, 'Cookies'), 'a database');
  client = await machine.startClient();
  await (await client.page('index')).locator('.storage-button').waitFor();
  expect(await cookies()).toEqual(ofSignIn);
  await client.quit();
  expect(statSync(path.join(profile, 'Cookies')).isDirectory()).toBe(true);
  client = await machine.startClient();
});

test('an independent password keeps the files closed until it is entered', async () => {
  await cloud.control('PATCH', `accounts/${demoAccount}`, { password: 'secret' });
  const index = await client.page('index');
  await comeBackLater(index);
  const verify = async (password: string) => {
    await index.getByPlaceholder('请输入独立密码').fill(password);
    await index.getByRole('button', { name: '验证密码' }).click();
  };
  await verify('wrong');
  await index.getByText('密码错误，请重新输入').waitFor();
  expect(await invoke(index, channels.settings.pickCloudDir)).toBe(null);
  await dropCommands();
  await verify('secret');
  await index.getByText('网络不可用，请检查网络连接').waitFor();
  await answerAgain();
  await verify('secret');
  await index.getByText('会员中心').waitFor();
  expect(index.url()).toMatch(/#\/$/);
});

test('cutting the network does not get past an independent password', async () => {
  await dropCommands();
  await startAgain();
  const index = await client.page('index');
  await index.getByText('暂时无法验证账号安全状态').waitFor();
  expect(await index.getByText('会员中心').count()).toBe(0);
  await answerAgain();
  await index.getByPlaceholder('请输入独立密码').waitFor();
  await cloud.control('PATCH', `accounts/${demoAccount}`, { password: null });
});

const endSession = () => cloud.control('POST', 'expire', { uid: demoAccount });

test('a start with a session that the service has ended leads to the sign-in window', async () => {
  await endSession();
  await startAgain();
  await client.page('login');
});

test('a session that ends under a running client leads there too, once', async () => {
  const index = await client.signIn();
  await index.getByText('会员中心').waitFor();
  await endSession();
  await comeBackLater(index);
  await until(() => client.frames().every(frame => !frame.url().includes('/index.html')));
  await client.page('login');
  expect(client.program.output).not.toContain('忽略重入');
});
