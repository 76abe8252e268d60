import { afterAll, beforeAll, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { answerDialog } from './answerDialog';
import { invoke } from './bridge';
import { type Client, until } from './client';
import { isInstalled, Machine } from './machine';
import { hasSmallDisk, SmallDisk } from './SmallDisk';
import { TrayHost } from './trayHost';

const isPossible = hasSmallDisk && isInstalled('dbus-daemon');

let machine: Machine;
let disk: SmallDisk;
let tray: TrayHost;
beforeAll(async () => {
  if (!isPossible) return;
  machine = await Machine.start({ bus: true });
  disk = new SmallDisk(machine.userData, '400m');
  tray = await TrayHost.start(machine.env.DBUS_SESSION_BUS_ADDRESS!);
});
afterAll(async () => {
  tray?.stop();
  disk?.unmount();
  await machine?.stop();
});

async function openNotes(client: Client) {
  const page = await client.page('index');
  await page.evaluate(() => {
    location.hash = '/files/note';
  });
  await page.locator('.ql-editor').waitFor();
  return page;
}

test.skipIf(!isPossible)(
  'nobody quits, updates or resets the client unasked while words in notes are nowhere but in the client',
  async () => {
    const client = await machine.startClient();
    await client.signIn();
    const page = await openNotes(client);
    const cloud = machine.cloudClient();
    await cloud.control('PUT', 'faults', [{ match: { protocol: 'harbelNote' }, drop: true }]);
    await page.locator('.ql-editor').click();
    // More than there is room for when the client itself clears up a little.
    await page.page().keyboard.insertText('kept in mind '.repeat(20_000));
    const notice = page.getByText('现在退出会丢失刚写的内容');
    await until(async () => {
      disk.fill();
      await page.page().keyboard.type('.');
      return notice.waitFor({ timeout: 5000 }).then(
        () => true,
        () => false,
      );
    }, 200_000);
    const quit = () => tray.choose('退出');
    const thinkBetter = () =>
      answerDialog(client, async question => {
        await question.getByText('现在退出会丢失刚写的笔记').waitFor();
        await question.page().keyboard.press('Escape');
      });
    await quit();
    await thinkBetter();
    const update = invoke(page, channels.autoUpdate.quitAndInstall);
    await thinkBetter();
    await update;
    await invoke(page, channels.settings.openSettings, undefined);
    const settings = await client.page('settings');
    const reset = settings.getByRole('button', { name: '立即重置' });
    await reset.click();
    await settings.getByRole('button', { name: '确定' }).click();
    await thinkBetter();
    await reset.waitFor();

    disk.makeRoom();
    await quit();
    expect(await client.program.ended).toBe(0);
    const again = await openNotes(await machine.startClient());
    await again.locator('.ql-editor', { hasText: 'kept in mind' }).waitFor();
  },
);
