import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { createFolder } from '../../../cloud/client/createFolder';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { patience } from '../../../e2e/patience';
import { openTestDrive } from '../../../e2e/testDrive';
import { ApiError } from '../../foundation/errors';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterEach(async () => {
  vi.useRealTimers();
  await cloud.client().control('POST', 'reset');
});
afterAll(() => cloud.stop());

const listCommand = 'DiskDirFileInfoList';

/** Another client of the account makes a folder. */
const makeElsewhere = (drive: Awaited<ReturnType<typeof openTestDrive>>, name: string) =>
  createFolder(drive.user, drive.folder, name);

const removeElsewhere = (drive: Awaited<ReturnType<typeof openTestDrive>>, key: string) =>
  drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [],
    file_list: [{ pdir_key: drive.folder, file_id: key }],
  });

const stopClock = () => vi.useFakeTimers({ toFake: ['setTimeout'] });

/** Lets the pauses of the services pass at once. Wants a clock that stands still. */
async function passTimeUntil<Result>(result: Promise<Result>): Promise<Result> {
  let isDone = false;
  void result.finally(() => (isDone = true)).catch(() => {});
  while (!isDone) {
    vi.advanceTimersByTime(500);
    await new Promise(setImmediate);
  }
  return result;
}

test('a folder shows its first rows early, and after a restart at once, until it is compared with the service', async () => {
  const drive = await openTestDrive(cloud, 1200, 3);
  const first = drive.start();
  const seen: number[] = [];
  first.store.subscribe(() => seen.push(first.names().length));
  await first.open(drive.folder);
  expect(seen).toEqual([0, 100, 1203]);
  await expect.poll(() => drive.database.countItems(drive.folder)).toBe(1203);

  await makeElsewhere(drive, '别处');
  const gone = first.shown().current!.items.at(-1)!;
  await drive.user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [],
    file_list: [{ pdir_key: drive.folder, file_id: gone.key }],
  });
  const second = drive.start();
  const opening = second.open(drive.folder);
  expect(second.shown()).toMatchObject({ status: 'fulfilled', current: { hasMore: true, total: 1203 } });
  expect(second.names()).toHaveLength(500);
  await opening;
  await expect.poll(() => second.names()).toContain('别处');
  expect(second.names()).toHaveLength(1203);
  expect(second.names()).not.toContain(gone.name);
  await expect
    .poll(() => new Set(drive.database.getItemsPage(drive.folder, 0, 2000)?.items.map(item => item.name)))
    .toEqual(new Set(second.names()));
});

test('rows with pictures need no answer of the service, and the same rows are not drawn twice', async () => {
  const drive = await openTestDrive(cloud, 20);
  await drive.start().open(drive.folder);
  await expect.poll(() => drive.database.countItems(drive.folder)).toBe(20);
  drive.database.getRawDb().exec("UPDATE disk_items SET thumb_url = 'http://x/' WHERE name = '文件 1.txt'");

  const page = drive.start();
  await drive.user.control('PUT', 'faults', [{ match: { name: listCommand }, status: 503 }]);
  await page.open(drive.folder);
  expect(page.shown()).toMatchObject({ status: 'fulfilled', current: { hasMore: false } });
  await expect.poll(() => drive.calls.at(-1)).toBe(listCommand);

  await cloud.client().control('POST', 'reset');
  await page.disk.refreshCurrentDir();
  const { current } = page.shown();
  await page.disk.refreshCurrentDir();
  expect(page.shown().current).toBe(current);
});

test('the answer for a folder that was left does not show', async () => {
  const drive = await openTestDrive(cloud, 3);
  const other = await drive.fill('/b', 1);
  const page = drive.start();
  const answer = drive.holdUp(listCommand);
  const left = page.open(drive.folder);
  await expect.poll(answer.isHeld).toBe(true);
  await page.open(other);
  answer.release();
  expect((await left).items).toHaveLength(3);
  expect(page.shown().current?.dirKey).toBe(other);
});

test('who comes back to the open folder sees what others have done there meanwhile', async () => {
  const drive = await openTestDrive(cloud, 3);
  const page = drive.start();
  await page.open(drive.folder);
  await makeElsewhere(drive, '别处');
  await page.open(drive.folder);
  await expect.poll(() => page.names()).toContain('别处');
});

test('who comes back to a folder that is still loading sees its first rows', async () => {
  const drive = await openTestDrive(cloud, 1200);
  const other = await drive.fill('/b', 1);
  const page = drive.start();
  let letGo = () => {};
  drive.beforeCall = () => {
    if (drive.calls.length === 2) return new Promise<void>(resolve => (letGo = resolve));
  };
  void page.open(drive.folder);
  await expect.poll(() => drive.calls).toHaveLength(2);
  await page.open(other);
  const opening = page.open(drive.folder);
  expect(page.shown()).toMatchObject({
    status: 'fulfilled',
    current: { dirKey: drive.folder, hasMore: true },
  });
  expect(page.names()).toHaveLength(100);
  letGo();
  expect((await opening).items).toHaveLength(1200);
});

test('a load begins anew when the user changes the folder meanwhile, also if the service answered before', async () => {
  const drive = await openTestDrive(cloud, 1200);
  const page = drive.start();
  let changed: Promise<unknown> | undefined;
  drive.afterCall = async command => {
    if (command !== listCommand || drive.calls.length !== 3 || changed) return;
    changed = page.disk.createFolder(drive.folder, '新');
    await changed;
  };
  const { items } = await page.open(drive.folder);
  expect(items).toHaveLength(1201);
  expect(page.names().filter(name => name === '新')).toHaveLength(1);
});

test('a folder from which others delete keeps its rows on the screen, and is loaded when they stop', async () => {
  const drive = await openTestDrive(cloud, 1200);
  const page = drive.start();
  const { FileItem_items } = await drive.user.call(harbelOrdiskClient.DiskDirFileInfoList, {
    dir_key: drive.folder,
    load_type: 1,
  });
  stopClock();
  drive.beforeCall = () => {
    if (drive.calls.length <= 10) return removeElsewhere(drive, FileItem_items.pop()!.file_id);
  };
  const rejected = vi.fn();
  page.store.subscribe(() => page.shown().status === 'rejected' && rejected());
  const { items } = await passTimeUntil(page.open(drive.folder));
  expect(items).toHaveLength(1190);
  expect(page.names()).toHaveLength(1190);
  expect(rejected).not.toHaveBeenCalled();
});

test('a folder that others never leave in peace says so, and still shows what the user does there', async () => {
  const drive = await openTestDrive(cloud, 1200);
  const page = drive.start();
  const match = drive.own(listCommand);
  const isGone = { match, fields: { overflow_flag: true } };
  drive.beforeCall = () => drive.calls.length === 2 && drive.user.control('PUT', 'faults', [isGone]);
  const opening = page.open(drive.folder);
  await expect.poll(() => page.shown().current).toMatchObject({ hasMore: true, isChanging: true });
  const [file] = page.shown().current!.items;
  page.disk.addItemToCache(drive.folder, { ...file!, key: 'uploaded', name: '上传' });
  await expect.poll(() => page.names()).toContain('上传');
  const getsOn = { match, delayMs: 1, times: 1 };
  await drive.user.control('PUT', 'faults', [getsOn, isGone]);
  await expect.poll(() => page.names().length).toBeGreaterThan(101);
  expect(page.names()).toContain('上传');
  const { length } = page.names();
  await page.disk.rename(file!, '新');
  expect(page.names()).toHaveLength(length);
  expect(page.names()).toContain('新');

  await cloud.client().control('POST', 'reset');
  stopClock();
  expect((await passTimeUntil(opening)).items).toHaveLength(1200);
  expect(page.names()).toContain('新');
  expect(page.shown().current).toMatchObject({ hasMore: false });

  await drive.user.control('PUT', 'faults', [isGone]);
  await page.open(drive.folder);
  const isTold = vi.waitFor(() => expect(page.shown().current?.isChanging).toBe(true), patience);
  await passTimeUntil(isTold);
  expect(page.names()).toHaveLength(1200);
  await cloud.client().control('POST', 'reset');
  await passTimeUntil(vi.waitFor(() => expect(page.shown().current?.isChanging).toBeFalsy(), patience));
});

for (const { what, command, names, moved } of [
  { what: 'new folder', command: 'DiskDirCreate', names: ['文件 1.txt', '文件夹 1', '新'] },
  { what: 'new name', command: 'DiskFileRename', names: ['文件夹 1', '新'], moved: '新' },
  { what: 'move', command: 'DiskDirFileBatchMove', names: ['文件夹 1'], moved: '文件 1.txt' },
  { what: 'deletion', command: 'DiskDirFileBatchDeleteEx', names: ['文件夹 1'] },
]) {
  for (const isLate of [false, true]) {
    test(`a ${what} whose answer was lost ${isLate ? 'shows when it is made late' : 'counts as done'}`, async () => {
      const drive = await openTestDrive(cloud, 1, 1);
      const page = drive.start();
      const { items } = await page.open(drive.folder);
      const file = items.find(item => !item.isDir)!;
      const target = items.find(item => item.isDir)!;
      if (isLate) {
        drive.beforeCall = (sent, send) => {
          if (sent !== command) return;
          drive.afterCall = next =>
            next === 'DiskDirFileInfoList' && send().then(() => (drive.afterCall = () => {}));
          throw new ApiError({ status: 0, url: '' });
        };
      } else {
        await drive.loseAnswer(command);
      }
      const changes: Record<string, () => Promise<unknown>> = {
        DiskDirCreate: () => page.disk.createFolder(drive.folder, '新'),
        DiskFileRename: () => page.disk.rename(file, '新'),
        DiskDirFileBatchMove: () => page.disk.move([file], drive.folder, target.key),
        DiskDirFileBatchDeleteEx: () => page.disk.remove([file]),
      };
      stopClock();
      const isShown = vi.waitFor(() => expect(page.names().sort()).toEqual(names.sort()), patience);
      const change = changes[command]!();
      await (isLate ? expect(change).rejects.toThrow() : change);
      await passTimeUntil(isShown);
      await passTimeUntil(vi.waitFor(() => expect(page.moved.at(-1)).toBe(moved), patience));
    });
  }
}

test('a rename without an answer is found out also when the line is away for a minute', async () => {
  const drive = await openTestDrive(cloud, 1);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  let isAway = false;
  const lose = (url: string) => {
    if (url === 'DiskFileRename') isAway = true;
    if (isAway) throw new ApiError({ status: 0, url });
  };
  drive.afterCall = lose;
  stopClock();
  await passTimeUntil(expect(page.disk.rename(items[0]!, '新')).rejects.toThrow());
  await passTimeUntil(new Promise(resolve => setTimeout(resolve, 60_000)));
  isAway = false;
  await passTimeUntil(vi.waitFor(() => expect(page.moved).toEqual(['新']), patience));
});

test('a list from before a second rename brings no document its old name back', async () => {
  const drive = await openTestDrive(cloud, 1);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  drive.beforeCall = url => {
    drive.beforeCall = () => {};
    throw new ApiError({ status: 0, url });
  };
  await expect(page.disk.rename(items[0]!, '一')).rejects.toThrow();
  let goOn = () => {};
  const listed = new Promise<void>(resolve => {
    goOn = resolve;
  });
  drive.afterCall = command => command === listCommand && listed;
  const { length } = drive.calls;
  await expect.poll(() => drive.calls.length).toBeGreaterThan(length + 1);
  await page.disk.rename(items[0]!, '二');
  goOn();
  await expect.poll(() => page.moved).toEqual(['二', '二']);
});

test('a folder that is gone is not shown, whoever deleted it', async () => {
  const drive = await openTestDrive(cloud, 1, 2);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  const [mine, theirs] = items.filter(item => item.isDir);
  for (const folder of [mine!, theirs!]) {
    await page.open(folder.key);
    await page.open(drive.folder);
    if (folder === mine) await page.disk.remove([folder]);
    else await removeElsewhere(drive, folder.key);
    await page.open(folder.key).catch(() => {});
    await expect.poll(() => page.shown()).toMatchObject({ goneDirKey: folder.key, current: null });
  }
});

test('of a folder that went into the safe box, nothing below is shown any more, not even without a connection', async () => {
  const drive = await openTestDrive(cloud, 0);
  const [above, below] = [await drive.fill('/a/b', 0), await drive.fill('/a/b/c', 2)];
  const first = drive.start();
  for (const key of [above, below]) await first.open(key);
  await expect.poll(() => drive.database.countItems(below)).toBe(2);
  await drive.user.control('PUT', 'faults', [{ match: { name: listCommand }, status: 503 }]);

  const page = drive.start();
  page.disk.dropItems([{ key: above, parentKey: drive.folder, isDir: true }]);
  await expect.poll(() => drive.database.countItems(below)).toBe(0);
  await page.open(below).catch(() => {});
  expect(page.names()).toEqual([]);
  const path = [drive.folder, above, below].map(key => ({ key, name: key }));
  expect(page.disk.withNewNames(path)).toEqual(path.slice(0, 1));
});

test('what is known of a long folder stays on the screen when the service is busy', async () => {
  const drive = await openTestDrive(cloud, 1200);
  await drive.start().open(drive.folder);
  await expect.poll(() => drive.database.countItems(drive.folder)).toBe(1200);
  const page = drive.start();
  await drive.refuse(listCommand, 190043);
  await page.open(drive.folder);
  expect(page.names()).toHaveLength(1200);
  expect(page.shown()).toMatchObject({ status: 'rejected', errorReason: '服务器繁忙，请稍后尝试' });
  await expect(page.disk.refreshCurrentDir()).rejects.toThrow('目录打开失败：服务器繁忙，请稍后尝试');
  expect(page.names()).toHaveLength(1200);
  await cloud.client().control('POST', 'reset');
  await page.disk.rename(page.shown().current!.items[0]!, '新');
  await expect.poll(() => page.shown().status).toBe('fulfilled');
  expect(page.names()).toContain('新');
});

test('a listing that the host refuses is compared once more and then kept', async () => {
  stopClock();
  const drive = await openTestDrive(cloud, 600);
  const page = drive.start();
  drive.afterCall = () => drive.database.bumpDirRevision(drive.folder);
  await page.open(drive.folder);
  drive.afterCall = () => {};
  expect(drive.database.countItems(drive.folder)).toBe(0);
  const isKept = vi.waitFor(() => expect(drive.database.countItems(drive.folder)).toBe(600), patience);
  await passTimeUntil(isKept);
});

test('changes show at once and are still there after a restart', async () => {
  const drive = await openTestDrive(cloud, 4, 1);
  const page = drive.start();
  await page.open(drive.folder);
  const find = (name: string) => page.shown().current!.items.find(item => item.name === name)!;
  await page.disk.createFolder(drive.folder, '新');
  await page.disk.createFolder(drive.folder, '文件夹 1');
  const { size } = find('文件 1.txt');
  // Who finds it elsewhere may not know its size.
  await page.disk.rename({ ...find('文件 1.txt'), size: 0 }, '一.PDF');
  expect(find('一.PDF').fileType).toBe('pdf');
  const online = { ...find('文件 4.txt'), fileType: 'valdren_doc' };
  expect((await page.disk.rename(online, '计划 1.2')).fileType).toBe('valdren_doc');
  await page.disk.move([find('文件 2.txt')], drive.folder, find('新').key);
  await page.disk.remove([find('文件 3.txt')]);
  const expected = ['一.PDF', '计划 1.2', '文件夹 1', '新'].sort();
  expect(page.names().sort()).toEqual(expected);
  expect(page.shown().current!.total).toBe(4);

  const next = drive.start();
  await drive.user.control('PUT', 'faults', [{ match: { name: listCommand }, drop: true }]);
  void next.open(drive.folder).catch(() => {});
  expect(next.names().sort()).toEqual(expected);
  expect(next.shown().current!.items).toContainEqual(expect.objectContaining({ name: '一.PDF', size }));
});

test('the path to a folder that was moved ends where it has left', async () => {
  const drive = await openTestDrive(cloud, 0, 3);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  const [moved, target, other] = items.map(({ key, name }) => ({ key, name }));
  const root = { key: drive.folder, name: '全部' };
  await page.disk.move(items.slice(0, 1), drive.folder, target!.key);
  expect(page.disk.withNewNames([root, moved!])).toEqual([root]);
  expect(page.disk.withNewNames([root, target!, moved!])).toEqual([root, target, moved]);

  // Another client moves it on.
  await drive.start().disk.move(items.slice(0, 1), target!.key, other!.key);
  const path = await page.disk.getBreadcrumb(moved!.key);
  expect(path.slice(-2)).toEqual([other, moved]);
  expect(page.disk.withNewNames(path)).toEqual(path);
});

test('what was moved before a refusal is moved, the rest stays', async () => {
  const drive = await openTestDrive(cloud, 50, 1);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  const target = items.find(item => item.isDir)!;
  let moves = 0;
  drive.beforeCall = command => {
    if (command === 'DiskDirFileBatchMove' && ++moves === 3) return drive.refuse(command, 1053);
  };
  const files = items.filter(item => !item.isDir);
  await expect(page.disk.move(files, drive.folder, target.key)).rejects.toMatchObject({ ret: 1053 });
  expect(page.names()).toHaveLength(31);
  expect(await page.disk.queryDirContent(target.key)).toHaveLength(20);
});

test('a copy tells at once which items failed, though others keep changing the folder, and shows the rest', async () => {
  const drive = await openTestDrive(cloud, 12);
  const target = await drive.fill('/b', 1);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  await page.open(target);
  const isChanging = { match: drive.own(listCommand), fields: { overflow_flag: true } };
  await drive.user.control('PUT', 'faults', [isChanging]);
  await expect(page.disk.copy(items, drive.folder, target)).rejects.toMatchObject({
    code: 'disk/copy_partial_failed',
    message: '已复制 11 项，1 项复制失败：文件/目录名重名错误',
  });
  expect(page.changes()).toBe(1);
  await drive.user.control('PUT', 'faults', []);
  await expect.poll(() => page.names()).toHaveLength(12);
  await expect(page.disk.copy(items, drive.folder, target)).rejects.toMatchObject({ ret: 1051 });
});

test('what the service copies in the background shows when it is there', async () => {
  const drive = await openTestDrive(cloud, 1);
  const target = await drive.fill('/b', 0);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  await page.open(target);
  await drive.user.control('PUT', 'faults', [
    { match: drive.own('DiskDirFileBatchCopy'), fields: { is_async_copy: 1, file_list: [] } },
    { match: drive.own(listCommand), times: 1, status: 503 },
  ]);
  stopClock();
  await passTimeUntil(page.disk.copy(items, drive.folder, target));
  await passTimeUntil(vi.waitFor(() => expect(page.names()).toEqual(['文件 1.txt']), patience));
});

test('what got another name after it was copied or cut has that name where it is pasted', async () => {
  const drive = await openTestDrive(cloud, 2);
  const target = await drive.fill('/c', 0);
  const page = drive.start();
  const [cut, copied] = (await page.open(drive.folder)).items;
  await page.disk.rename(cut!, 'a.txt');
  await page.disk.rename(copied!, 'b.txt');
  await page.open(target);
  await page.disk.move([cut!], drive.folder, target);
  await page.disk.copy([copied!], drive.folder, target);
  expect(page.names().sort()).toEqual(['a.txt', 'b.txt']);
});

for (const { when, limit, requests } of [
  { when: 'as large as the service takes them', limit: 100, requests: 3 },
  { when: 'smaller when it takes fewer', limit: 30, requests: 17 },
]) {
  test(`deletions go out in requests ${when}`, async () => {
    const drive = await openTestDrive(cloud, 250);
    const page = drive.start();
    const { items } = await page.open(drive.folder);
    await drive.user.control('PUT', 'batch', { limit });
    const progress: number[] = [];
    await page.disk.remove(items, done => progress.push(done));
    expect(drive.calls.filter(command => command === 'DiskDirFileBatchDeleteEx')).toHaveLength(requests);
    expect(progress).toHaveLength(3);
    expect([progress[0], progress[2]]).toEqual([100, 250]);
    expect(page.names()).toEqual([]);
  });
}

test('a picker gets all folders, however many there are, and before them those that were known', async () => {
  const drive = await openTestDrive(cloud, 700, 600);
  const { disk } = drive.start();
  expect(await disk.loadSubDirs(drive.folder)).toHaveLength(600);
  expect(drive.calls).toHaveLength(3);

  await disk.openDir(drive.folder);
  await expect.poll(() => drive.database.countItems(drive.folder)).toBe(1300);
  await makeElsewhere(drive, '别处');
  const known = vi.fn();
  expect(await disk.loadSubDirs(drive.folder, known)).toHaveLength(601);
  expect(known.mock.calls[0]![0]).toHaveLength(600);
});

test.each([undefined, 'terse'])(
  'a folder has all its rows, though its first page is empty, in the manner %s',
  async name => {
    const drive = await openTestDrive(cloud, 700, 1);
    await drive.user.control('PUT', 'manner', { name });
    const fields = { DirItem_items: [], FileItem_items: [], server_version: '0' };
    const fault = { match: drive.own(listCommand), times: 1, fields };
    await drive.user.control('PUT', 'faults', [fault]);
    expect(await drive.start().disk.queryDirContent(drive.folder)).toHaveLength(701);
  },
);

test('a folder has all its rows also where the service does not say which page is the last', async () => {
  const drive = await openTestDrive(cloud, 600);
  await drive.user.control('PUT', 'manner', { name: 'endUntold' });
  const { disk } = drive.start();
  expect(await disk.queryDirContent(drive.folder)).toHaveLength(600);
  expect(await disk.listDirPage(drive.folder)).toMatchObject({ items: { length: 500 }, hasMore: true });
});

test('a document that is gone is known to be so also where the service calls no page the last one', async () => {
  const drive = await openTestDrive(cloud, 3);
  await drive.user.control('PUT', 'manner', { name: 'noEnd' });
  const { main } = drive.user;
  const gone = { pdirKey: drive.folder, fileId: 'gone', fileName: 'gone.txt' };
  const found = drive.start().disk.findCloudFile(gone, { mainDirKey: main, rootDirKey: main });
  expect(await found).toBeUndefined();
});

test('what others have moved or deleted is still to be found, what they have locked away is not', async () => {
  const drive = await openTestDrive(cloud, 3, 3);
  const { disk } = drive.start();
  const items = await disk.queryDirContent(drive.folder);
  const [dirs, files] = [true, false].map(isDir => items.filter(item => item.isDir === isDir));
  const [moved, deleted, locked] = [0, 1, 2].map(at => [dirs![at]!, files![at]!] as const);
  await drive.user.ask('/vip', { method: 'POST', body: 'offer=member' });
  const box = await new SafeBoxClient(drive.user).setUp('open sesame');
  const there = ([dir, file]: typeof moved & {}) => ({
    dir_list: [{ pdir_key: drive.folder, dir_key: dir.key }],
    file_list: [{ pdir_key: drive.folder, file_id: file.key }],
  });
  const { DiskDirFileBatchMove, DiskDirFileBatchDeleteEx } = harbelOrdiskClient;
  await drive.user.call(DiskDirFileBatchMove, {
    ...there(moved!),
    src_pdir_key: drive.folder,
    dst_pdir_key: drive.user.main,
    file_exist_option: 2,
  });
  await drive.user.call(DiskDirFileBatchDeleteEx, there(deleted!));
  await box.moveIn([locked![1].key], [locked![0].key]);
  expect(await disk.findUnreachable(items)).toEqual(locked);
});

test('many files that others have moved are looked for as downloads do it, ten at a time', async () => {
  const drive = await openTestDrive(cloud, 11);
  const { disk } = drive.start();
  const items = await disk.queryDirContent(drive.folder);
  await drive.user.control('PUT', 'batch', { limit: 10 });
  expect(await disk.findUnreachable(items)).toEqual([]);
});
