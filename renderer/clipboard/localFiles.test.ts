import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { channels } from '../../bridge/channels';
import { uploadFile } from '../../cloud/client/uploadFile';
import type { Fault } from '../../cloud/control/Faults';
import { startTestCloud, type TestCloud } from '../../cloud/testCloud';
import type { DiskItem } from '../../common/diskItem';
import { openTestTransferPage } from '../../e2e/testTransferPage';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { transferActions } from '../transfer/transferSlice';
import type { CopiedItems } from './ClipboardService';
import { CutFiles } from './CutFiles';
import { handToFileManager } from './handToFileManager';
import { type LocalPasteNeeds, pasteToLocal } from './pasteToLocal';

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

const transfersAre = (...faults: Fault[]) =>
  page.drive.user.control(
    'PUT',
    'faults',
    ['/upload/', '/download/'].flatMap(path => faults.map(fault => ({ match: { path }, ...fault }))),
  );
const statuses = () => [...new Set(page.rows().map(({ status }) => status))];

/** Writes local files and cuts what holds them. Answers what has gone to the trash. */
async function cut(files: string[], ...paths: string[]): Promise<string[]> {
  const place = (name: string) => path.join(page.folder, name);
  for (const file of files) {
    mkdirSync(path.dirname(place(file)), { recursive: true });
    writeFileSync(place(file), file.repeat(100_000));
  }
  const trashed: string[] = [];
  const { ipc } = page.host.platform;
  const invoke = async (channel: typeof channels.fs.trashFiles, paths: string[]) =>
    channel === channels.fs.trashFiles
      ? void trashed.push(...paths.map(each => path.relative(page.folder, each)))
      : ipc.invoke(channel, paths);
  const cutFiles = new CutFiles({
    transfers: page.transfers,
    ipc: { ...ipc, invoke } as PlatformAdapter['ipc'],
  });
  const all = paths.map(place);
  cutFiles.follow(all, await page.upload(...all));
  cutFiles.seal();
  return trashed;
}

test('cut files go when all of them are in the cloud, whatever tries that takes', async () => {
  await transfersAre({ bytesPerSecond: 50_000 });
  const trashed = await cut(['album/1.txt', 'album/below/2.txt', '3.txt'], 'album', '3.txt');
  await page.transfers.pauseAll('upload');
  expect(statuses()).toEqual(['paused']);
  await transfersAre({ status: 403 });
  await page.transfers.startAll('upload');
  await expect.poll(statuses).toEqual(['failed']);
  expect(trashed).toEqual([]);
  await transfersAre();
  await page.transfers.retryAllFailed('upload');
  await expect.poll(() => trashed.toSorted()).toEqual(['3.txt', 'album']);
});

test('a cut folder stays when it holds more than was sent', async () => {
  await transfersAre({ bytesPerSecond: 500_000 });
  // The largest arrives last.
  const folders = ['grown', 'changed', 'unchanged'];
  const trashed = await cut(
    folders.map(folder => `${folder}/1.txt`),
    ...folders,
  );
  writeFileSync(path.join(page.folder, 'grown/new.txt'), 'new');
  writeFileSync(path.join(page.folder, 'changed/1.txt'), 'new');
  await expect.poll(() => trashed).toEqual(['unchanged']);
});

test('a cut folder stays when a file that has arrived is edited while others are on their way', async () => {
  await transfersAre({ bytesPerSecond: 500_000 });
  const files = ['a/1.txt', 'a/below/twice as long.txt'];
  const trashed = await cut([...files, 'b/the last one of all, since it is the longest.txt'], 'a', 'b');
  // Two go at a time, and any of them may be the first.
  const arrived = () => files.find(file => /done|completed/.test(page.statuses()[path.basename(file)]!));
  await expect.poll(arrived).toBeDefined();
  const edited = path.join(page.folder, arrived()!);
  writeFileSync(edited, readFileSync(edited, 'utf8').toUpperCase());
  expect(trashed).toEqual([]);
  await transfersAre();
  await expect.poll(statuses).toEqual(['completed']);
  await expect.poll(() => trashed).toEqual(['b']);
});

function pasteNeeds(): LocalPasteNeeds {
  const { diskService, downloadService, host, store, transfers } = page;
  return {
    store,
    listDir: dirKey => diskService.queryDirContent(dirKey),
    // The service may want all other downloads to be slow.
    fetchLinks: async files =>
      (await downloadService.fetchDownloadInfo(files)).fileList.map(link => ({ ...link, speedLimit: 1000 })),
    ensureDir: host.platform.fs.ensureDir,
    start: input => transfers.addDownload(input),
    remove: gone => diskService.remove(gone),
  };
}

interface Case {
  what: string;
  action?: CopiedItems['action'];
  fault?: Fault;
  /** Somebody takes each download off the list as soon as it has begun. */
  isGivenUp?: boolean;
  change?: (item: DiskItem) => Partial<DiskItem>;
  /** Another device puts a file there while the last download is on its way. */
  added?: string;
  /** One was saved here in a local program, and can't be sent for now. */
  isUnsent?: boolean;
  isMoved: boolean;
}

test.each<Case>([
  { what: 'cut items leave the drive when they are here', isMoved: true },
  { what: 'copied items stay', action: 'copy', isMoved: false },
  { what: 'items stay when a download fails', fault: { status: 404 }, isMoved: false },
  { what: 'items stay when a download is given up', isGivenUp: true, isMoved: false },
  { what: 'items stay when somebody else has added a file', added: 'new.txt', isMoved: false },
  { what: 'items stay when somebody else has saved a file', added: '1.txt', isMoved: false },
  { what: 'items stay when what was saved in one here is still to be sent', isUnsent: true, isMoved: false },
  {
    what: 'items stay when one is an online document',
    change: ({ isDir }) => (isDir ? {} : { fileType: 'valdren_doc' }),
    isMoved: false,
  },
  {
    what: 'no name leads out of the folder',
    change: ({ isDir }) => (isDir ? { name: '../outside' } : {}),
    isMoved: false,
  },
])('$what', async ({ action = 'cut', fault, isGivenUp, change, added, isUnsent, isMoved }) => {
  await cut(['source/1.txt', 'source/below/2.txt', '3.txt'], 'source', '3.txt');
  await expect.poll(statuses).toEqual(['completed']);
  const there = await page.items();
  if (fault) await transfersAre(fault);
  const edit = { ...page.row('3.txt')!, id: 'edit', status: 'paused' } as const;
  const nativeEditFileId = there.find(({ name }) => name === '3.txt')!.key;
  if (isUnsent) page.store.dispatch(transferActions.taskUpserted({ ...edit, nativeEditFileId }));
  const target = path.join(page.folder, 'below/pasted');
  mkdirSync(target, { recursive: true });
  const items = there.map(item => ({ ...item, ...change?.(item) }));
  const needs = pasteNeeds();
  const start: LocalPasteNeeds['start'] = async input => {
    await needs.start(input);
    if (isGivenUp) await page.transfers.removeTask(input.taskId, 'download');
    const folder = there.find(({ isDir }) => isDir)!.key;
    if (added && input.downloadInfo.filename === '2.txt')
      await uploadFile(page.drive.user, { folder, name: added, content: Buffer.from('new'), replaces: true });
  };
  const copied = { action, items, sourceDirKey: page.drive.user.main };
  await pasteToLocal(copied, target, { ...needs, start }).catch(() => {});
  expect(await page.items()).toHaveLength(isMoved ? 0 : there.length);
  expect(existsSync(path.join(page.folder, 'below/outside'))).toBe(false);
  if (!isMoved) return;
  for (const file of ['source/1.txt', 'source/below/2.txt', '3.txt'])
    expect(readFileSync(path.join(target, file), 'utf8')).toBe(file.repeat(100_000));
});

test('when the network goes after the last download, only the removal of cut items has failed', async () => {
  await cut(['3.txt'], '3.txt');
  await expect.poll(statuses).toEqual(['completed']);
  const items = await page.items();
  const needs = pasteNeeds();
  const start: LocalPasteNeeds['start'] = async input => {
    await needs.start(input);
    needs.fetchLinks = () => Promise.reject(new Error('offline'));
  };
  const target = path.join(page.folder, 'pasted');
  mkdirSync(target);
  const pasting = pasteToLocal({ action: 'cut', items, sourceDirKey: page.drive.user.main }, target, {
    ...needs,
    start,
    fetchLinks: files => needs.fetchLinks(files),
  });
  await expect(pasting).rejects.toMatchObject({ name: 'KeptInDriveError', cause: { message: 'offline' } });
  expect(existsSync(path.join(target, '3.txt'))).toBe(true);
});

test('a file manager that has waited too long gets nothing, the downloads end, and cut items stay', async () => {
  await cut(['source/1.txt', 'source/below/2.txt', '3.txt'], 'source', '3.txt');
  await expect.poll(statuses).toEqual(['completed']);
  const uploads = page.rows().length;
  const items = await page.items();
  await transfersAre({ bytesPerSecond: 50_000 });
  const target = path.join(page.folder, 'pasted');
  mkdirSync(target);
  const answers: boolean[] = [];
  const handing = handToFileManager(
    { action: 'cut', items, sourceDirKey: page.drive.user.main },
    target,
    AbortSignal.timeout(1000),
    {
      ...pasteNeeds(),
      handOver: async (_folder, isWhole) => answers.push(isWhole) > 0,
      forget: taskId => page.transfers.removeTask(taskId, 'download'),
    },
  );
  await expect(handing).rejects.toMatchObject({ name: 'TimeoutError' });
  expect(answers).toEqual([false]);
  expect(page.rows()).toHaveLength(uploads);
  expect(await page.items()).toHaveLength(items.length);
});
