import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { channels } from '../../../bridge/channels';
import type { Fault } from '../../../cloud/control/Faults';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { openTestTransferPage } from '../../../e2e/testTransferPage';
import { FileServer, sha1Of } from '../../../main/transfer/download/testDownloads';
import { emptyDownload } from '../model/emptyDownload';
import { transferActions } from '../transferSlice';
import { UploadScheduler } from '../upload/UploadScheduler';
import { uploadRow } from '../upload/uploadRow';

let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud);
});
afterEach(async () => {
  await page.drive.user.control('POST', 'reset');
  await page.stop();
});
afterAll(() => cloud.stop());

const names = Array.from({ length: 8 }, (_, at) => `${at}.txt`);
const contentOf = (name: string) => name.repeat(600_000);
const all = (status: string, of = names) => Object.fromEntries(of.map(name => [name, status]));
const fault = (kind: 'download' | 'upload', what: Fault) =>
  page.drive.user.control('PUT', 'faults', [{ match: { path: `/${kind}/` }, ...what }]);
/** Nothing gets done before somebody heals it. */
const slow = { bytesPerSecond: 30_000 };
/** Answers a task of which something has been moved. */
async function oneMoves() {
  const moving = () => page.rows().find(({ loadedBytes }) => loadedBytes > 0);
  await expect.poll(moving).toBeDefined();
  return moving()!;
}
const heal = () => page.drive.user.control('PUT', 'faults', []);

/** Files of this computer. */
function files(folder = 'source', of = names): string[] {
  mkdirSync(path.join(page.folder, folder));
  return of.map(name => {
    const file = path.join(page.folder, folder, name);
    writeFileSync(file, contentOf(name));
    return file;
  });
}

/** Puts the files into the drive and forgets that. */
async function filled() {
  await page.upload(...files());
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
  page.transfers.clearAllCompleted();
  page.told.length = 0;
  return page.items();
}

const expectFiles = () => {
  const found = readdirSync(page.folder).filter(name => name.includes('.txt'));
  expect(found.toSorted()).toEqual(names);
  for (const name of names) expect(readFileSync(path.join(page.folder, name), 'utf8')).toBe(contentOf(name));
};

test('all downloads pause together, and a start brings down what is missing', async () => {
  const items = await filled();
  await fault('download', slow);
  page.download(items);
  await oneMoves();
  await page.transfers.pauseAll('download');
  expect(page.statuses()).toEqual(all('paused'));
  await heal();
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(page.statuses()).toEqual(all('paused'));
  await page.transfers.startAll('download');
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
  expectFiles();
  expect(page.told).toEqual(['8 down, 0 failed']);
});

test('canceled downloads read canceled, wherever they were, and nobody is told of a failure', async () => {
  const items = await filled();
  await fault('download', slow);
  page.download(items);
  await oneMoves();
  await page.transfers.pause(page.row('1.txt')!.id, 'download');
  for (const name of names) await page.transfers.cancel(page.row(name)!.id);
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(page.statuses()).toEqual(all('canceled'));
  expect(page.told).toEqual([]);
  await heal();
  await page.transfers.startAll('download');
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
  expectFiles();
});

test.each(['row', 'folder'])(
  'a download that comes before the host hears that its %s is canceled reads completed',
  async canceled => {
    await page.drive.fill('/many', 2);
    const [many] = await page.items();
    await fault('download', { held: true });
    page.download(canceled === 'row' ? await page.disk.queryDirContent(many!.key) : [many!]);
    const ofFiles = (status: string) => page.rows().filter(row => !row.isDir && row.status === status).length;
    await expect.poll(() => ofFiles('running')).toBe(2);
    const { download, progressBus } = page.host.platform;
    let come = 0;
    progressBus.subscribeBatch(channels.transfer.progress, frames => {
      come += frames.filter(({ status }) => status === 'completed').length;
    });
    const { cancel } = download;
    vi.spyOn(download, 'cancel').mockImplementation(async id => {
      await heal();
      await expect.poll(() => come).toBe(2);
      await cancel(id);
    });
    await page.transfers.cancelSelected(page.rows().flatMap(({ id, parentId }) => (parentId ? [] : [id])));
    await expect.poll(() => ofFiles('completed')).toBe(2);
  },
);

test('a folder is canceled also in the moment when a folder in it has come', async () => {
  for (const folder of ['/many/a', '/many/b']) await page.drive.fill(folder, 1);
  const match = { path: '/download/' };
  await page.drive.user.control('PUT', 'faults', [
    { match, times: 1 },
    { match, held: true },
  ]);
  page.download(await page.items());
  const files = () => page.rows().flatMap(({ isDir, status }) => (isDir ? [] : [status]));
  const hasCome = () => files().some(status => status === 'done' || status === 'completed');
  await expect.poll(hasCome, { interval: 5 }).toBe(true);
  await page.transfers.cancelSelected(page.rows().map(({ id }) => id));
  await expect.poll(() => files().toSorted()).toEqual(['canceled', 'completed']);
  expect(page.row('many')?.status).toBe('canceled');
});

test('an upload that is paused while it waits for its turn is left out until it is started', async () => {
  await fault('upload', slow);
  await page.upload(...files());
  const checked = () => page.drive.calls.filter(command => command === 'DiskFileUpload').length;
  await expect.poll(checked).toBe(8);
  await expect.poll(() => Object.values(page.statuses()).includes('preparing')).toBe(false);
  const { id, name } = page.rows().findLast(({ status }) => status === 'queued')!;
  await page.transfers.pause(id, 'upload');
  await heal();
  await expect.poll(() => page.statuses()).toEqual({ ...all('completed'), [name]: 'paused' });
  await page.transfers.resume(id, 'upload');
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
});

test('canceled uploads read canceled, wherever they were, and nobody is told of a failure', async () => {
  await fault('upload', slow);
  await page.upload(...files());
  const { id } = await oneMoves();
  await page.transfers.pause(id, 'upload');
  const sizes = () => names.map(name => page.row(name)!.totalBytes);
  const before = sizes();
  for (const name of names) await page.transfers.cancelUpload(page.row(name)!.id);
  expect(page.statuses()).toEqual(all('canceled'));
  expect(sizes()).toEqual(before);
  expect(page.told).toEqual([]);
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
  expect((await page.items()).map(({ name }) => name).toSorted()).toEqual(names);
});

test.each(['upload', 'download'] as const)(
  'a %s that is selected is paused, started and canceled without the others, and the last wish counts',
  async direction => {
    const items = direction === 'download' ? await filled() : [];
    await fault(direction, slow);
    if (direction === 'download') page.download(items);
    else await page.upload(...files());
    await oneMoves();
    const [selected, others] = [names.slice(0, 5), names.slice(5)];
    const ids = () => selected.map(name => page.row(name)!.id);
    await page.transfers.pauseSelected(ids());
    await heal();
    await expect
      .poll(() => page.statuses())
      .toEqual({ ...all('paused', selected), ...all('completed', others) });

    await fault(direction, slow);
    const seen = ids();
    void page.transfers.startSelected(seen);
    await page.transfers.pauseSelected(seen);
    expect(page.statuses()).toMatchObject(all('paused', selected));
    void page.transfers.startSelected(seen);
    await page.transfers.cancelSelected(seen);
    expect(page.statuses()).toEqual({ ...all('canceled', selected), ...all('completed', others) });
    await heal();
    const journeys = () => ids().map(id => page.transfers.attempts.journeyOf(id));
    const before = journeys();
    await page.transfers.startSelected(ids());
    expect(journeys()).toEqual(before);
    await expect.poll(() => page.statuses()).toEqual(all('completed'));
  },
);

test('downloads that are paused right after another try of all that has failed stay paused', async () => {
  const items = await filled();
  await page.drive.refuse('DiskFileBatchDownload');
  page.download(items);
  await expect.poll(() => page.statuses()).toEqual(all('failed'));
  await heal();
  void page.transfers.retryAllFailed();
  await page.transfers.pauseAll();
  expect(page.statuses()).toEqual(all('paused'));
});

test('a pause of all uploads waits for no folder that is looked through, and holds for its files', async () => {
  files();
  void page.upload(path.join(page.folder, 'source'));
  page.restartKilled();
  expect(page.statuses()).toEqual({ source: 'failed' });
  void page.transfers.startAll('upload');
  await page.transfers.pauseAll('upload');
  expect(page.statuses()).toEqual({});
  await expect.poll(() => page.statuses()).toEqual(all('paused'));
});

test('many uploads are started, paused and canceled in a few changes of the list', async () => {
  const many = Array.from({ length: 50 }, (_, at) => `many ${at}.txt`);
  const folder = path.join(page.folder, 'many');
  mkdirSync(folder);
  for (const name of many) writeFileSync(path.join(folder, name), name);
  await page.drive.user.control('PUT', 'faults', [{ match: { name: 'DiskFileUpload' }, status: 502 }]);
  await page.upload(folder);
  await expect.poll(() => page.statuses()).toEqual(all('failed', many));
  await heal();
  const changesBy = async (act: () => Promise<void>) => {
    let changes = 0;
    const stop = page.store.subscribe(() => changes++);
    await act();
    stop();
    return changes;
  };
  const ids = () => page.rows().map(({ id }) => id);
  await fault('upload', slow);
  expect(await changesBy(() => page.transfers.startSelected(ids()))).toBeLessThan(20);
  expect(await changesBy(() => page.transfers.pauseSelected(ids()))).toBeLessThan(20);
  expect(await changesBy(() => page.transfers.cancelSelected(ids()))).toBeLessThan(20);
  await heal();
  expect(await changesBy(() => page.transfers.startAll('upload'))).toBeLessThan(20);
  await expect.poll(() => page.statuses()).toEqual(all('completed', many));
});

test.each([
  { direction: 'upload', command: 'DiskFileUpload' },
  { direction: 'download', command: 'DiskFileBatchDownload' },
] as const)('after a single $direction several are tried again at once', async ({ direction, command }) => {
  const items = direction === 'download' ? await filled() : [];
  const sources = direction === 'upload' ? files() : [];
  const move = (from: number, to?: number) =>
    direction === 'download' ? page.download(items.slice(from, to)) : page.upload(...sources.slice(from, to));
  const count = (status: string) => page.rows().filter(row => row.status === status).length;
  await page.drive.refuse(command);
  await move(1);
  await expect.poll(() => count('failed')).toBe(7);
  await heal();
  await move(0, 1);
  await expect.poll(() => count('completed')).toBe(1);
  await fault(direction, slow);
  await page.transfers.startAll(direction);
  await expect.poll(() => count('running')).toBeGreaterThan(1);
});

test('folders that were not looked through or made when the client ended are so by the next start of all', async () => {
  const source = path.join(page.folder, 'source');
  mkdirSync(path.join(source, 'empty'), { recursive: true });
  writeFileSync(path.join(source, 'a.txt'), 'a');
  await page.drive.user.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, held: true }]);
  const intake = page.upload(source);
  page.restoreLists();
  expect(page.statuses()).toEqual({ source: 'failed' });
  await intake;
  page.restoreLists();
  expect(page.statuses()).toMatchObject({ source: 'failed', empty: 'failed' });
  await heal();
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual({ 'a.txt': 'completed', empty: 'completed' });
});

test('an empty folder that is being made is not paused with the uploads, and stays a folder', async () => {
  const source = path.join(page.folder, 'source');
  mkdirSync(path.join(source, 'empty'), { recursive: true });
  await page.drive.refuse('DiskDirCreate');
  await page.upload(source);
  await expect.poll(() => page.statuses()).toEqual({ empty: 'failed' });
  await page.drive.user.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, held: true }]);
  void page.transfers.startAll('upload');
  await page.transfers.pauseForReload();
  page.transfers.prepareUnload();
  expect(page.statuses()).toEqual({ empty: 'running' });
  await heal();
  await expect.poll(() => page.statuses()).toEqual({ empty: 'completed' });
});

test.each([
  ['all uploads', () => page.transfers.cancelAll('upload')],
  ['selected ones', () => page.transfers.cancelSelected(page.rows().map(({ id }) => id))],
])('canceling %s leaves failed folders alone that wait for another try', async (_, cancel) => {
  const source = path.join(page.folder, 'source');
  for (const name of ['a', 'b', 'c']) mkdirSync(path.join(source, name), { recursive: true });
  const failed = () => page.rows().filter(({ status }) => status === 'failed').length;
  await page.drive.refuse('DiskDirCreate');
  await page.upload(source);
  await expect.poll(failed).toBe(3);
  await page.drive.user.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, held: true }]);
  await page.transfers.startAll('upload');
  await expect.poll(failed).toBe(2);
  await cancel();
  await heal();
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(failed()).toBe(2);
});

test('a link to a folder is followed by its own retry alone', async () => {
  const source = path.join(page.folder, 'source');
  mkdirSync(source);
  writeFileSync(path.join(source, 'a.txt'), 'a');
  writeFileSync(path.join(page.folder, 'beside.txt'), 'b');
  symlinkSync('..', path.join(source, 'link'));
  await page.upload(source);
  const before = { 'a.txt': 'completed', link: 'failed' };
  await expect.poll(() => page.statuses()).toEqual(before);
  page.restartKilled();
  await page.transfers.startAll('upload');
  await page.transfers.retryAllFailed();
  expect(page.statuses()).toEqual(before);
  await page.transfers.retryUpload(page.row('link')!.id);
  await expect.poll(() => page.statuses()).toMatchObject({ 'beside.txt': 'completed', link: 'failed' });
});

test('a folder that a kill cut off while it was looked through sends nothing twice', async () => {
  const many = Array.from({ length: 150 }, (_, at) => `many ${at}.txt`);
  const source = path.join(page.folder, 'source');
  mkdirSync(source);
  for (const name of many) writeFileSync(path.join(source, name), name);
  const begun = new Promise<void>(resolve => page.store.subscribe(() => page.rows().length && resolve()));
  void page.upload(source);
  await begun;
  page.restartKilled();
  expect(page.row('source')?.status).toBe('failed');
  await page.transfers.startAll('upload');
  await expect.poll(() => page.statuses()).toEqual(all('completed', many));
  expect(page.rows()).toHaveLength(150);
});

test('the end of the account leaves the rows as they are', async () => {
  const items = await filled();
  await fault('download', slow);
  page.download(items);
  await expect.poll(() => Object.values(page.statuses()).includes('running')).toBe(true);
  await expect.poll(() => Object.values(page.statuses()).includes('preparing')).toBe(false);
  const before = page.statuses();
  page.host.endAccount();
  await new Promise(resolve => setTimeout(resolve, 300));
  expect(page.statuses()).toEqual(before);
  expect(page.told).toEqual([]);
});

test('without an account nothing begins, and the next run goes on with what is left', async () => {
  await page.drive.fill('/many', 60);
  await fault('download', { delayMs: 100 });
  page.download(await page.items());
  const found = () => readdirSync(path.join(page.folder, 'many'));
  await expect.poll(() => Object.values(page.statuses()).includes('completed')).toBe(true);
  page.host.endAccount();
  // What was being put in its place is taken back.
  let before: string[] = [];
  const rests = () => String(before) === String((before = found()));
  await expect.poll(rests, { interval: 500 }).toBe(true);
  expect(before.length).toBeLessThan(60);
  page.restartKilled();
  page.host.beginAccount();
  await page.transfers.startAll('download');
  await expect.poll(() => page.row('many')?.status).toBe('completed');
  expect(found()).toHaveLength(60);
});

test('a failed download of an earlier run takes along what it has half loaded', async () => {
  const server = await new FileServer().start();
  const size = 20 * 1024 * 1024;
  const downloadInfo = { filename: 'big.bin', speedLimit: 0, ...server.add('big', size) };
  server.letThrough(size / 2);
  await page.transfers.addDownload({ taskId: 'big', savePath: page.folder, downloadInfo });
  await expect.poll(() => page.row('big.bin')?.loadedBytes).toBe(size / 2);
  page.host.endAccount();
  page.restartKilled();
  page.host.beginAccount();
  const found = () => readdirSync(page.folder).filter(name => name.startsWith('big'));
  expect([page.row('big.bin')?.status, found().length]).toEqual(['failed', 3]);
  await page.transfers.removeTask('big', 'download');
  page.restoreLists();
  await expect.poll(found).toEqual([]);
  server.stop();
});

test('a folder whose place is taken by a file tells so in plain words', async () => {
  await page.drive.fill('/taken', 1);
  writeFileSync(path.join(page.folder, 'taken'), '');
  page.download(await page.items());
  await expect
    .poll(() => page.row('taken'))
    .toMatchObject({ status: 'failed', errorMessage: '保存位置已有同名文件，请移走或重命名该文件后重试' });
});

test.each([
  { why: 'where nothing is any more', retcode: 1019, errorMessage: '目标目录不存在或已被删除' },
  {
    why: 'under a name that the service refuses',
    retcode: 1088,
    errorMessage: '文件夹 "source" 的名称含有不允许的字符，请重命名后重试',
  },
])('a folder that is uploaded $why tells so', async ({ retcode, errorMessage }) => {
  await page.drive.user.control('PUT', 'faults', [{ match: { name: 'DiskDirCreate' }, retcode }]);
  files();
  await page.upload(path.join(page.folder, 'source'));
  await expect.poll(() => page.row('0.txt')?.errorMessage).toBe(errorMessage);
});

test('a folder that somebody deletes while its files go up is made anew', async () => {
  files();
  mkdirSync(path.join(page.folder, 'source/below'));
  writeFileSync(path.join(page.folder, 'source/below/deep.txt'), 'deep');
  let deletion: Promise<void> | undefined;
  page.drive.beforeCall = async command => {
    if (command === 'DiskFileUpload')
      await (deletion ??= page.items().then(items => page.disk.remove(items)));
  };
  await page.upload(path.join(page.folder, 'source'));
  await expect.poll(() => page.statuses()).toEqual(all('completed', [...names, 'deep.txt']));
  const [source, ...others] = await page.items();
  expect(others).toEqual([]);
  const found = await page.disk.queryDirContent(source!.key);
  expect(found.map(({ name }) => name).toSorted()).toEqual([...names, 'below']);
});

test('a download outside of the order goes on beside whatever comes to its name, and is tried again', async () => {
  const server = await new FileServer().start();
  const size = 40 * 1024 * 1024;
  const downloadInfo = { filename: 'big.bin', speedLimit: 0, ...server.add('big', size) };
  const { transfers, folder } = page;
  const row = () => page.rows().find(({ id }) => id === 'big')!;
  writeFileSync(path.join(folder, 'blocked'), '');
  const nowhere = path.join(folder, 'blocked/below');
  await transfers.addDownload({ taskId: 'big', savePath: nowhere, downloadInfo });
  expect(row()).toMatchObject({ status: 'failed', errorMessage: expect.any(String) });
  rmSync(path.join(folder, 'blocked'));

  server.letThrough(size / 2);
  await transfers.retryDownload('big');
  for (const [turn, part] of [0.5, 0.6].entries()) {
    await expect.poll(() => row().loadedBytes).toBeGreaterThanOrEqual(size * part);
    await transfers.pause('big', 'download');
    const { status, loadedBytes, localFilePath } = row();
    expect(status).toBe('paused');
    writeFileSync(localFilePath!, 'mine');
    // What is let through is for those who ask next. They ask for half-loaded blocks once more.
    await expect.poll(() => server.open).toBe(0);
    server.letThrough(turn ? Number.POSITIVE_INFINITY : size * 0.45);
    await transfers.resume('big', 'download');
    expect(row().loadedBytes).toBe(loadedBytes);
  }
  await expect.poll(() => row().status).toBe('completed');
  expect(path.basename(row().localFilePath!)).toBe('big(2).bin');
  expect(server.sent).toBeLessThan(size * 1.6);
  expect(sha1Of(readFileSync(row().localFilePath!))).toBe(downloadInfo.fileSha1);
  expect(page.told).toEqual(['1 not down', '1 down, 0 failed']);
  server.stop();
});

test.each([
  { there: 'its own file', content: '', found: ['empty.txt'] },
  { there: 'a file of the person', content: 'mine', found: ['empty(1).txt', 'empty.txt'] },
])('an empty download that was cut off by a kill finds $there', async ({ content, found }) => {
  const source = path.join(page.folder, 'source');
  mkdirSync(source);
  writeFileSync(path.join(source, 'empty.txt'), '');
  await page.upload(path.join(source, 'empty.txt'));
  await expect.poll(() => page.statuses()).toEqual({ 'empty.txt': 'completed' });
  const [item] = await page.items();
  const file = path.join(page.folder, 'empty.txt');
  writeFileSync(file, content);

  const cutOff = { ...page.rows()[0]!, id: 'old', direction: 'download', status: 'failed' } as const;
  page.store.dispatch(transferActions.hydrate({ uploads: [], downloads: [cutOff], offline: [] }));
  page.transfers.recovery.hydrateContexts(new Map(), new Map(), new Map());
  page.transfers.scheduleDownload([{ taskId: 'old', item: item!, savePath: page.folder, createdAt: 1 }]);
  await expect.poll(() => page.rows().map(row => row.status)).toEqual(['completed']);
  expect(readdirSync(page.folder).filter(name => name.startsWith('empty'))).toEqual(found);
  expect(readFileSync(file, 'utf8')).toBe(content);
});

test('nothing is kept of uploads that were cleared from the list', async () => {
  const added = vi.spyOn(UploadScheduler.prototype, 'addTask');
  await filled();
  const [scheduler] = added.mock.contexts as UploadScheduler[];
  expect(added.mock.calls.map(([{ taskId }]) => scheduler!.getTaskStatus(taskId))).toEqual(
    names.map(() => undefined),
  );
  added.mockRestore();
});

test('of the uploads before, the list keeps as many as the next run would find', async () => {
  const uploads = Array.from({ length: 1005 }, (_, at) =>
    uploadRow({ pdirKey: '', ppdirKey: '', targetPath: '' }, '', {
      id: `${at}`,
      name: `${at}`,
      status: 'completed',
      createdAt: at,
    }),
  );
  page.store.dispatch(transferActions.hydrate({ uploads, downloads: [], offline: [] }));
  await page.upload(...files('source', ['new.txt']));
  await expect.poll(() => page.rows().length).toBe(1000);
  expect([page.row('new.txt'), page.row('1004'), page.row('5')]).toMatchObject([{}, {}, undefined]);
});

test.each([
  { status: 'failed', how: 'by itself', remove: () => page.transfers.removeTask('folder', 'download') },
  { status: 'completed', how: 'with all selected', remove: () => page.transfers.clearSelected(['folder']) },
] as const)('a $status folder of an earlier run goes $how, and all that lies in it', ({ status, remove }) => {
  const row = (id: string, parentId?: string) =>
    ({ ...emptyDownload(id, status, { name: id }), parentId, isDir: !id.endsWith('.txt') }) as const;
  const downloads = [row('1.txt', 'below'), row('below', 'folder'), row('folder'), row('2.txt')];
  page.store.dispatch(transferActions.hydrate({ uploads: [], downloads, offline: [] }));
  void remove();
  expect(page.statuses()).toEqual({ '2.txt': status });
});

test('a folder that an earlier run has paused is canceled with all that lies in it', async () => {
  const paused = (id: string, parentId?: string) => ({ ...emptyDownload(id, 'paused'), parentId });
  const downloads = [{ ...paused('folder'), isDir: true }, paused('1.txt', 'folder'), paused('2.txt')];
  page.store.dispatch(transferActions.hydrate({ uploads: [], downloads, offline: [] }));
  await page.transfers.cancel('folder');
  expect(page.statuses()).toEqual({ folder: 'canceled', '1.txt': 'canceled', '2.txt': 'paused' });
});

test('a folder that an earlier run has paused goes on with all that lies in it', async () => {
  files();
  await page.upload(path.join(page.folder, 'source'));
  await expect.poll(() => page.statuses()).toEqual(all('completed'));
  const [item] = await page.items();
  const input = { taskId: 'old', item: item!, savePath: path.join(page.folder, 'down'), createdAt: 1 };
  const paused = (id: string, name: string) => emptyDownload(id, 'paused', { name });
  const downloads = [
    { ...paused('old', 'source'), isDir: true },
    ...(await page.disk.queryDirContent(item!.key)).map(({ key, name }) => ({
      ...paused(`old-${key}`, name),
      parentId: 'old',
    })),
  ];
  page.store.dispatch(transferActions.hydrate({ uploads: [], downloads, offline: [] }));
  page.transfers.recovery.hydrateContexts(new Map(), new Map(), new Map([['old', input]]));
  await page.transfers.resume('old', 'download');
  await expect.poll(() => page.statuses()).toEqual({ source: 'completed', ...all('completed') });
});
