import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { uploadFile } from '../../../cloud/client/uploadFile';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { harbelShare } from '../../../common/wire/harbelShare';
import { openTestTransferPage } from '../../../e2e/testTransferPage';

let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud);
});
afterEach(() => page.stop());
afterAll(() => cloud.stop());

const statuses = () => new Set(page.rows().map(({ status }) => status));

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(({ parentPath, name }) => path.relative(folder, path.join(parentPath, name)));

test('a folder comes down whole, with all that lies in it', async () => {
  const { drive, folder, told } = page;
  await drive.fill('/a', 30, 3);
  await drive.fill('/a/文件夹 1', 25);
  page.download(await page.items());
  await expect.poll(() => told).toEqual(['1 down, 0 failed']);
  await expect.poll(() => page.row('a')).toMatchObject({ totalBytes: 385, loadedBytes: 385 });
  expect(readdirSync(path.join(folder, 'a')).length).toBe(33);
  const files = filesIn(path.join(folder, 'a'));
  expect(files.length).toBe(55);
  const contents = files.map(file => readFileSync(path.join(folder, 'a', file), 'utf8'));
  expect(new Set(contents)).toEqual(new Set(['Harbel\n']));
  // Many links come with each: how many, depends on when the folders are listed.
  const requests = drive.calls.filter(command => command === 'DiskFileBatchDownload').length;
  expect(requests).toBeLessThan(files.length / 5);
});

test.each([
  { isEndKnown: true, outcome: '1 not down', files: 500 },
  // Then the client asks once more.
  { isEndKnown: false, outcome: '1 down, 0 failed', files: 620 },
])(
  'a folder is not called whole when a page in its middle comes empty and leads no further: $outcome',
  async ({ isEndKnown, outcome, files }) => {
    const { drive, folder, told } = page;
    const list = harbelOrdiskClient.DiskDirFileInfoList;
    const dir_key = await drive.fill('/a', 620);
    const items = await (isEndKnown ? page : drive.start()).disk.queryDirContent(drive.user.main);
    const { server_version } = await drive.user.call(list, { dir_key, load_type: 1, count: 500 });
    const fields = { DirItem_items: [], FileItem_items: [], finish_flag: false, server_version };
    let listings = 0;
    drive.beforeCall = async command => {
      if (command === list.name && ++listings === 2)
        await drive.user.control('PUT', 'faults', [{ match: { name: command }, times: 1, fields }]);
    };
    page.download(items);
    await expect.poll(() => told).toEqual([outcome]);
    expect(filesIn(path.join(folder, 'a'))).toHaveLength(files);
  },
);

test.each(['endUntold', 'noEnd'])(
  'a folder whose last page is full comes down in order where the service speaks in the manner "%s"',
  async name => {
    const { drive, folder, told } = page;
    await drive.fill('/a', 500);
    await drive.user.control('PUT', 'manner', { name });
    const items = await page.items();
    // Meanwhile others add things elsewhere in the drive.
    let added = 0;
    drive.beforeCall = async () => void (await drive.fill(`/b/${(added += 1)}`, 1));
    page.download(items);
    await expect.poll(() => told).toEqual(['1 down, 0 failed']);
    expect(filesIn(path.join(folder, 'a'))).toHaveLength(500);
  },
);

test('a folder that comes down once more brings what is missing, and doubles nothing', async () => {
  const { drive, folder, told } = page;
  await drive.fill('/a', 10);
  const files = () => readdirSync(path.join(folder, 'a'));
  const comeDown = async () => {
    page.download(await page.items());
    await expect.poll(() => told.splice(0)).toEqual(['1 down, 0 failed']);
  };
  await comeDown();
  writeFileSync(path.join(folder, 'a/文件 1.txt'), 'Edited\n');
  rmSync(path.join(folder, 'a/文件 2.txt'));
  for (let turn = 0; turn < 2; turn++) {
    await comeDown();
    expect(files()).toHaveLength(11);
    expect(files()).toContain('文件 1(1).txt');
  }
  expect(readFileSync(path.join(folder, 'a/文件 1.txt'), 'utf8')).toBe('Edited\n');
});

test('folders whose names are too long for the disk come down beside each other, and find themselves again', async () => {
  const { drive, folder, told } = page;
  const names = ['甲', '乙'].map(end => '长'.repeat(90) + end);
  for (const name of names) await drive.fill(`/${name}`, 1);
  for (let turn = 0; turn < 2; turn++) {
    page.download(await page.items());
    await expect.poll(() => told.splice(0)).toEqual(['2 down, 0 failed']);
  }
  const found = readdirSync(folder).filter(name => name.startsWith('长'));
  expect(found).toHaveLength(2);
  expect(found.map(name => readdirSync(path.join(folder, name)))).toEqual([['文件 1.txt'], ['文件 1.txt']]);
  expect(found).toContain(path.basename(page.row(names[0]!)!.localFilePath!));
});

test('a folder is paused, started, canceled and retried with all that is in it', async () => {
  const { drive, transfers, folder, told } = page;
  await drive.fill('/a', 80, 1);
  const delay = (delayMs: number) =>
    drive.user.control('PUT', 'faults', [{ match: { path: '/download/' }, delayMs }]);
  // Most files are still to come when the folder is paused.
  await delay(500);
  page.download(await page.items());
  await expect.poll(() => statuses().has('completed')).toBe(true);
  const { id } = page.row('a')!;
  await transfers.pauseAll('download');
  await expect.poll(statuses).toEqual(new Set(['completed', 'paused']));
  await transfers.startAll('download');
  await expect.poll(() => statuses().has('running')).toBe(true);
  await transfers.cancel(id);
  await expect.poll(statuses).toEqual(new Set(['completed', 'canceled']));
  expect([page.row('a')?.status, told]).toEqual(['canceled', []]);
  page.writeLists();
  await transfers.retryDownload(id);
  await expect.poll(() => statuses().has('running')).toBe(true);
  page.host.endAccount();
  page.restartKilled();
  page.host.beginAccount();
  await delay(0);
  await page.transfers.retryDownload(id);
  await expect.poll(() => told).toEqual(['1 down, 0 failed']);
  expect(filesIn(folder).filter(file => file.startsWith('a/')).length).toBe(80);
});

test('nothing is left in the list of a folder that goes with all others', async () => {
  const { drive, transfers } = page;
  await drive.fill('/a', 60, 1);
  await drive.user.control('PUT', 'faults', [
    { match: { path: '/download/' }, times: 3, status: 404 },
    { match: { path: '/download/' }, delayMs: 500 },
  ]);
  page.download(await page.items());
  await expect.poll(() => statuses().has('completed') && statuses().has('failed')).toBe(true);
  await transfers.cancelAll('download');
  expect(page.rows()).toEqual([]);
  await drive.user.control('PUT', 'faults', []);
});

test('a folder that has failed while its files come down is not cleared, and can be retried after a restart', async () => {
  const { drive, disk, transfers } = page;
  await drive.fill('/a', 3);
  const list = disk.listDirPage.bind(disk);
  vi.spyOn(disk, 'listDirPage')
    .mockImplementationOnce((key, cursor) => list(key, cursor, 2))
    .mockRejectedValueOnce(new Error('no answer'));
  await drive.user.control('PUT', 'faults', [{ match: { path: '/download/' }, held: true }]);
  page.download(await page.items());
  await expect.poll(() => page.row('a')?.status).toBe('failed');
  transfers.clearAllFailed();
  await drive.user.control('PUT', 'faults', []);
  await expect.poll(statuses).toEqual(new Set(['failed', 'completed']));
  page.restartKilled();
  await page.transfers.retryDownload(page.row('a')!.id);
  await expect.poll(() => page.row('a')).toMatchObject({ status: 'completed', totalBytes: 21 });
});

test('a selection of a folder and a file comes down as one archive', async () => {
  const { drive, transfers, folder, told } = page;
  await drive.fill('/a', 2, 1);
  await drive.fill('/a/文件夹 1', 3);
  await drive.fill('/', 1);
  expect(await transfers.scheduleDownloadSelection(await page.items())).toBe(true);
  await expect.poll(() => told).toEqual(['1 down, 0 failed']);
  const unpacked = path.join(folder, 'unpacked');
  execFileSync('unzip', ['-q', path.join(folder, 'a等2个文件.zip'), '-d', unpacked]);
  expect(filesIn(unpacked).toSorted()).toEqual([
    'a/文件 1.txt',
    'a/文件 2.txt',
    'a/文件夹 1/文件 1.txt',
    'a/文件夹 1/文件 2.txt',
    'a/文件夹 1/文件 3.txt',
    '文件 1.txt',
  ]);
});

test('a file that others have saved anew since a kill cut its download off comes as it is now', async () => {
  const { folder } = page;
  const { user } = page.drive;
  const save = (text: string) =>
    uploadFile(user, { folder: user.main, name: 'a.txt', content: Buffer.from(text), replaces: true });
  await save('first'.repeat(1_600_000));
  const slow = { match: { path: '/download/' }, bytesPerSecond: 3_000_000 };
  await user.control('PUT', 'faults', [slow]);
  page.download(await page.items());
  await expect.poll(() => page.row('a.txt')?.loadedBytes).toBeGreaterThan(4_000_000);
  page.host.endAccount();
  page.restartKilled();
  page.host.beginAccount();
  await user.control('PUT', 'faults', []);
  await save('newer');
  await page.transfers.retryDownload(page.row('a.txt')!.id);
  await expect.poll(() => page.row('a.txt')!.status).toBe('completed');
  expect(readFileSync(path.join(folder, 'a.txt'), 'utf8')).toBe('newer');
  expect(readdirSync(folder).filter(name => name.startsWith('a.txt'))).toEqual(['a.txt']);
});

test('a file that others have deleted meanwhile is said to be gone', async () => {
  const { drive } = page;
  await drive.fill('/a', 1);
  const [folder] = await page.items();
  const files = await page.disk.queryDirContent(folder!.key);
  await drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [{ dir_key: folder!.key, pdir_key: drive.user.main }],
    file_list: [],
  });
  page.download(files);
  await expect.poll(() => page.rows()).toMatchObject([{ failure: { code: 'download/no-link' } }]);
});

test('a file of the safe box whose link has died is to be downloaded anew', async () => {
  const downloadUrl = `http://www.harbel.localhost:${cloud.port}/download/dead`;
  const downloadInfo = { filename: 'a.txt', fileSize: 7, downloadUrl };
  await page.transfers.addDownload({ taskId: 'a', savePath: page.folder, origin: 'safebox', downloadInfo });
  await expect.poll(() => page.rows()).toMatchObject([{ failure: { code: 'download/void' } }]);
});

test.each([
  { what: 'other code', shareKey: (key: string) => key },
  { what: 'end', shareKey: () => 'gone' },
])('files and folders behind a link tell of its $what', async ({ shareKey }) => {
  const { drive, folder, transfers } = page;
  await drive.fill('/a', 1);
  const [item] = await page.items();
  const { share_key } = await drive.user.call(harbelShare.HarbelShareAddV2, {
    file_list: [],
    dir_list: [{ pdir_key: drive.user.main, dir_key: item!.key }],
    note_list: [],
    share_type: 0,
    share_name: 'a',
    harbel_share_auth_info: { expired_time: 0, pass_word: 'new1' },
  });
  const context = { fileOwner: '0', pwd: 'old1', shareKey: shareKey(share_key) };
  const [file] = await page.disk.queryDirContent(item!.key);
  for (const shared of [file!, item!]) {
    transfers.scheduleDownload({
      taskId: shared.name,
      item: shared,
      source: { type: 'protocol', context },
      savePath: folder,
      createdAt: 1,
    });
  }
  const isOver = { failure: { code: 'share/ended' } };
  await expect.poll(() => page.rows()).toMatchObject([isOver, isOver]);
});
