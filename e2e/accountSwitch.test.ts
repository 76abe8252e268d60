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

const clickInTray = async (label: string) => {
  const [item] = await until(async () => (await tray.items()).slice(-1));
  await item!.clickEntry(label);
};
const addresses = () => client.frames().map(frame => frame.url());

test.skipIf(!hasBus)('an account switch that is given up leads back to the old account', async () => {
  await clickInTray('切换账号');
  const login = await client.page('login');
  await until(() => !addresses().some(url => url.includes('/index.html')));
  // The page may go before it can answer.
  await login.evaluate(() => void window.vdBridge!.window.close()).catch(() => {});
  await client.page('index');
});

test.skipIf(!hasBus)('an account switch leads to the main window of the new account', async () => {
  await clickInTray('切换账号');
  await until(() => !addresses().some(url => url.includes('/index.html')));
  await client.signIn();
  await clickInTray('退出');
  expect(await client.program.ended).toBe(0);
});
