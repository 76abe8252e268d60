import { readdirSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { invoke } from './bridge';
import { demoAccount, until } from './client';
import { EditingDesk } from './EditingDesk';
import { hasMousepad, noteOpened } from './editors';

let desk: EditingDesk;
let revealed: string;
beforeAll(async () => {
  desk = await EditingDesk.start(machine => {
    revealed = noteOpened(machine, 'inode/directory');
  });
});
afterAll(() => desk?.stop());
beforeEach(async () => {
  await desk.files.cloud.control('POST', 'reset');
  await desk.showFiles();
});

/** Whether the client holds a saved edit with this text. */
function isKept(text: string): boolean {
  const root = path.join(desk.machine.userData, 'editBackup');
  return readdirSync(root, { recursive: true, encoding: 'utf8' }).some(
    name => name.endsWith('.txt') && readFileSync(path.join(root, name), 'utf8') === text,
  );
}

/** Of all that was saved up to now. */
const pageHasHeard = () => invoke(desk.page, channels.nativeOpen.settleSaves);

const showCopy = () => desk.button('定位本地副本').click();
const showListedCopy = () => desk.button('本地编辑副本').click().then(showCopy);

/** What the copy holds that the client shows in the file manager. */
async function textShownBy(reveal: () => Promise<void>): Promise<string> {
  rmSync(revealed, { force: true });
  await reveal();
  const folder = await until(() => readFileSync(revealed, 'utf8').trim());
  return readFileSync(path.join(folder, readdirSync(folder)[0]!), 'utf8');
}

const outdated = '云端文件已变化，请在「传输 → 上传」中定位本地编辑副本';
const refusal = { retcode: 1053, form: 'top' };
const refuse = () => desk.faults({ match: { path: '/upload/' }, ...refusal });
const failed = (name: string) => desk.page.getByText(`${name} 上传失败，可在传输列表重试`);

test.skipIf(!hasMousepad)('a refused edit goes up by its row, the next save, start or sign-in', async () => {
  const name = '空文件.txt';
  const file = await desk.files.find(name);
  await refuse();
  await desk.open(name);
  await desk.mousepad.write(name, 'one');
  await failed(name).waitFor();
  await expect.poll(() => desk.uploads()).toBe(2);
  // A third try would follow in four seconds, and leave no row to click.
  await wait(4000);
  expect([await desk.uploads(), await desk.textOf(file)]).toEqual([2, '']);
  expect(await failed(name).count()).toBeLessThan(2);
  await desk.faults();
  await desk.showUploads();
  await desk.button('重试任务').click();
  await desk.arrives(file, 'one');

  await failed(name).waitFor({ state: 'detached' });
  await refuse();
  await desk.mousepad.write(name, 'two');
  await failed(name).waitFor();
  await desk.faults();
  await desk.mousepad.write(name, 'three');
  await desk.arrives(file, 'three');

  await desk.files.cloud.control('POST', 'expire', { uid: String(demoAccount) });
  await desk.mousepad.write(name, 'four');
  await desk.client.page('login');
  await desk.signIn();
  await desk.files.cloud.signIn(demoAccount);
  await desk.arrives(file, 'four');

  await refuse();
  await desk.mousepad.write(name, 'five');
  await failed(name).waitFor();
  expect(await desk.client.quit()).toBe(0);
  await desk.faults();
  await desk.startAgain();
  await desk.arrives(file, 'five');
});

test.skipIf(!hasMousepad).each([
  {
    when: 'its upload was removed while a newer one waited',
    fault: { hang: true },
    end: '删除任务',
    newest: 'removed',
  },
  { when: 'the failed uploads were cleared', fault: refusal, end: '清空失败项', newest: 'cleared' },
])('the newest edit is there after $when', async ({ fault, end, newest }) => {
  const name = '空文件.txt';
  const file = await desk.files.find(name);
  const before = await desk.textOf(file);
  await desk.faults({ match: { path: '/upload/' }, ...fault });
  await desk.open(name);
  await desk.mousepad.write(name, 'early');
  await expect.poll(() => desk.uploads()).toBe(1);
  await desk.mousepad.write(name, newest);
  await until(() => isKept(newest));
  await pageHasHeard();
  await desk.showUploads();
  await desk.button(end).first().click();
  await desk.faults();
  expect(await desk.client.quit()).toBe(0);
  expect(await desk.textOf(file)).toBe(before);
  desk.mousepad.close(name);
  await desk.startAgain();
  await desk.showUploads();
  expect(await textShownBy(showListedCopy)).toBe(newest);
  await desk.button('关闭').click();
  await desk.showFiles();
  await desk.open(name);
  await desk.mousepad.append(name, ' and more');
  await desk.arrives(file, `${newest} and more`);
});

test.skipIf(!hasMousepad)(
  'an edit whose cloud file was renamed stays here, as it was saved last',
  async () => {
    const name = '说明.txt';
    const file = await desk.files.find(name);
    const before = await desk.textOf(file);
    await desk.open(name);
    await desk.mousepad.show(name);
    await desk.files.cloud.call(harbelOrdiskClient.DiskFileRename, {
      ...file,
      filename: '改名.txt',
    } as never);
    await desk.mousepad.write(name, 'one');
    await desk.page.getByText(outdated).waitFor();
    for (const text of ['two', 'three']) await desk.mousepad.write(name, text);
    // The first time, the host only begins to follow the copy again.
    for (const _ of [1, 2]) await pageHasHeard();
    // Whoever writes doesn't see the window with the notice.
    const cards = await desk.client.page('notification');
    await cards.getByText('本次修改不会同步到云端').first().waitFor();
    await desk.showUploads();
    // Until the last save is given up, too, its row shows the one before.
    await until(async () => (await invoke(desk.page, channels.nativeOpen.listRetainedCopies)).length);
    for (const reveal of [showCopy, showListedCopy]) expect(await textShownBy(reveal)).toBe('three');
    expect(await desk.textOf(file)).toBe(before);
  },
);
