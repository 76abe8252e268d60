import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { defaultNotification, defaultTransfer, noProxy } from '../common/settings';
import { heard, invoke, invokeSync } from './bridge';
import { type Client, until } from './client';
import { Machine } from './machine';

const { settings, auth, storage, network } = channels;

let machine: Machine;
let client: Client;
beforeAll(async () => {
  machine = await Machine.start();
  client = await machine.startClient();
});
afterAll(() => machine?.stop());

const settingsFile = () => path.join(machine.userData, 'settings/settings.json');

const proxy = {
  ...noProxy,
  type: 'http',
  host: 'proxy.test',
  port: 1,
  username: 'me',
  password: 'proxy-secret',
} as const;
const transfer = { ...defaultTransfer, downloadPath: '/data', uploadSpeedLimitValue: 3 };

test('a fresh client answers the defaults and writes no settings', async () => {
  const page = await client.page('login');
  expect(await invoke(page, settings.getTheme)).toBe('light');
  expect(await invoke(page, settings.getTransfer)).toEqual(defaultTransfer);
  expect(await invoke(page, settings.getNotification)).toEqual(defaultNotification);
  expect(await invoke(page, settings.getProxy)).toEqual(noProxy);
  expect(existsSync(settingsFile())).toBe(false);
});

test('a page that writes an entry and reads it at once never gets an old one; the others hear of it', async () => {
  const index = await client.signIn();
  const changes = await heard(await client.page('tab-bar'), storage.changed);
  const old = await index.evaluate(
    ([set, get]) => {
      let old = 0;
      for (let round = 0; round < 300; round++) {
        vdBridge.ipc.send(set, { key: 'round', value: String(round) });
        if (vdBridge.ipc.invokeSync(get, 'round') !== String(round)) old++;
      }
      return old;
    },
    [storage.set, storage.get] as const,
  );
  expect(old).toBe(0);
  // The page keeps entries of its own, too.
  const rounds = async () => (await changes()).filter(({ key }) => key === 'round');
  await until(async () => (await rounds()).length === 300);
});

test('settings, account and entries survive the death of the host, and no secret lies in clear', async () => {
  let page = await client.page('index');
  const pushed = await heard(await client.page('tab-bar'), settings.transferChanged);
  await invoke(page, settings.setTheme, 'dark');
  await invoke(page, settings.setNotification, { ...defaultNotification, enabled: false });
  await invoke(page, settings.setProxy, proxy);
  await invoke(page, settings.setTransfer, { ...transfer, uploadSpeedLimitValue: 0 });
  await invoke(page, settings.setTransfer, transfer);
  expect(await pushed()).toEqual([transfer]);
  // The service must go on to accept the session, or it ends in the middle of the test.
  const signedIn = (await invoke(page, auth.getCredential))!;
  await invoke(page, auth.saveCredential, { ...signedIn, harbelZtAccessToken: 'session-secret' });
  const credential = await invoke(page, auth.getCredential);
  const site = `http://www.harbel.localhost:${machine.env.VD_CLOUD_PORT}/`;
  expect(await invoke(page, network.request, { url: site })).toMatchObject({ status: 200 });

  await invoke(page, settings.setLanguage, 'en-US'); // pages load anew for it
  const restart = async () => {
    await client.program.kill();
    expect(JSON.parse(readFileSync(settingsFile(), 'utf8'))).toMatchObject({ theme: 'dark' });
    client = await machine.startClient();
    page = await client.page('index');
  };
  await restart();
  void page
    .evaluate(async channel => {
      for (let field = 0; ; field++) await vdBridge.ipc.invoke(channel, field);
    }, settings.setDiskSortField)
    .catch(() => {});
  await until(() => JSON.parse(readFileSync(settingsFile(), 'utf8')).diskSortField > 20);
  await restart();

  expect(await invoke(page, settings.getTheme)).toBe('dark');
  expect(await invokeSync(page, settings.getLanguageSync)).toBe('en-US');
  expect(await invoke(page, settings.getNotification)).toMatchObject({ enabled: false });
  expect(await invoke(page, settings.getProxy)).toEqual(proxy);
  expect(await invoke(page, settings.getTransfer)).toEqual(transfer);
  expect(await invoke(page, auth.getCredential)).toEqual(credential);
  expect(await invokeSync(page, storage.get, 'round')).toBe('299');

  const kept = readdirSync(machine.userData, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => path.join(entry.parentPath, entry.name))
    .filter(file => !file.startsWith(path.join(machine.userData, 'browser')));
  expect(kept.filter(file => /proxy-secret|session-secret/.test(readFileSync(file, 'latin1')))).toEqual([]);
});

test('with damaged files the client starts afresh and keeps them aside', async () => {
  await client.quit();
  const damaged = ['settings/settings.json', 'app-storage.db', 'disk.db'];
  for (const name of damaged) writeFileSync(path.join(machine.userData, name), '{"theme": "da'.repeat(1000));
  client = await machine.startClient();
  const page = await client.page('index');
  expect(await invoke(page, settings.getTheme)).toBe('light');
  await invoke(page, settings.setTheme, 'dark');
  expect(await invokeSync(page, storage.get, 'round')).toBeNull();
  await page.evaluate(set => vdBridge.ipc.send(set, { key: 'round', value: 'new' }), storage.set);
  expect(await invokeSync(page, storage.get, 'round')).toBe('new');
  for (const name of damaged) {
    const file = path.join(machine.userData, name);
    expect(readdirSync(path.dirname(file)).join()).toMatch(`${path.basename(file)}.corrupt-`);
  }
});
