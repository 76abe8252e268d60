import { execFileSync } from 'node:child_process';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { heard } from './bridge';
import { type Client, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let index: Frame;
beforeAll(async () => {
  machine = await Machine.start({ display: true });
  client = await machine.startClient();
});
afterAll(() => machine?.stop());

const xdotool = (...args: string[]) =>
  execFileSync('xdotool', args, { env: machine.env, encoding: 'utf8', stdio: 'pipe' }).trim();
const activeWindow = () => xdotool('getactivewindow', 'getwindowname');
const isVisible = () => {
  try {
    return xdotool('search', '--onlyvisible', '--name', 'Harbel') !== '';
  } catch {
    return false; // It fails when nothing is found.
  }
};

test('the main window takes the place of the sign-in window', async () => {
  await client.page('login');
  const place = () => xdotool('getactivewindow', 'getwindowgeometry').match(/Position: \S+/)![0];
  // The window manager places it as it shows.
  await until(() => isVisible() && activeWindow());
  xdotool('getactivewindow', 'windowmove', '--sync', '150', '90');
  const before = place();
  index = await client.signIn();
  await until(() => client.frames().every(frame => !frame.url().includes('/login.html')));
  await until(() => activeWindow().includes('Harbel') && place() === before);
});

test("only the client's own keys do something", async () => {
  const refreshes = await heard(index, channels.tab.refresh);
  for (const key of ['ctrl+n', 'ctrl+t', 'ctrl+w', 'F5', 'ctrl+r']) xdotool('key', key);
  await until(async () => (await refreshes()).length);
  xdotool('mousemove', '600', '400', 'keydown', 'ctrl', 'click', '4', 'keyup', 'ctrl');

  // The settings window comes last: what the other keys open or close would be there or gone by then.
  xdotool('key', 'ctrl+comma');
  await client.page('settings');
  expect(client.browser.contexts()[0]!.pages()).toHaveLength(2);
  expect(await refreshes()).toHaveLength(1);
  expect(await index.evaluate(() => devicePixelRatio)).toBe(1);
  await until(() => activeWindow() === '设置');
  xdotool('key', 'alt+F4');
  await until(() => client.browser.contexts()[0]!.pages().length === 1);
});

test('a closed main window is hidden, and a second start brings it back', async () => {
  await until(() => activeWindow().includes('Harbel'));
  xdotool('key', 'alt+F4');
  await until(() => !isVisible());
  expect(await machine.runClient().ended).toBe(0);
  await until(() => isVisible() && activeWindow().includes('Harbel'));
});
