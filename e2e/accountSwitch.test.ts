import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Client, until } from './client';
import { isInstalled, Machine } from './machine';
import { TrayHost } from './trayHost';

const hasBus = isInstalled('dbus-daemon');

let machine: Machine;
let client: Client;
let tray: TrayHost;
beforeAll(async () => {
  if (!hasBus) return;
  machine = await Machine.start({ bus: true });
  tray = await TrayHost.start(machine.env.DBUS_SESSION_BUS_ADDRESS!);
  client = await machine.startClient();
  await client.signIn();
});
afterAll(async () => {
  tray?.stop();
  await machine?.stop();
});

const frameOf = (name: string) => client.frames().find(frame => frame.url().includes(`/${name}.html`));

test.skipIf(!hasBus)('an account switch that is given up leads back to the old account', async () => {
  const page = await client.page('index');
  await tray.choose('切换账号');
  // As soon as there is one: the old window is still there, and this one has shown nothing.
  const login = await until(() => frameOf('login')!);
  await until(async () => {
    await login.evaluate(() => void window.vdBridge!.window.close()).catch(() => {});
    return frameOf('login') !== login;
  });
  await until(() => frameOf('index') !== page);
  await client.page('index');
});

test.skipIf(!hasBus)('an account switch leads to the main window of the new account', async () => {
  await tray.choose('切换账号');
  await until(() => !frameOf('index'));
  await client.signIn();
  await tray.choose('退出');
  expect(await client.program.ended).toBe(0);
});
