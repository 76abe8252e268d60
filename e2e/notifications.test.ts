import { execFileSync } from 'node:child_process';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { heard, invoke } from './bridge';
import { type Client, until } from './client';
import { Machine } from './machine';

let machine: Machine;
let client: Client;
let index: Frame;
beforeAll(async () => {
  machine = await Machine.start({ display: true });
  client = await machine.startClient();
  index = await client.signIn();
});
afterAll(() => machine?.stop());

const xdotool = (...args: string[]) =>
  execFileSync('xdotool', args, { env: machine.env, encoding: 'utf8', stdio: 'pipe' }).trim();
const activeWindow = () => xdotool('getactivewindow', 'getwindowname');

/** Which window the mouse reaches at this place of the screen. */
function windowAt(x: number, y: number): string {
  xdotool('mousemove', String(Math.round(x)), String(Math.round(y)));
  return /WINDOW=\d+/.exec(xdotool('getmouselocation', '--shell'))![0];
}

test('cards lie whole above all windows, without the focus, and a click on one is heard', async () => {
  await until(() => activeWindow().includes('Harbel'));
  xdotool('getactivewindow', 'windowsize', '--sync', '100%', '100%');
  const clicks = await heard(index, channels.notification.eventBroadcast);
  const show = (tag: string) =>
    invoke(index, channels.notification.show, { tag, title: tag, body: '报告.pdf' });
  await show('first');
  const popup = await client.page('notification');
  await popup.getByText('first').waitFor();
  // The next cards stay: a slow machine must not miss them.
  await popup.evaluate(() => Object.assign(window, { setTimeout: () => 0 }));
  await show('second');
  await show('third');

  const besideCorner = async (dx: number, dy: number) => {
    const { right, top } = await popup
      .getByText('third')
      .evaluate(title => title.closest('li')!.getBoundingClientRect());
    const { x, y } = await popup.evaluate(() => ({ x: screenX, y: screenY }));
    return windowAt(x + right + dx, y + top + dy);
  };
  const mainWindow = windowAt(500, 500);
  await until(async () => (await besideCorner(-3, 20)) !== mainWindow);
  expect(await besideCorner(-3, -5)).toBe(mainWindow);
  expect(activeWindow()).toContain('Harbel');

  await popup.getByText('second').click();
  await until(async () => (await clicks()).length);
  expect(await clicks()).toEqual([{ type: 'click', tag: 'second' }]);
});
