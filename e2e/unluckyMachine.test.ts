import { mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { noProxy } from '../common/settings';
import { invoke } from './bridge';
import { type Client, dropFiles, rowOf } from './client';
import { Machine } from './machine';

const { settings } = channels;

let machine: Machine;
let client: Client;
beforeAll(async () => {
  machine = await Machine.start();
  mkdirSync(machine.userData, { mode: 0o755 });
  const strayFailure = `process.on('SIGUSR2', () => { throw new Error('a stray failure') })`;
  const options = `--import=data:text/javascript,${encodeURIComponent(strayFailure)}`;
  const env = { NODE_OPTIONS: options, LC_ALL: 'C' };
  client = await machine.startClient({ env });
  await client.signIn();
});
afterAll(() => machine?.stop());

test('only the owner may look into the folder of the client', () => {
  expect(statSync(machine.userData).mode & 0o777).toBe(0o700);
});

test('also where the locale knows no UTF-8, a file with a Chinese name can be dropped', async () => {
  const file = path.join(machine.folder, '海.txt');
  writeFileSync(file, 'sea');
  const page = await client.page('index');
  await page.locator('[data-row-id]:visible').first().waitFor();
  await dropFiles(page, [file]);
  await rowOf(page, '海.txt').waitFor();
});

test('a failure that nobody caught is logged, and the client stays', async () => {
  client.program.signal('SIGUSR2');
  await client.program.prints(/(nobody caught|early-error).*a stray failure/);
  expect(await invoke(await client.page('index'), settings.getTheme)).toBe('light');
});

test('neither a proxy that the browser refuses nor a folder that cannot be had stops a start', async () => {
  const proxy = { ...noProxy, type: 'http', host: '127。0。0。1', port: 3128 } as const;
  const page = await client.page('index');
  await expect(invoke(page, settings.setProxy, proxy)).rejects.toThrow();
  expect(await invoke(page, settings.getProxy)).toEqual(noProxy);
  await client.quit();
  mkdirSync(path.join(machine.userData, 'settings'), { recursive: true });
  writeFileSync(path.join(machine.userData, 'settings/settings.json'), JSON.stringify({ proxy }));
  const dumps = path.join(machine.userData, 'crash');
  rmSync(dumps, { recursive: true });
  writeFileSync(dumps, '');
  client = await machine.startClient();
  await client.page('index');
});

test('a start that cannot succeed says why', async () => {
  const file = path.join(machine.folder, 'a file');
  writeFileSync(file, '');
  const start = machine.runClient([`--user-data-dir=${file}`]);
  expect(await start.ended).toBe(1);
  expect(start.output).toMatch(/^Harbel can't start: .*a file/m);
});
