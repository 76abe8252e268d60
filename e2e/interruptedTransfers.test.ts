import { createHash, randomBytes } from 'node:crypto';
import { copyFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Frame } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { channels } from '../bridge/channels';
import type { CloudClient } from '../cloud/client/CloudClient';
import type { LoggedRequest } from '../cloud/control/RequestLog';
import { transferTasksKey } from '../common/storedTransfers';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import type { TransferPersistenceMeta } from '../renderer/transfer/persistence/records';
import { invokeSync } from './bridge';
import { CloudFiles } from './CloudFiles';
import { besideName, type Client, demoAccount, dropFiles, rowOf, until } from './client';
import { isInstalled, Machine } from './machine';
import { SessionManager } from './sessionManager';
import { transferPage } from './transferPage';

const hasBus = isInstalled('dbus-daemon');

let machine: Machine;
let desktop: SessionManager | undefined;
let cloud: CloudClient;
let drive: CloudFiles;
let client: Client;
let page: Frame;
beforeAll(async () => {
  machine = await Machine.start({ bus: hasBus });
  if (hasBus) desktop = await SessionManager.start(machine.env.DBUS_SESSION_BUS_ADDRESS!);
  cloud = machine.cloudClient();
  drive = await CloudFiles.of(cloud);
  client = await machine.startClient();
  page = await client.signIn();
});
afterAll(async () => {
  desktop?.stop();
  await machine?.stop();
});
beforeEach(() => holdTransfersTo());

const mebibyte = 1024 * 1024;
/** Several connections share a large file: it must last until the journey breaks it off. */
const slow = mebibyte / 64;

/** Bytes a second for each connection; without a number there is no limit. */
const holdTransfersTo = (bytesPerSecond?: number) =>
  cloud.control(
    'PUT',
    'faults',
    bytesPerSecond ? ['/upload/', '/download/'].map(path => ({ match: { path }, bytesPerSecond })) : [],
  );

const button = (name: string) => page.getByRole('button', { name, exact: true });
const filesAndFolders = () => button('文件').click();
const row = (name: string) => rowOf(page, name);

const transfers = () => transferPage(page);

/** Makes a folder with many small files and a large one. */
function fill(name: string, files = 40): string {
  const folder = path.join(machine.folder, name);
  for (let index = 0; index < files; index++) {
    const below = path.join(folder, `第${index % 4}天`);
    mkdirSync(below, { recursive: true });
    writeFileSync(path.join(below, `${name} #${index}%.txt`), randomBytes((index % 40) * 1000));
  }
  writeFileSync(path.join(folder, `${name}.bin`), randomBytes(40 * mebibyte));
  return folder;
}

const contentOf = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .map(entry => {
      const file = path.join(entry.parentPath, entry.name);
      const hash = entry.isFile() && createHash('sha256').update(readFileSync(file)).digest('hex');
      return [path.relative(folder, file), hash];
    })
    .toSorted();

async function startDownload(name: string): Promise<string> {
  await filesAndFolders();
  await page.page().keyboard.press('F5');
  await row(name).click(besideName);
  await page.page().keyboard.press('Control+d');
  const question = page.getByRole('dialog', { name: '下载到' });
  await question.waitFor();
  await page.page().keyboard.press('Enter');
  await question.waitFor({ state: 'hidden' }); // until then the page takes no files
  return path.join(machine.env.HOME!, 'Downloads', name);
}

async function downloaded(name: string): Promise<string> {
  const target = await startDownload(name);
  await transfers().open('完成');
  await transfers().finishes(name);
  return target;
}

async function signOut(): Promise<void> {
  await page.getByRole('button', { name: '用户头像' }).click();
  await button('退出登录').click();
  await button('确定').click();
  await client.page('login');
}

async function requestsTo(place: string): Promise<LoggedRequest[]> {
  const log = (await cloud.control('GET', 'log')) as LoggedRequest[];
  return log.filter(({ path }) => path.startsWith(place));
}
const uploadRequests = async () => (await requestsTo('/upload/')).length;

async function renameInCloud(folder: string, dst_dir_name: string): Promise<void> {
  const { folders } = await drive.list();
  const { dir_key } = folders.find(({ dir_name }) => dir_name === folder)!;
  await cloud.call(harbelOrdiskClient.DiskDirAttrModify, { pdir_key: '', dir_key, dst_dir_name });
}

async function restart(end: 'log out' | 'kill -9'): Promise<void> {
  // The display ends with the session, and takes along what still runs.
  if (end === 'log out') await (desktop?.logOut() ?? client.quit());
  client.program.signal('SIGKILL');
  await client.program.ended;
  client = await machine.startClient();
  // As it comes: a page that is loaded once more goes on with nothing by itself.
  page = await client.page('index');
}

/** What a kill would leave of the list. */
async function noted(list: 'uploads' | 'downloads'): Promise<{ count: number; areRunning: boolean }> {
  const text = await invokeSync(page, channels.storage.get, transferTasksKey(String(demoAccount)));
  if (!text) return { count: 0, areRunning: false };
  const { [list]: unfinished, order } = JSON.parse(text) as TransferPersistenceMeta;
  const counts = order[list].map(entry => (typeof entry === 'string' ? 1 : entry[1]));
  return {
    count: counts.reduce((sum, count) => sum + count, 0),
    areRunning: unfinished.some(({ isDir, status }) => !isDir && status === 'running'),
  };
}

test.each([
  ['log out', 40],
  ['kill -9', 2000],
] as const)('%s in the middle of %i files costs nothing but time', async (end, files) => {
  const source = fill(end, files);
  await holdTransfersTo(slow);
  const { count: earlier } = await noted('uploads');
  await filesAndFolders();
  await dropFiles(page, [source]);
  await transfers().open('上传');
  await transfers().moves();
  // Pages write their lists down now and then, on a busy machine while a folder is still being read.
  const areNoted = async () => {
    const { count, areRunning } = await noted('uploads');
    return areRunning && count > earlier + files;
  };
  if (end !== 'log out') await until(areNoted);
  await restart(end);
  await transfers().open('上传');
  await transfers().shows('任务被中断，重试即可继续');
  // The rest goes where the first files are.
  const renamed = `${end}, renamed`;
  await renameInCloud(end, renamed);
  await holdTransfersTo();
  await button('全部开始').click();
  await transfers().ends('上传');

  await holdTransfersTo(slow);
  const target = await startDownload(renamed);
  await transfers().open('下载');
  await transfers().moves();
  if (end !== 'log out') await until(async () => (await noted('downloads')).count > 0);
  await restart(end);
  await holdTransfersTo();
  await transfers().open('下载');
  if (end !== 'log out') await button('全部开始').click();
  await transfers().ends('下载');
  expect(contentOf(target)).toEqual(contentOf(source));
});

test('signing out stops the transfers, and the same account finds them again', async () => {
  const files = Array.from({ length: 30 }, (_, index) => path.join(machine.folder, `account-${index}.bin`));
  for (const file of files) writeFileSync(file, randomBytes(mebibyte));
  await holdTransfersTo(slow);
  await filesAndFolders();
  await dropFiles(page, files);
  await transfers().open('上传');
  await transfers().moves();
  await signOut();
  const sent = await uploadRequests();

  page = await client.signIn('new');
  await transfers().open('上传');
  await page.getByText('暂无任务').waitFor();
  expect(await uploadRequests()).toBe(sent);
  await signOut();

  page = await client.signIn();
  await holdTransfersTo();
  await transfers().open('上传');
  await transfers().shows('任务被中断，重试即可继续');
  await button('全部开始').click();
  await transfers().ends('上传');
  expect(await drive.namesIn()).toEqual(expect.arrayContaining(files.map(file => path.basename(file))));
});

test('a line that is cut for a while costs nothing but time', async () => {
  const source = fill('line');
  await filesAndFolders();
  await dropFiles(page, [source]);
  await transfers().open('完成');
  await transfers().shows('line');
  await transfers().ends('上传');

  const more = fill('more');
  await holdTransfersTo(slow);
  const target = await startDownload('line');
  await dropFiles(page, [more]);
  await transfers().open('上传');
  await transfers().shows('more');
  await transfers().open('下载');
  await transfers().moves();
  await cloud.control('PUT', 'faults', [{ match: {}, drop: true }]);
  const hasTriedAgain = async () => (await requestsTo('/download/')).some(({ fault }) => fault?.drop);
  await until(hasTriedAgain);
  await holdTransfersTo();
  // What needed the service meanwhile has failed; the rest goes on by itself.
  for (const name of ['下载', '上传'] as const) {
    await transfers().open(name);
    const start = page.locator('button:enabled', { hasText: '全部开始' });
    await until(async () => {
      if (await page.getByRole('tab', { name: `${name} (0)`, exact: true }).isVisible()) return true;
      if (await start.isVisible()) await start.click({ timeout: 1000 });
      return false;
    });
  }
  expect(contentOf(target)).toEqual(contentOf(source));
  expect(contentOf(await downloaded('more'))).toEqual(contentOf(more));
});

test('what the cloud holds is not sent again, and what is dropped twice arrives once', async () => {
  const [first, copy] = ['first.bin', 'copy.bin'].map(name => path.join(machine.folder, name));
  writeFileSync(first!, randomBytes(20 * mebibyte));
  copyFileSync(first!, copy!);
  // Whoever drops a file that is there already is asked about its name.
  await holdTransfersTo(slow);
  await filesAndFolders();
  await dropFiles(page, [first!]);
  await dropFiles(page, [first!]);
  await transfers().open('上传');
  await expect.poll(() => transfers().row('first.bin').count()).toBe(2);
  await holdTransfersTo();
  await transfers().open('完成');
  await transfers().finishes('first.bin');
  const sent = await uploadRequests();
  await filesAndFolders();
  await dropFiles(page, [copy!]);
  await expect.poll(() => drive.namesIn()).toContain('copy.bin');
  expect(await uploadRequests()).toBe(sent);
  expect((await drive.namesIn()).filter(name => name.startsWith('first'))).toEqual(['first.bin']);
});
