import { hash } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelFileSearch } from '../common/wire/harbelFileSearch';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelRecentFeedClient } from '../common/wire/harbelRecentFeedClient';
import { harbelShare } from '../common/wire/harbelShare';
import { harbelShareDir } from '../common/wire/harbelShareDir';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { downloadFile } from './client/downloadFile';
import { GroupClient } from './client/GroupClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

type User = CloudClient & { main: string };

const upload = async (user: CloudClient, folder: string, name: string, text = name) =>
  (await uploadFile(user, { folder, name, content: Buffer.from(text) })).file_id;
const listFolder = (user: CloudClient, dir_key: string, local_version = '') =>
  user.call(drive.DiskDirFileInfoList, { dir_key, load_type: local_version ? 0 : 1, local_version });
const namesIn = async (user: CloudClient, key: string) => {
  const { DirItem_items: dirs, FileItem_items: files } = await listFolder(user, key);
  return [...dirs.map(({ dir_name }) => dir_name), ...files.map(({ filename }) => filename)].sort();
};
const spaceOf = async (user: CloudClient) => (await user.call(drive.DiskUserInfoGet, {})).used_space;

/** A group of two. */
async function twoMembers() {
  const [anna, ben] = [await cloud.user(), await cloud.user()] as [User, User];
  const annas = await GroupClient.create(anna, '旅行');
  const bens = annas.for(ben);
  await bens.join(await annas.invite());
  return { anna, ben, annas, bens };
}

test('members work on the same files, with the commands of groups and of the drive', async () => {
  const { anna, ben, annas, bens } = await twoMembers();
  const folder = await createFolder(ben, annas.key, '照片');
  const file = await upload(ben, folder, '海.txt');
  await upload(anna, annas.key, '计划.txt', '早上');
  expect(await bens.names()).toEqual(['照片', '计划.txt']);
  expect((await bens.list(annas.key, 1, 1)).file_list).toHaveLength(1);
  expect((await downloadFile(anna, folder, file)).toString()).toBe('海.txt');
  const path = await ben.call(harbelFileLibClient.LibDirPathGet, { dir_key: folder });
  expect(path.items.map(({ dir_name }) => dir_name)).toEqual(['旅行', '照片']);

  // A version that a member has is good for the owner's changes.
  const { server_version } = await listFolder(ben, annas.key);
  await uploadFile(ben, {
    folder: annas.key,
    name: '计划.txt',
    content: Buffer.from('晚上'),
    replaces: true,
  });
  await annas.rename(folder, '海边');
  const changed = await listFolder(ben, annas.key, server_version);
  expect(changed.DirItem_items[0]!.dir_name).toBe('海边');
  expect(changed.FileItem_items[0]!.file_size).toBe(6);

  const [group] = (await ben.call(harbelShareDir.ShareDirDirList, { load_type: 0 })).dir_list;
  const nameOf = async (user: CloudClient) => (await user.call(drive.DiskUserInfoGet, {})).nick_name;
  expect(group).toMatchObject({
    dir_item: { dir_name: '旅行', owner_nick_name: await nameOf(anna) },
    recent_op_info: { op_nick_name: await nameOf(anna) },
  });
  expect(group!.user_list.map(({ nick_name }) => nick_name)).toEqual([await nameOf(anna), await nameOf(ben)]);
  const [entry] = (await annas.list(folder)).file_list;
  expect(entry!.ext_info.upload_nickname).toBe(await nameOf(ben));
});

test('what a group has its members can list beside it without sending it, as long as they are members', async () => {
  const { anna, ben, annas, bens } = await twoMembers();
  await upload(anna, annas.key, '计划.txt', '早上');
  const [{ file_sha, file_size } = {}] = (await listFolder(ben, annas.key)).FileItem_items;
  const again = (pdir_key: string, filename: string) =>
    ben.call(drive.DiskFileUpload, {
      pdir_key,
      filename,
      file_sha: file_sha!,
      file_md5: '',
      file_size: file_size!,
    });
  expect(await again(annas.key, '计划(1).txt')).toMatchObject({ file_exist: true, filename: '计划(1).txt' });
  await bens.leave();
  expect((await again(ben.main, '计划.txt')).file_exist).toBe(false);
});

test('no member replaces what another one has saved since the upload was permitted', async () => {
  const { anna, ben, annas } = await twoMembers();
  const name = '计划.txt';
  await upload(anna, annas.key, name, '早上');
  const content = Buffer.from('中午');
  const file_sha = hash('sha1', content);
  const { check_key } = await ben.call(drive.DiskFileUpload, {
    pdir_key: annas.key,
    filename: name,
    file_sha,
    file_md5: '',
    file_size: content.length,
    file_exist_option: 1,
  });
  const replaced = { folder: annas.key, name, content: Buffer.from('晚上'), replaces: true } as const;
  await uploadFile(anna, replaced);
  expect((await new UploadClient(ben, check_key!).open(content, 1000)).ret).toBe(108388);
});

test("a group is no part of its owner's drive, but takes its space", async () => {
  const { anna, ben, annas, bens } = await twoMembers();
  const before = [await spaceOf(anna), await spaceOf(ben)];
  await upload(ben, annas.key, '独一无二.jpg');
  expect([await spaceOf(anna), await spaceOf(ben)]).toEqual([before[0]! + 16, before[1]]);

  const search = { key_word: '独一', local_context: '', type: 0, suffix: 0, count: 9 } as const;
  const library = { sort_type: 0, is_desc_order: true, count: 9, local_version: '' };
  for (const user of [anna, ben]) {
    const { total_number } = await user.call(harbelFileSearch.FileSearchbyKeyWord, search);
    const pictures = await user.call(harbelFileLibClient.LibNewPageListGet, { lib_id: 2, ...library });
    const days = await user.call(harbelRecentFeedClient.GetRecentFeedDayList, {
      local_version: '',
      load_type: 1,
    });
    expect([total_number, pictures.FileItem_items, days.feed_list]).toEqual([0, [], []]);
  }

  await bens.remove((await bens.list()).file_list[0]!.file_id);
  expect(await spaceOf(anna)).toBe(before[0]);
  for (const user of [anna, ben]) {
    const page = { start: 0, count: 9, sort_field: 0, reverse_order: false };
    expect((await user.call(drive.DiskRecycleList, page)).file_list).toEqual([]);
  }
});

test('copies go both ways, replace nothing, and are there whole or not at all', async () => {
  const { anna, ben, annas, bens } = await twoMembers();
  const folder = await createFolder(ben, ben.main, '集');
  const deep = await createFolder(ben, folder, '深');
  await upload(ben, deep, '底.txt');
  const file = await upload(ben, ben.main, 'a.txt');
  await upload(anna, annas.key, 'a.txt', '别的');
  await createFolder(anna, annas.key, '集');

  await bens.copyIn([file], [folder]);
  expect((await annas.names()).sort()).toEqual(['a(1).txt', 'a.txt', '集', '集(1)']);
  const copied = (await annas.list()).dir_list.find(({ dir_name }) => dir_name === '集(1)')!.dir_key;
  const [below] = (await annas.list(copied)).dir_list;
  expect(await annas.names(below!.dir_key)).toEqual(['底.txt']);

  await annas.copyOut([copied, (await annas.list()).file_list[0]!.file_id], anna.main);
  expect(await namesIn(anna, anna.main)).toHaveLength(2);
  await expect(annas.copyOut([copied, 'nothing'], anna.main)).rejects.toThrow('1020');
  await expect(bens.remove(copied, 'nothing')).rejects.toThrow('1020');
  expect(await namesIn(anna, anna.main)).toHaveLength(2);
  expect(await annas.names()).toHaveLength(4);
});

test('many groups have one name; a member leaves, and the owner ends the group', async () => {
  const { anna, ben, annas, bens } = await twoMembers();
  await GroupClient.create(anna, '旅行');
  await upload(ben, annas.key, 'a.txt');
  const old = await bens.invite();
  await bens.leave();
  expect(await annas.names()).toEqual(['a.txt']);
  await expect(bens.names()).rejects.toThrow('1019');

  expect(await bens.join(await annas.invite())).toBe(302);
  expect(await bens.names()).toEqual(['a.txt']);
  expect(await annas.for(await cloud.user()).join(old)).toBe(404);

  await annas.leave();
  for (const user of [anna, ben]) {
    const { dir_list } = await user.call(harbelShareDir.ShareDirDirList, { load_type: 0 });
    expect(dir_list.map(({ dir_item }) => dir_item.dir_key)).not.toContain(annas.key);
  }
  expect(await spaceOf(anna)).toBe(0);
});

test('an invitation with a code lets nobody in who does not know it', async () => {
  const anna = await cloud.user();
  const annas = await GroupClient.create(anna, '旅行');
  const invitation = await annas.invite();
  await anna.call(harbelShare.HarbelSharePwdCreate, { share_key: invitation, share_pwd: '4711' });
  const ben = await cloud.user();
  expect(await annas.for(ben).join(invitation)).toBe(404);
  await ben.ask(`/s/${invitation}/code`, { method: 'POST', body: 'pwd=4711' });
  expect(await annas.for(ben).join(invitation)).toBe(302);
});
