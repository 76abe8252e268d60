import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { defaultTransfer } from '../common/settings';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { heard, invoke } from './bridge';
import { besideName, type Client, demoAccount, dropFiles, rowOf, until } from './client';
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

const xdotool = (...args: string[]) => machine.xdotool(...args);
const activeWindow = () => xdotool('getactivewindow', 'getwindowname');

/** Which window the mouse reaches at this place of the screen. */
function windowAt(x: number, y: number): string {
  xdotool('mousemove', String(Math.round(x)), String(Math.round(y)));
  return /WINDOW=\d+/.exec(xdotool('getmouselocation', '--shell'))![0];
}

test('finished transfers are told on cards, and a click leads to what was fetched', async () => {
  const cloud = machine.cloudClient();
  await cloud.signIn(demoAccount);
  const { used_space, total_space } = await cloud.call(harbelOrdiskClient.DiskUserInfoGet, {});
  const setSpace = (total_space: number) =>
    cloud.control('PATCH', `accounts/${demoAccount}`, { total_space });
  await setSpace(used_space + 1000);
  const home = (name: string) => path.join(machine.env.HOME!, name);
  const sizes = { 'a.txt': 1, 'b.txt': 2, 'too large.bin': 2000 };
  for (const [name, size] of Object.entries(sizes)) writeFileSync(home(name), Buffer.alloc(size));
  await dropFiles(index, Object.keys(sizes).map(home));
  const popup = await client.page('notification');
  const card = (title: string | RegExp) => popup.locator('li', { has: popup.getByText(title) });
  await card(/^[ab]\.txt 等 2 个文件$/)
    .getByText('2 个上传成功，1 个失败')
    .waitFor();

  await setSpace(total_space);
  const download = { ...defaultTransfer, downloadPath: home(''), useDefaultDownloadPath: true };
  await invoke(index, channels.settings.setTransfer, download);
  await rowOf(index, '花田.jpg').click(besideName);
  await index.page().keyboard.press('Control+d');
  await card('花田.jpg').getByText('下载成功').waitFor();
  expect(await card('花田.jpg').locator('img').getAttribute('src')).toMatch(/^data:image\/jpeg/);

  // Nobody takes it for something else, and a picture that is none has the icon of its kind.
  const damaged = home('bill\u202Egnp.exe.png');
  writeFileSync(damaged, 'no picture');
  await dropFiles(index, [damaged]);
  await card('billgnp.exe.png').locator('.notification-icon svg').waitFor();

  await index.getByRole('button', { name: '新建' }).click();
  await index.getByRole('menuitem', { name: 'BT/磁力链下载' }).click();
  await index.getByRole('tab', { name: '链接下载' }).click();
  const link = `http://127.0.0.1:${machine.env.VD_CLOUD_PORT}/ads/boat.png`;
  await index.getByRole('dialog').getByRole('textbox').fill(link);
  await index.getByRole('button', { name: '下一步' }).click();
  await card('BT/磁力链任务完成').locator('.notification-main').click();
  await rowOf(index, 'boat.png').waitFor();
});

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

  // The last two go together: the page tells of one card and then of none.
  await popup.evaluate(action => {
    const card = { x: 0, y: 0, width: 300, height: 100 };
    for (const rects of [[card], []])
      vdBridge.ipc.send(action, { type: 'resize', height: 100, count: rects.length, rects });
  }, channels.notification.action);
  const { x, y } = await popup.evaluate(() => ({ x: screenX, y: screenY }));
  const isGone = () => windowAt(x + 150, y + 50) === mainWindow;
  await until(isGone);
  await wait(500); // it must not come back
  expect(isGone()).toBe(true);
});
