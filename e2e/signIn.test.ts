import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { buildYelkSignInUrl } from '../renderer/login/signInAddresses';
import { invoke } from './bridge';
import { type Client, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
const uidKeys: string[] = [];
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
});
afterAll(() => machine?.stop());

const inUserData = (name: string) => path.join(machine.userData, name);

test('a sign-in that cannot be saved is saved at the next try', async () => {
  await client.page('login');
  const [folder, aside] = [inUserData('auth'), inUserData('auth-aside')];
  renameSync(folder, aside);
  writeFileSync(folder, '');
  const signedIn = client.signIn();
  const retry = (await client.frame('/dialog.html')).getByRole('button', { name: '重试' });
  await retry.waitFor();
  rmSync(folder);
  renameSync(aside, folder);
  await retry.click();
  await signOut(await signedIn);
});

test.each([
  { when: 'cannot be reached', fault: { drop: true } },
  { when: 'is in trouble', fault: { status: 502 } },
])('a sign-in whose next step $when says so, and can be tried again', async ({ fault }) => {
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'faults', [{ match: { path: '/login/verify_code' }, ...fault }]);
  const login = await client.page('login');
  await login.frameLocator('iframe').getByRole('button', { name: '普通账号' }).click();
  await login.getByText('登录页面加载失败，请刷新后重试').waitFor();
  await cloud.control('PUT', 'faults', []);
  await login.getByRole('button', { name: '重试' }).click();
  await signOut(await client.signIn());
});

test('a frame within a provider’s page may fail', async () => {
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'faults', [{ match: { path: '/inner' }, status: 503 }]);
  const login = await client.page('login');
  const provider = login.frameLocator('iframe');
  await provider.locator('body').evaluate(
    body =>
      new Promise(resolve => {
        const inner = document.createElement('iframe');
        inner.onload = resolve;
        inner.src = '/inner';
        body.append(inner);
      }),
  );
  await cloud.control('PUT', 'faults', []);
  await signOut(await client.signIn());
});

test('a sign-in page that does not come says so, and takes its place when it comes after all', async () => {
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'faults', [{ match: { path: '/connect/' }, held: true }]);
  await (await client.page('login')).evaluate(() => location.reload());
  const login = await client.page('login');
  const retry = login.getByRole('button', { name: '重试' });
  await retry.waitFor();
  // It may go on loading, too.
  await cloud.control('PUT', 'faults', [{ match: { path: '/connect/' }, bytesPerSecond: 100 }]);
  await retry.waitFor({ state: 'detached', timeout: 10_000 });
  const provider = login.frameLocator('iframe');
  expect(await provider.locator('html').evaluate(() => document.readyState)).toBe('loading');
  await cloud.control('PUT', 'faults', []);
  await provider.getByRole('button', { name: '普通账号' }).waitFor();
  expect(await retry.count()).toBe(0);
});

test('a provider’s page is seen while it still loads', async () => {
  const cloud = machine.cloudClient();
  await cloud.control('PUT', 'faults', [{ match: { path: '/connect/' }, bytesPerSecond: 100 }]);
  await (await client.page('login')).evaluate(() => location.reload());
  const login = await client.page('login');
  await login.locator('iframe[data-hidden=false]').waitFor({ timeout: 10_000 });
  const provider = login.frameLocator('iframe').locator('html');
  expect(await provider.evaluate(() => document.readyState)).toBe('loading');
  await cloud.control('PUT', 'faults', []);
  await provider.getByRole('button', { name: '普通账号' }).waitFor();
});

test('without the agreement the provider cannot be reached by keyboard either', async () => {
  const login = await client.page('login');
  const agreement = login.getByRole('checkbox');
  await agreement.uncheck();
  const { keyboard } = login.page();
  for (let presses = 0; presses < 12; presses++) {
    await keyboard.press('Tab');
    expect(await login.evaluate(() => document.activeElement?.tagName)).not.toBe('IFRAME');
  }
  await agreement.check();
});

test('a link that no browser opens says so', async () => {
  const program = path.join(machine.folder, 'bin/xdg-open');
  const working = readFileSync(program);
  writeFileSync(program, '#!/bin/sh\nexit 3\n');
  const login = await client.page('login');
  await login.getByRole('link', { name: '服务协议' }).click();
  await login.getByText('无法打开链接').waitFor();
  writeFileSync(program, working);
});

async function signOut(index: Frame): Promise<void> {
  await index.getByRole('button', { name: '用户头像' }).click();
  await index.getByRole('button', { name: '退出登录' }).click();
  await index.getByRole('button', { name: '确定' }).click();
  await client.page('login');
}

test.each([
  { provider: 'Tolvo登录', account: 700001, shown: ['演示账号', 'SVIP 3'], level: ['3'], space: '6 TB' },
  { provider: 'Yelk登录', account: 700002, shown: ['普通账号', '未开通会员'], level: [], space: '10 GB' },
] as const)('$provider leads to the chosen account, and signing out forgets it', async signIn => {
  const index = await client.signIn(signIn.account, signIn.provider);
  const credential = await invoke(index, channels.auth.getCredential);
  expect(credential?.uid).toBe(String(signIn.account));
  uidKeys.push(credential!.uidKey);

  await until(async () => (await index.locator('.storage-button').textContent())?.includes(signIn.space));
  expect(await index.locator('.avatar-button .lu-avatar__level').allTextContents()).toEqual(signIn.level);
  await index.getByRole('button', { name: '用户头像' }).click();
  const menu = await index.locator('.account-menu').textContent();
  for (const text of [signIn.provider, ...signIn.shown]) expect(menu).toContain(text);
  await index.page().keyboard.press('Escape');

  await signOut(index);
  await until(() => !client.frames().some(frame => frame.url().includes('/index.html')));
  expect(existsSync(inUserData('auth/credential.enc'))).toBe(false);
});

test('the accounts to choose from are named in the client’s language', async () => {
  const login = await client.page('login');
  const provider = login.frameLocator('iframe');
  for (const [language, name] of [
    ['en-US', 'Demo Account'],
    ['zh-CN', '演示账号'],
  ] as const) {
    // The page is loaded anew before it has the answer.
    await login.evaluate(([channel, language]) => void vdBridge.ipc.invoke(channel, language), [
      channels.settings.setLanguage,
      language,
    ] as const);
    await provider.getByRole('button', { name }).waitFor();
  }
});

test('a window of its own signs in with Yelk alone', async () => {
  const login = await client.page('login');
  const address = buildYelkSignInUrl(await login.evaluate(() => vdBuild), 'state');
  const windows = () => client.frames().filter(frame => frame.url() === address);
  await invoke(login, channels.auth.openYelkLogin, address);
  const first = await until(() => windows()[0]);
  await invoke(login, channels.auth.openYelkLogin, address);
  await until(() => first.page().isClosed());
  await expect(invoke(login, channels.auth.openYelkLogin, 'file:///etc/hostname')).rejects.toThrow();

  const yelk = await client.frame(address);
  expect(await yelk.evaluate(() => typeof vdBridge)).toBe('undefined');
  await yelk.getByRole('button', { name: '普通账号' }).click();
  const index = await client.page('index');
  uidKeys.push((await invoke(index, channels.auth.getCredential))!.uidKey);
  await until(() => client.frames().every(frame => !/\/login\.html|^http/.test(frame.url())));
});

test('no session key stays behind in a file', async () => {
  await client.quit();
  const files = readdirSync(machine.userData, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => path.join(entry.parentPath, entry.name));
  const secrets = uidKeys.flatMap(key => [Buffer.from(key), Buffer.from(key, 'utf16le')]);
  const telling = files.filter(file => {
    const bytes = readFileSync(file);
    return secrets.some(secret => bytes.includes(secret));
  });
  expect(secrets).toHaveLength(6);
  expect(telling).toEqual([]);
});

test('signing in shows the pages of the service that the configuration names', async () => {
  const server = createServer((_request, response) => response.end('<h1>Another service</h1>'));
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const VD_CONFIG = JSON.stringify({ tolvoAddress: `http://sign-in.another.localhost:${port}` });
  rmSync(inUserData('auth/credential.enc'), { force: true });
  client = await machine.startClient({ env: { VD_CONFIG } });
  const login = await client.page('login');
  await login.frameLocator('iframe').getByText('Another service').waitFor();
  server.close();
});
