import { setTimeout as wait } from 'node:timers/promises';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { answerDialog } from './answerDialog';
import { heard, invoke } from './bridge';
import { besideName, Client, until } from './client';
import { isInstalled, Machine } from './machine';
import { TrayHost } from './trayHost';

const hasBus = isInstalled('dbus-daemon');

let machine: Machine;
let client: Client;
let index: Frame;
let tray: TrayHost;
beforeAll(async () => {
  machine = await Machine.start({ display: true, bus: hasBus });
  if (hasBus) tray = await TrayHost.start(machine.env.DBUS_SESSION_BUS_ADDRESS!);
  client = await machine.startClient();
});
afterAll(async () => {
  tray?.stop();
  await machine?.stop();
});

const xdotool = (...args: string[]) => machine.xdotool(...args);
const activeWindow = () => xdotool('getactivewindow', 'getwindowname');
/** In the window that has the focus. */
const moveTo = (x: number, y: number) =>
  xdotool('mousemove', '--window', xdotool('getactivewindow'), `${x}`, `${y}`);
const isVisible = () => machine.windows('name', 'Harbel').length > 0;

/** Whether there was a window at every moment. */
async function keepsWindow(act: () => Promise<unknown>): Promise<boolean> {
  let isOver = false;
  const done = act().finally(() => {
    isOver = true;
  });
  let isKept = true;
  while (!isOver) {
    // A search amid a change can miss the window that goes and the one that comes.
    isKept &&= isVisible() || isVisible();
    await wait(100);
  }
  await done;
  return isKept;
}
const hasGone = (name: string) =>
  until(() => client.frames().every(frame => !frame.url().includes(`/${name}.html`)));

/** The start hands over to the running client and ends; without one it would go on for ever. */
async function startAgain(): Promise<void> {
  const { program } = client;
  const lost = program.ended.then(code => `The client had ended with ${code}:\n${program.output}`);
  expect(await Promise.race([machine.runClient().ended, lost])).toBe(0);
}

test('a second start brings back the sign-in window', async () => {
  await client.page('login');
  await until(() => isVisible() && activeWindow());
  xdotool('getactivewindow', 'windowminimize', '--sync');
  await startAgain();
  await until(() => activeWindow().includes('Harbel'));
});

test('the main window takes the place of the sign-in window', async () => {
  const login = await client.page('login');
  const isMoved = (page: Frame) => page.evaluate(() => screenX === 150 && screenY === 90);
  xdotool('getactivewindow', 'windowmove', '--sync', '150', '90');
  await until(() => isMoved(login));
  const signIn = async () => {
    index = await client.signIn();
    await hasGone('login');
  };
  expect(await keepsWindow(signIn)).toBe(true);
  await until(() => activeWindow().includes('Harbel') && isMoved(index));
});

test("only the client's own keys do something", async () => {
  const refreshes = await heard(index, channels.tab.refresh);
  for (const key of ['ctrl+n', 'ctrl+t', 'F5', 'ctrl+r']) xdotool('key', key);
  await until(async () => (await refreshes()).length);
  const zoom = () => index.evaluate(() => Math.round(100 * devicePixelRatio));
  xdotool('mousemove', '600', '400', 'keydown', 'ctrl', 'click', '4', 'keyup', 'ctrl');
  await expect.poll(zoom).toBe(110);
  xdotool('key', 'ctrl+plus', 'ctrl+equal', 'ctrl+minus');
  await expect.poll(zoom).toBe(120);
  xdotool('key', 'ctrl+0');
  await expect.poll(zoom).toBe(100);
  const fillsScreen = () =>
    index.evaluate(() => outerWidth === screen.width && outerHeight === screen.height);
  for (const fills of [true, false]) {
    xdotool('key', 'F11');
    await expect.poll(fillsScreen).toBe(fills);
  }

  // The settings window comes last: what the other keys open or close would be there or gone by then.
  xdotool('key', 'ctrl+comma');
  const settings = await client.page('settings');
  expect(client.browser.contexts()[0]!.pages()).toHaveLength(2);
  expect(await refreshes()).toHaveLength(1);
  await until(() => activeWindow() === '设置');
  const middleOf = (page: Frame) => page.evaluate(() => screenX + outerWidth / 2);
  expect(await middleOf(settings)).toBeCloseTo(await middleOf(index), -1);
  xdotool('key', 'alt+F4');
  await until(() => client.browser.contexts()[0]!.pages().length === 1);
});

test('the first paste finds files that were copied before', async () => {
  const filePaths = ['/tmp/一 file.txt'];
  await invoke(index, channels.clipboard.writeFilePaths, filePaths);
  await expect.poll(() => invoke(index, channels.clipboard.readFilePaths)).toEqual(filePaths);
  const pasted = await invoke(index, channels.clipboard.nativePaste);
  expect(pasted).toEqual({ type: 'file', filePaths, isCut: false });
});

/** Somebody looks into the settings, comes back, minimises the window for a while and types an x. */
async function lookElsewhere({ opensSettings = true } = {}): Promise<void> {
  // While a test is connected, pages never notice that they lose the focus.
  await client.browser.close();
  if (opensSettings) {
    xdotool('key', 'ctrl+comma');
    await until(() => activeWindow() === '设置');
    xdotool('key', 'alt+F4');
  }
  await until(() => activeWindow().includes('Harbel'));
  const window = xdotool('getactivewindow');
  xdotool('windowminimize', '--sync', window);
  // The client and its browser hear of each a moment later.
  await wait(1000);
  await machine.activate(window);
  await wait(1000);
  xdotool('key', 'x');
  client = await Client.connect(client.program, machine.userData);
  index = await client.page('index');
}

test('whoever has half typed a name and looks into another window goes on with it, also in a dialog', async () => {
  await index.getByRole('button', { name: '文件', exact: true }).click();
  await index.locator('[data-row-id]').first().click(besideName);
  xdotool('key', 'F2');
  await index.locator('.lu-name-field input').fill('半');
  await lookElsewhere();
  await expect.poll(() => index.locator('.lu-name-field input').inputValue()).toBe('半x');
  xdotool('key', 'Escape');
  await index.locator('.lu-name-field').waitFor({ state: 'detached' });

  await index.getByRole('button', { name: '照片', exact: true }).click();
  await index.getByRole('tab', { name: '相册' }).click();
  await index.getByText('新建相册', { exact: true }).click();
  const name = () => index.getByRole('textbox', { name: '新建相册' });
  await name().fill('半');
  // Once more with a window that fills the screen.
  xdotool('key', 'F11');
  await lookElsewhere();
  await expect.poll(() => name().inputValue()).toBe('半x');
  xdotool('key', 'F11', 'Escape');
  await name().waitFor({ state: 'detached' });
  await index.getByRole('button', { name: '文件', exact: true }).click();
});

test('whoever looks into another window goes on with what is half written to the service', async () => {
  await index.getByRole('button', { name: '用户头像' }).click();
  await index.getByRole('button', { name: '帮助与反馈' }).click();
  const text = () => index.frameLocator('iframe').getByRole('textbox');
  await text().fill('半');
  // Pages of the service keep the key that opens them.
  await lookElsewhere({ opensSettings: false });
  await expect.poll(() => text().inputValue()).toBe('半x');
  await text().fill('');
  xdotool('key', 'Escape');
  await text().waitFor({ state: 'detached' });
  await index.getByRole('button', { name: '文件', exact: true }).click();
});

test('the page keeps the keys when the tab strip is clicked', async () => {
  await until(() => activeWindow().includes('Harbel'));
  const keys = await index.evaluateHandle(() => {
    const pressed: string[] = [];
    addEventListener('keydown', ({ key }) => void pressed.push(key), true);
    return pressed;
  });
  moveTo(700, 20);
  xdotool('click', '1', 'key', 'F2');
  await until(async () => (await keys.jsonValue()).includes('F2'));
});

test('a click beside a chooser changes nothing in the window below', async () => {
  const clickBeside = async () => {
    const [x, y] = await index.evaluate(() => [screenX + 60, screenY + outerHeight - 60]);
    xdotool('mousemove', `${x}`, `${y}`, 'click', '1');
  };
  const clicks = () => index.evaluate(() => Number(document.body.dataset.clicks ?? 0));
  await index.evaluate(() =>
    addEventListener('pointerdown', () => {
      document.body.dataset.clicks = String(Number(document.body.dataset.clicks ?? 0) + 1);
    }),
  );
  const picked = invoke(index, channels.fs.pickFiles, {});
  await answerDialog(client, async dialog => {
    await until(() => activeWindow() === '选择文件');
    await clickBeside();
    await until(() => activeWindow() === '选择文件');
    await dialog.getByRole('button', { name: '取消' }).click();
  });
  expect(await picked).toEqual({ canceled: true, filePaths: [] });
  expect(await clicks()).toBe(0);
  await clickBeside();
  await until(clicks);
});

test('selected text can be dragged into a field', async () => {
  const fields = await index.evaluateHandle(() =>
    [300, 400].map(top => {
      const style = `position: fixed; left: 300px; top: ${top}px; z-index: 9999`;
      return document.body.appendChild(Object.assign(document.createElement('input'), { style }));
    }),
  );
  await fields.evaluate(([from, to]) => {
    from!.value = 'dragged';
    from!.select();
    to!.ondragover = () => void to!.setAttribute('data-over', '');
  });
  moveTo(315, 310);
  xdotool('mousedown', '1');
  await until(() => {
    for (const y of [350, 405, 410]) moveTo(315, y);
    return fields.evaluate(([, to]) => to!.hasAttribute('data-over'));
  });
  // The last of the moves has to arrive, too; the browser repeats it.
  await fields.evaluate(([, to]) => to!.removeAttribute('data-over'));
  await until(() => fields.evaluate(([, to]) => to!.hasAttribute('data-over')));
  xdotool('mouseup', '1');
  await until(() => fields.evaluate(([, to]) => to!.value === 'dragged'));
  await fields.evaluate(both => both.forEach(field => void field.remove()));
});

test.skipIf(!hasBus)('who asks for updates in the tray gets the main window back in its size', async () => {
  const size = () => index.evaluate(() => [outerWidth, outerHeight].join());
  const before = await size();
  await until(() => activeWindow().includes('Harbel'));
  xdotool('key', 'alt+F4');
  await until(() => !isVisible());
  await tray.choose('检查更新');
  await answerDialog(client, dialog => dialog.getByRole('button', { name: '确定' }).click());
  expect(await size()).toBe(before);
});

async function closeAndStartAgain(key: string): Promise<void> {
  await until(() => activeWindow().includes('Harbel'));
  xdotool('key', key);
  await until(() => !isVisible());
  await startAgain();
  await until(() => isVisible() && activeWindow().includes('Harbel'));
}

test('a closed main window is hidden, and a second start brings it back as it was', async () => {
  const isMaximized = () => index.evaluate(() => vdBridge.window.isMaximized());
  const size = () => index.evaluate(() => [outerWidth, outerHeight].join());
  const before = await size();
  await index.evaluate(() => vdBridge.window.maximize());
  await until(isMaximized);
  await closeAndStartAgain('alt+F4');
  await until(isMaximized);
  await index.evaluate(() => vdBridge.window.unmaximize());
  await until(async () => !(await isMaximized()));
  await until(async () => (await size()) === before);
});

test('a main window that was half outside comes back whole', async () => {
  xdotool('getactivewindow', 'windowmove', '--sync', '1200', '700');
  await closeAndStartAgain('ctrl+w');
  const sides = () => index.evaluate(() => [screenX + outerWidth, screenY + outerHeight]);
  await until(async () => (await sides()).every((side, at) => side <= [1920, 1080][at]!));
  expect(await index.evaluate(() => innerWidth)).toBe(1280);
});

test('what is said about a disabled version stays in the middle of the start-up window', async () => {
  const cloud = machine.cloudClient();
  await client.quit();
  await cloud.control('PUT', 'update-policy', { disabled: true });
  client = await machine.startClient();
  const startup = await client.frame('/frame.html');
  const box = await client.frame('/dialog.html');
  await box.getByText('服务已停服，请稍后重试').waitFor();
  const middle = (frame: Frame) => frame.evaluate(() => screenX + outerWidth / 2);
  await until(async () => Math.abs((await middle(box)) - (await middle(startup))) < 5);
  xdotool('mousemove', '960', '400', 'click', '1');
  const ended = client.program.ended.then(code => ({ code }));
  const pressed = () => void xdotool('key', 'Return');
  const end = await until(() => Promise.race([ended, wait(200).then(pressed)]));
  expect(end.code).toBe(0);
  await cloud.control('PUT', 'update-policy', {});
  client = await machine.startClient();
  index = await client.page('index');
});

test('the sign-in window takes the place of the main window', async () => {
  const signOut = async () => {
    await index.evaluate(() => void vdBridge.auth.logout());
    await client.page('login');
    await hasGone('index');
  };
  expect(await keepsWindow(signOut)).toBe(true);
  await until(() => activeWindow().includes('Harbel'));
});
