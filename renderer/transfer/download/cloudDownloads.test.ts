import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { DiskItem } from '../../../common/diskItem';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { openTestDrive } from '../../../e2e/testDrive';
import { transferActions } from '../transferSlice';
import { createDirPages } from './createDirPages';
import { DownloadScheduler } from './DownloadScheduler';

let cloud: TestCloud;
let disk: string;
beforeAll(async () => {
  cloud = await startTestCloud();
  disk = mkdtempSync(path.join(tmpdir(), 'harbel-downloads-'));
});
afterAll(() => {
  cloud.stop();
  rmSync(disk, { recursive: true });
});

/** The scheduler of a page, with a host that does no more than fetch and write. */
async function open(files: number, folders: number) {
  const drive = await openTestDrive(cloud, files, folders);
  const { disk: diskService, downloadService, store } = drive.start();
  const scheduler = new DownloadScheduler(
    { maxPrefetch: 8, maxDownload: 6, maxExpand: 2, prefetchBatchSize: 10, nativeQueueBuffer: 40 },
    {
      diskDownloadService: downloadService,
      diskApi: createDirPages(diskService, downloadService),
      onCreateDir: async folder => void mkdirSync(folder, { recursive: true }),
      async onWriteEmptyFile(file) {
        writeFileSync(file, '');
        return file;
      },
      async startDownload({ taskId, savePath, downloadInfo }, onFrame) {
        const { downloadUrl, cookie = '', filename } = downloadInfo;
        const row = store.getState().transfer.downloads.find(({ id }) => id === taskId)!;
        const { bytes } = await drive.user.ask(downloadUrl, { headers: { cookie } });
        writeFileSync(path.join(savePath!, filename), bytes, { flag: 'wx' });
        const end: TransferTaskSnapshot = {
          ...row,
          name: filename,
          loadedBytes: bytes.length,
          status: 'completed',
        };
        store.dispatch(transferActions.taskUpserted(end));
        onFrame(end);
        return end;
      },
      onTaskStateChange: (_id, snapshot) => store.dispatch(transferActions.taskUpserted(snapshot)),
      onTasksStateChange: snapshots => store.dispatch(transferActions.tasksUpserted(snapshots)),
      onTaskEnqueued() {},
      onTaskRetry() {},
      onTasksResumed() {},
      onDirExpandSettled() {},
      onPackCompleted() {},
      onIdle() {},
      getResumeLocalFilePath: () => undefined,
      wasDownloadPaused: () => false,
    },
  );
  const download = async (item: DiskItem, packItems?: DiskItem[]) => {
    scheduler.addTask({ taskId: item.key, item, packItems, savePath: disk, createdAt: Date.now() });
    const row = () => store.getState().transfer.downloads.find(({ id }) => id === item.key)!;
    await expect.poll(() => row().status, { timeout: 20_000 }).toBe('completed');
    return row();
  };
  const itemsOf = (dirKey: string) => diskService.queryDirContent(dirKey);
  return { drive, store, download, itemsOf };
}

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile());

test('a folder of 2,000 files comes down whole, with its empty folders', async () => {
  const { drive, store, download, itemsOf } = await open(1200, 3);
  await drive.fill('/a/文件夹 1', 800);
  const [top] = await itemsOf(drive.user.main);
  drive.calls = [];
  expect(await download(top!)).toMatchObject({ totalBytes: 14_000, loadedBytes: 14_000 });
  const folder = path.join(disk, 'a');
  expect(readdirSync(folder).length).toBe(1203);
  const files = filesIn(folder);
  expect(files.length).toBe(2000);
  expect(new Set(files.map(file => readFileSync(path.join(file.parentPath, file.name), 'utf8')))).toEqual(
    new Set(['Harbel\n']),
  );
  expect(store.getState().transfer.downloads.every(({ status }) => status === 'completed')).toBe(true);
  expect(drive.calls.filter(command => command === 'DiskFileBatchDownload').length).toBe(200);
});

test('a folder and a file come down as one archive', async () => {
  const { drive, download, itemsOf } = await open(2, 1);
  await drive.fill('/a/文件夹 1', 3);
  await drive.fill('/', 1);
  const items = await itemsOf(drive.user.main);
  const { name } = await download({ ...items[0]!, key: 'pack', isDir: false, size: 0 }, items);
  const unpacked = path.join(disk, 'unpacked');
  execFileSync('unzip', ['-q', path.join(disk, name), '-d', unpacked]);
  const paths = filesIn(unpacked).map(({ parentPath, name }) =>
    path.relative(unpacked, path.join(parentPath, name)),
  );
  expect(paths.toSorted()).toEqual([
    'a/文件 1.txt',
    'a/文件 2.txt',
    'a/文件夹 1/文件 1.txt',
    'a/文件夹 1/文件 2.txt',
    'a/文件夹 1/文件 3.txt',
    '文件 1.txt',
  ]);
});
