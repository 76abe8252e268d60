import { existsSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { Release } from '../main/update/updater/releaseManifest';
import { installRelease } from '../packaging/installRelease';
import { answerDialog } from './answerDialog';
import { invoke } from './bridge';
import { Client } from './client';
import { Machine } from './machine';
import { clientPacker } from './updates/clientPacker';

// With the real client, packed twice.

let machine: Machine;
let old: Release;
let pack: ReturnType<typeof clientPacker>;
const inFolder = (name: string) => path.join(machine.folder, name);

beforeAll(async () => {
  machine = await Machine.start();
  pack = clientPacker(machine.folder);
  [old] = await Promise.all([pack(96), pack(97)]);
});
beforeEach(async () => {
  await machine.forgetClient();
  await installRelease(old, inFolder('96'), inFolder('installed'));
});
afterAll(() => machine?.stop());

const offer = (mandatory: boolean) =>
  machine.cloudClient().control('PUT', 'update-offer', { folder: inFolder('97'), mandatory });

/** The last run's port must not be taken for the next one's. */
const forgetPort = () => rmSync(path.join(machine.userData, 'browser/DevToolsActivePort'), { force: true });

function start(): Promise<Client> {
  forgetPort();
  // On a busy machine a sound version may need longer than people would wait.
  const env = { VD_TRIAL_SECONDS: '600' };
  return Client.connect(machine.run(inFolder('installed/harbel'), machine.clientArgs, env), machine.userData);
}

/** The client that the launcher starts after this click. */
async function afterClick({ program }: Client, button: Locator): Promise<Client> {
  forgetPort();
  // It comes when the whole new version lies on the disk.
  await button.click({ timeout: 200_000 });
  return Client.connect(program, machine.userData);
}

/** The start-up page has no file of its own either, and nothing below its text. */
const mandatoryWindow = (client: Client) => client.frame('%3Cfooter');

const versionIn = async (client: Client, page: string) => (await client.page(page)).evaluate('vdAppVersion');

test('a click on the banner restarts the client as the new version, still signed in', async () => {
  await offer(false);
  const client = await start();
  const page = await client.enter();
  expect(await versionIn(client, 'index')).toBe('1.0.0.96');
  await page.getByRole('button', { name: '关闭更新提示' }).click({ timeout: 200_000 });
  const restart = page.getByRole('button', { name: '重启完成更新' });
  await restart.waitFor({ state: 'detached' });
  // As whoever asks for updates again.
  await invoke(page, channels.autoUpdate.downloadUpdate);
  const updated = await afterClick(client, restart);
  expect(await versionIn(updated, 'index')).toBe('1.0.0.97');
  await expect.poll(() => existsSync(inFolder('installed/fallback'))).toBe(false);
});

test('a version whose main page stays white is taken back', async () => {
  const client = await start();
  await client.enter();
  await client.quit();
  const white = await pack(98, { 'renderer/index.html': '<!doctype html>' });
  await installRelease(white, inFolder('98'), inFolder('installed'));
  symlinkSync('versions/1.0.0.96', inFolder('installed/fallback'));
  machine.run(inFolder('installed/harbel'), machine.clientArgs, { VD_TRIAL_SECONDS: '10' });
  await expect.poll(() => readlinkSync(inFolder('installed/current'))).toBe('versions/1.0.0.96');
});

test('a mandatory update covers the client, and comes first at the next start', async () => {
  await offer(true);
  const client = await start();
  const cancel = (await mandatoryWindow(client)).getByText(/暂不更新并退出|Exit without updating/);
  // The client may end before the click does.
  cancel.click().catch(() => {});
  expect(await client.program.ended).toBe(0);

  // As the launcher leaves it when the new version hasn't started.
  writeFileSync(inFolder('installed/failed'), 'versions/1.0.0.97');
  const again = await start();
  await answerDialog(again, dialog => dialog.getByRole('button').click());
  const cover = await mandatoryWindow(again);
  expect(again.frames().some(frame => frame.url().includes('/renderer/'))).toBe(false);
  const updated = await afterClick(again, cover.getByText(/重启更新|Restart and update/));
  expect(await versionIn(updated, 'login')).toBe('1.0.0.97');
  await expect.poll(() => existsSync(inFolder('installed/fallback'))).toBe(false);
});
