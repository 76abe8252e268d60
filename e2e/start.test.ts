import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { localDate } from '../common/localTime';
import { type Client, until } from './client';
import { Machine } from './machine';

/** Also when midnight passes. */
const today = new Date();

let machine: Machine;
let client: Client;
beforeAll(async () => {
  machine = await Machine.start();
  for (const daysBack of [30, 31]) writeFileSync(logOf(daysBack), '');
  client = await machine.startClient();
  await client.signIn();
});
afterAll(() => machine?.stop());

function logOf(daysBack: number): string {
  const logs = path.join(machine.userData, 'logs');
  mkdirSync(logs, { recursive: true });
  const day = new Date(today);
  day.setDate(day.getDate() - daysBack);
  return path.join(logs, `harbel-main-${localDate(day)}.log`);
}

test('the steps of a start come in their order', async () => {
  await Promise.all([client.program.prints(/content-loaded/), client.program.prints(/tab-bar-loaded/)]);
  const marks = client.program.output.match(/(?<=\[startup\] )[a-z-]+/g)!;
  // These come whenever their work in the background has ended.
  const background = ['credential-preloaded', 'version-policy-complete', 'tab-bar-loaded', 'monitor-ready'];
  expect(marks).toEqual(expect.arrayContaining(background.slice(0, 3)));
  expect(marks.filter(mark => !background.includes(mark))).toEqual([
    'bootstrap-start',
    'app-ready',
    'app-storage-ready',
    'credential-restored',
    'session-proxy-ready',
    'version-guard-start',
    'crash-capture-ready',
    'disk-database-ready',
    'transfer-sdk-ready',
    'version-guard-allowed',
    'main-window-create-start',
    'content-dom-ready',
    'content-loaded',
  ]);
});

test('log files are kept for 30 days', async () => {
  const files = () => readdirSync(path.dirname(logOf(0)));
  await until(() => !files().includes(path.basename(logOf(31))));
  expect(files()).toContain(path.basename(logOf(30)));
});

test('a preview picture is requested once, also after a restart', async () => {
  const picture = `http://thumb.harbel.localhost:${machine.env.VD_CLOUD_PORT}/thumb.png`;
  const look = async () => {
    const index = await client.page('index');
    return index.evaluate(async src => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      return image.naturalWidth;
    }, picture);
  };
  expect(await look()).toBe(16);
  expect(await client.quit()).toBe(0);
  client = await machine.startClient();
  expect(await look()).toBe(16);
  expect(machine.cloud.output.match(/thumb\.png/g)).toHaveLength(1);
});

test('a credential that nobody can read leads from the start-up window to the sign-in window', async () => {
  await client.quit();
  writeFileSync(path.join(machine.userData, 'auth/credential.enc'), 'no credential');
  client = await machine.startClient();
  await client.program.prints(/startup-window-shown/);
  await client.page('login');
  await until(() => client.browser.contexts()[0]!.pages().length === 1);
});

test('Escape in the start-up window quits', async () => {
  await client.quit();
  writeFileSync(path.join(machine.userData, 'auth/credential.enc'), 'no credential');
  client = await machine.startClient();
  await client.program.prints(/startup-window-shown/);
  const startup = await client.frame('/frame.html');
  const ended = client.program.ended.then(code => ({ code }));
  const pressed = async () => {
    await startup.page().keyboard.press('Escape');
    return undefined;
  };
  // The first key can come before the page has the focus.
  const end = await until(() => Promise.race([ended, pressed().catch(() => ended)]));
  expect(end.code).toBe(0);
});
