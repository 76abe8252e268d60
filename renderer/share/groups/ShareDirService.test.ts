import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { GroupClient } from '../../../cloud/client/GroupClient';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { DiskItem } from '../../../common/diskItem';
import { openTestDrive } from '../../../e2e/testDrive';
import { createRequestService } from '../../foundation/request/RequestService';
import type { ShareDirState } from '../shareDirSlice';
import { ShareDirApi } from './ShareDirApi';
import { ShareDirService } from './ShareDirService';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterEach(() => cloud.client().control('POST', 'reset'));
afterAll(() => cloud.stop());

/** An open group with a folder "里面" that has so many files. */
async function openGroup(files: number) {
  const drive = await openTestDrive(cloud, files, 0);
  const { store, apiClient } = drive.start();
  const groups = new ShareDirService({
    api: new ShareDirApi(createRequestService({ apiClient })),
    store,
    onGroupFileRenamed() {},
    onGroupLeft() {},
    awaitSaves: async () => {},
  });
  const shown = () => store.getState().shareDir;
  await groups.createShareDir('帆船队');
  const [group] = shown().items;
  const folder: DiskItem = {
    key: drive.folder,
    parentKey: drive.user.main,
    name: '里面',
    isDir: true,
    size: 0,
    modifyTime: 0,
  };
  await groups.copyDiskItemsToShareDir(group!, [folder]);
  await groups.openShareDir(group!);
  return { drive, store, groups, shown, group: group!, inside: shown().detail!.items[0]! };
}

const groupNames = ({ items }: ShareDirState) => items.map(({ dirName }) => dirName).sort();

test('a long folder shows its first page at once, and when it is refreshed keeps all rows', async () => {
  const { store, groups, shown, inside } = await openGroup(250);
  const seen = new Set<number>();
  store.subscribe(() => seen.add(shown().detail!.items.length));
  await groups.openSubDir(inside.key, inside.name);
  expect([...seen]).toEqual([0, 100, 199, 250]);
  seen.clear();
  await groups.refreshDetail();
  expect([...seen]).toEqual([250]);
});

test('nothing is missing when others remove entries while a long folder is read', async () => {
  const { drive, groups, shown, inside } = await openGroup(250);
  await groups.openSubDir(inside.key, inside.name);
  const all = shown().detail!.items;
  await groups.jumpToPathIndex(0);
  drive.afterCall = async () => {
    drive.afterCall = () => {};
    // The first page is on its way.
    await groups.deleteFiles(all.slice(90, 100));
  };
  await groups.openSubDir(inside.key, inside.name);
  expect(shown().detail!.items).toEqual(all);
});

test('what was given up before the service was asked does not go into the group', async () => {
  const { groups, shown, group, inside } = await openGroup(1);
  const folder: DiskItem = { ...inside, modifyTime: 0 };
  expect(await groups.copyDiskItemsToShareDir(group, [folder], AbortSignal.abort())).toBe(false);
  await groups.refreshDetail();
  expect(shown().detail!.items).toEqual([inside]);
});

test('an answer counts only for the folder it was asked for, and never after a later one', async () => {
  const { drive, groups, shown, inside, group } = await openGroup(3);
  const names = () => shown().detail?.items.map(({ name }) => name);
  /** Each answer comes when its turn is called. */
  const answers: (() => void)[] = [];
  drive.afterCall = command =>
    command === 'ShareDirAllList' ? new Promise<void>(resolve => answers.push(resolve)) : undefined;
  const asked = (count: number) => expect.poll(() => answers.length).toBe(count);

  const early = groups.refreshDetail();
  await asked(1);
  const step = groups.openSubDir(inside.key, inside.name);
  await asked(2);
  answers[0]!();
  await early;
  expect(names()).toEqual([]);
  answers[1]!();
  await step;
  expect(names()).toHaveLength(3);

  const older = groups.refreshDetail();
  await asked(3);
  const newer = groups.renameFile(shown().detail!.items[0]!, '新名.txt');
  await asked(4);
  answers[3]!();
  await newer;
  answers[2]!();
  await older;
  expect(names()).toContain('新名.txt');

  const left = groups.refreshDetail();
  groups.exitDetail();
  await asked(5);
  answers[4]!();
  await left;
  expect(shown().detail).toBeUndefined();
  expect(shown().items).toEqual([group]);
});

test('the way back is free while a slow folder loads', async () => {
  const { drive, groups, shown, inside } = await openGroup(3);
  const answer = drive.holdUp('ShareDirAllList');
  const slow = groups.openSubDir(inside.key, inside.name);
  await groups.jumpToPathIndex(0);
  answer.release();
  await slow;
  expect(shown().detail).toMatchObject({ items: [inside], path: { length: 1 }, loading: false });
});

test("after a failed step the parent's entries don't stand under the folder's name", async () => {
  const { drive, groups, shown, inside } = await openGroup(3);
  await drive.refuse('ShareDirAllList', 1000, 1);
  await expect(groups.openSubDir(inside.key, inside.name)).rejects.toThrow('共享组文件列表请求失败');
  expect(shown().detail).toMatchObject({ items: [], loading: false, error: expect.stringMatching(/./) });
  await groups.refreshDetail();
  expect(shown().detail).toMatchObject({ items: { length: 3 }, error: undefined });
});

test('what was done is done when only the list could not be read after it', async () => {
  const { drive, groups, shown, inside } = await openGroup(1);
  await drive.refuse('ShareDirAllList', 1000, 1);
  await groups.renameFile(inside, '外面');
  await drive.refuse('ShareDirDirList', 1000, 1);
  await groups.createShareDir('读书会');
  await groups.forceRefreshShareDirs();
  expect(groupNames(shown())).toEqual(['帆船队', '读书会']);
});

test('what was done shows also when the answer got lost', async () => {
  const { drive, groups, shown, group, inside } = await openGroup(1);
  await drive.loseAnswer('ShareDirDirFileBatchDelete');
  await groups.deleteFiles([inside]);
  expect(shown().detail!.items).toEqual([]);
  await drive.loseAnswer('ShareDirDirCreate');
  await groups.createShareDir('读书会');
  expect(groupNames(shown())).toEqual(['帆船队', '读书会']);
  await drive.loseAnswer('ShareDirDirDelete');
  await expect(groups.dissolveShareDir(group.dirKey)).rejects.toThrow('解散共享组失败');
  await groups.dissolveShareDir(group.dirKey);
  expect(shown().detail).toBeUndefined();
});

test('two people take out the same thing, one of them with others', async () => {
  const { groups, shown, inside } = await openGroup(3);
  await groups.openSubDir(inside.key, inside.name);
  const [first, second, third] = shown().detail!.items;
  await Promise.all([groups.deleteFiles([first!]), groups.deleteFiles([first!, second!])]);
  expect(shown().detail!.items).toEqual([third]);
});

test('a group that was joined in a browser is found though the list is from before', async () => {
  const { drive, groups } = await openGroup(1);
  const { key } = await GroupClient.create(drive.user, '读书会');
  expect(await groups.findShareDir(key)).toMatchObject({ dirName: '读书会' });
  expect(await groups.findShareDir('nothing')).toBeUndefined();
});

test('a list that was asked for before a group came or went is asked for again', async () => {
  const { drive, groups, shown, group } = await openGroup(1);
  const answer = drive.holdUp('ShareDirDirList');
  const early = groups.forceRefreshShareDirs();
  await expect.poll(answer.isHeld).toBe(true);
  await groups.dissolveShareDir(group.dirKey);
  answer.release();
  await early;
  expect(shown().items).toEqual([]);
});
