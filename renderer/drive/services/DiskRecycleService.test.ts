import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { openTestDrive } from '../../../e2e/testDrive';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** A page that has just deleted all files of a folder. */
async function pageWithFullBin(files: number) {
  const drive = await openTestDrive(cloud, files);
  const page = drive.start();
  const { items } = await page.open(drive.folder);
  await page.disk.remove(items);
  const bin = page.recycleService;
  await bin.loadRecycleList();
  return { drive, page, bin, list: () => page.store.getState().diskRecycle };
}

test('items go back to the folders they came from, and the open one shows them', async () => {
  const { drive, page, bin, list } = await pageWithFullBin(2);
  const other = await drive.fill('/b', 1);
  await page.disk.remove(await page.disk.queryDirContent(other));
  await page.open(drive.folder);
  const progress = vi.fn();
  const before = page.changes();
  await bin.restoreItems(await bin.loadRecycleList(), progress);
  expect(page.changes()).toBe(before + 1);
  expect(progress.mock.calls.sort()).toEqual(
    [
      [1, 3],
      [3, 3],
    ].sort(),
  );
  expect(list().items).toEqual([]);
  await expect.poll(() => page.names().sort()).toEqual(['文件 1.txt', '文件 2.txt']);
  expect(await page.disk.queryDirContent(other)).toHaveLength(1);
});

test('a folder comes back before what had been deleted from it', async () => {
  const { drive, page, bin, list } = await pageWithFullBin(1);
  const [folder] = (await page.disk.queryDirContent(drive.user.main)).filter(
    ({ key }) => key === drive.folder,
  );
  await page.disk.remove([folder!]);
  await bin.refreshRecycleList();
  await bin.restoreItems(list().items.toSorted((a, b) => Number(a.isDir) - Number(b.isDir)));
  expect(await page.disk.queryDirContent(drive.folder)).toHaveLength(1);
});

for (const { when, forGood } of [
  { when: 'deleted, too', forGood: false },
  { when: 'deleted for good', forGood: true },
]) {
  test(`a file whose folder was ${when}, goes to the main folder, and the caller learns it`, async () => {
    const { drive, page, bin, list } = await pageWithFullBin(2);
    const inMain = await page.disk.queryDirContent(drive.user.main);
    await page.disk.remove(inMain.filter(({ key }) => key === drive.folder));
    await bin.refreshRecycleList();
    const [folder] = list().items.filter(item => item.isDir);
    if (forGood) await bin.removeItems([folder!]);
    const [file] = list().items.filter(item => !item.isDir);
    await page.open(drive.user.main);
    expect(await bin.restoreItems([file!])).toEqual([file]);
    await expect.poll(() => page.names()).toContain(file!.name);
    expect(list().items).toHaveLength(forGood ? 1 : 2);
  });
}

test('what is back counts as restored, also when the request came twice or its answer got lost', async () => {
  const { drive, page, bin, list } = await pageWithFullBin(2);
  const restore = 'DiskRecycleDirFileBatchRestore';
  const [first, second] = list().items;
  drive.beforeCall = (command, send) => command === restore && send();
  await bin.restoreItems([first!]);
  drive.beforeCall = () => {};
  await drive.loseAnswer(restore);
  await bin.restoreItems([second!]);
  expect(list().items).toEqual([]);
  expect(await page.disk.queryDirContent(drive.folder)).toHaveLength(2);
});

test('who looks into the bin sees what is deleted meanwhile', async () => {
  const { drive, page, bin, list } = await pageWithFullBin(1);
  const rest = await page.disk.queryDirContent(await drive.fill('/b', 2));
  const stop = bin.follow();
  await page.disk.remove(rest.slice(1));
  await expect.poll(() => list().items).toHaveLength(2);
  stop();
  drive.calls.length = 0;
  await page.disk.remove(rest.slice(0, 1));
  expect(drive.calls).toHaveLength(1);
});

test('after a deletion for good the list goes on without a gap, also when a page was on its way or the answer gets lost', async () => {
  const { drive, bin, list } = await pageWithFullBin(250);
  await bin.removeItems(list().items.slice(0, 30));
  const next = bin.loadMoreRecycleList();
  await drive.loseAnswer('DiskRecycleDirFileClear');
  await bin.removeItems(list().items.slice(0, 10));
  await next;
  expect(await bin.loadAllRecycleList()).toHaveLength(210);
  expect(drive.calls.filter(command => command === 'DiskRecycleDirFileClear')).toHaveLength(2);
});

test('the list ends with an empty page, though the service never calls one the last', async () => {
  const { drive, bin, list } = await pageWithFullBin(1);
  const fields = { finish_flag: false };
  await drive.user.control('PUT', 'faults', [{ match: drive.own('DiskRecycleList'), fields }]);
  await bin.refreshRecycleList();
  expect(list().finished).toBe(false);
  await bin.loadMoreRecycleList();
  expect(list()).toMatchObject({ finished: true, items: [{ name: '文件 1.txt' }] });
});

test('clearing the bin takes all but what others have deleted since its list was read, also when the answer gets lost', async () => {
  const { drive, page, bin, list } = await pageWithFullBin(130);
  const elsewhere = drive.start();
  await elsewhere.disk.remove(await page.disk.queryDirContent(await drive.fill('/b', 1)));
  expect(list().items).toHaveLength(100);
  await drive.loseAnswer('DiskRecycleClear');
  await bin.clearAllRecycle();
  expect(list().items).toHaveLength(1);
});

test('all are listed for whoever selects them while the next page is on its way', async () => {
  const { bin } = await pageWithFullBin(250);
  void bin.loadMoreRecycleList();
  expect(await bin.loadAllRecycleList()).toHaveLength(250);
});

test('a list that begins anew while a later page is on its way goes on without a gap', async () => {
  const { drive, bin, list } = await pageWithFullBin(350);
  await bin.loadMoreRecycleList();
  const page = drive.holdUp('DiskRecycleList');
  const all = bin.loadAllRecycleList();
  await expect.poll(page.isHeld).toBe(true);
  await bin.refreshListInBackground();
  expect(list().items).toHaveLength(100);
  page.release();
  expect(await all).toHaveLength(350);
});

test('a list that was asked for before a deletion does not bring the deleted back', async () => {
  const { drive, bin, list } = await pageWithFullBin(3);
  const [item] = list().items;
  let removal: Promise<void> | undefined;
  drive.afterCall = command => {
    if (command === 'DiskRecycleList') return (removal ??= bin.removeItems([item!]));
  };
  await bin.refreshListInBackground();
  expect(list().items).toHaveLength(2);
});

test('a refused deletion says why, even if the list can not be read either, and deletes nothing', async () => {
  const { drive, bin, list } = await pageWithFullBin(2);
  await drive.user.control('PUT', 'faults', [{ match: { protocol: 'harbelOrdiskClient' }, retcode: 1000 }]);
  for (const [change, code] of [
    [() => bin.removeItems(list().items), 'disk/recycle_clear_failed'],
    [() => bin.clearAllRecycle(), 'disk/recycle_clear_all_failed'],
  ] as const) {
    await expect(change()).rejects.toMatchObject({ code });
  }
  expect(list()).toMatchObject({ items: [], loading: false });
  expect(list().error).toBeTruthy();
  await cloud.client().control('POST', 'reset');
  expect(await bin.refreshRecycleList()).toHaveLength(2);
});

test('the list stays when it can not be read anew, and is not taken for the newest', async () => {
  const { drive, bin, list } = await pageWithFullBin(2);
  await drive.refuse('DiskRecycleList');
  await expect(bin.refreshRecycleList()).rejects.toThrow();
  expect(list()).toMatchObject({ initialized: false, loading: false, error: expect.any(String) });
  expect(list().items).toHaveLength(2);
});

test('a restore that fails half-way tells how many items are back', async () => {
  const { drive, bin, list } = await pageWithFullBin(70);
  let requests = 0;
  drive.beforeCall = command => {
    if (command === 'DiskRecycleDirFileBatchRestore' && ++requests === 2)
      return drive.refuse(command, 1053, 1);
  };
  await expect(bin.restoreItems(list().items)).rejects.toThrow(/^成功还原 30 项，40 项还原失败：/);
  expect(requests).toBe(2);
  expect(list().items).toHaveLength(40);
});
