/*
 * Drives the file service as a client would, through its wire commands, and checks listings,
 * names, moves, copies, the bin and downloads. Most tests get an account of their own from
 * `userWith`, so that their counts and sizes are exact; only the cloud around them is shared. A
 * page that was listed serves as the material for the next command, since `batchOf` turns it into
 * the entries to move, copy or delete. Refusals come in two forms: some reject the whole command,
 * others stand as a `retcode` beside the single entry.
 */
import { hash } from 'node:crypto';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AnswerOf } from '../common/wire/command';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdisk } from '../common/wire/harbelOrdisk';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

type Page = AnswerOf<typeof drive.DiskDirFileInfoList>;
/**
 * Folders come before files here whatever their order in time, and the expected lists below are
 * written that way.
 */
const namesOf = (page: Page) => [
  ...page.DirItem_items.map(entry => entry.dir_name),
  ...page.FileItem_items.map(entry => entry.filename),
];

/** An account with the given number of files ("文件 1.txt" …) and folders ("文件夹 1" …) in one folder. */
async function userWith(files: number, folders = 0) {
  // Every file that is filled in has the same 7 bytes, `Harbel\n`. The sums of sizes in the tests
  // rest on this.
  const user = await cloud.user();
  return {
    user,
    main: user.main,
    folder: await user.fill('/a', files, { folders }),
    // `more` comes last, so a test can override the `load_type` too.
    list: (dir_key: string, more: object = {}) =>
      user.call(drive.DiskDirFileInfoList, { dir_key, load_type: 1, get_dir_detail_info: true, ...more }),
    create: (parent: string, name: string) => createFolder(user, parent, name),
  };
}

/**
 * Each entry keeps the parent it was listed with, even if it has been moved or deleted since.
 */
const batchOf = (page: Page) => ({
  dir_list: page.DirItem_items.map(({ dir_key, pdir_key }) => ({ dir_key, pdir_key })),
  file_list: page.FileItem_items.map(({ file_id, pdir_key }) => ({ file_id, pdir_key })),
});

const remove = (user: CloudClient, page: Page) => user.call(drive.DiskDirFileBatchDeleteEx, batchOf(page));

test('a folder is listed page by page, with what changes meanwhile', async () => {
  const { user, folder, list, create } = await userWith(9, 2);
  // Eleven entries in pages of four. No `start` is sent: the `server_version` of one page, given
  // back as `local_version`, tells where the next begins.
  const first = await list(folder, { count: 4 });
  expect(namesOf(first)).toEqual(['文件夹 1', '文件夹 2', '文件 1.txt', '文件 2.txt']);
  const second = await list(folder, { count: 4, local_version: first.server_version });
  await create(folder, '新');
  const { file_id } = first.FileItem_items[0]!;
  await user.call(drive.DiskFileRename, { pdir_key: folder, file_id, filename: '改.txt' });
  const last = await list(folder, { count: 4, local_version: second.server_version });
  expect([first, second, last].map(page => page.finish_flag)).toEqual([false, false, true]);
  // The last page holds the three files still to come and both changes. File 1 was on the first
  // page already and comes once more under its new name.
  expect(namesOf(last)).toEqual(['新', '文件 7.txt', '文件 8.txt', '文件 9.txt', '改.txt']);

  expect(namesOf(await list(folder, { local_version: last.server_version })), 'behind the last page').toEqual(
    [],
  );

  // With `load_type` 0 a client asks only for what has changed since the version it knows.
  const changes = (local_version: string, count = 500) =>
    list(folder, { load_type: 0, local_version, count });
  expect(namesOf(await changes(last.server_version))).toEqual([]);
  await create(folder, '更新');
  expect(namesOf(await changes(last.server_version))).toEqual(['更新']);
  // Since the first page there were a new folder, a renamed file and another new folder, so a
  // count of 1 cannot hold them.
  expect((await changes(first.server_version, 1)).overflow_flag, 'more changes than asked for').toBe(true);

  await remove(user, await list(folder, { count: 1 }));
  // A listing has no way to name what has left. An older version therefore gets the overflow flag
  // and no entries, whether the client was listing or asking for changes.
  for (const load_type of [0, 1]) {
    const left = await list(folder, { load_type, local_version: first.server_version });
    expect([left.overflow_flag, namesOf(left)], 'something left the folder').toEqual([true, []]);
  }
  // Twelve entries are left, three folders and nine files. Skipping ten leaves the last two.
  expect(namesOf(await list(folder, { start: 10 }))).toEqual(['文件 8.txt', '文件 9.txt']);
});

test('a name is taken once in a folder, by a file or a folder', async () => {
  const { user, folder, list, create } = await userWith(2, 2);
  const page = await list(folder);
  // Creating a folder that exists is no error and answers the key of the present one, whereas a
  // file of that name is a conflict.
  expect(await create(folder, '文件夹 1'), 'the folder that is there').toBe(page.DirItem_items[0]!.dir_key);
  for (const [name, code] of [
    ['文件 1.txt', 1051],
    ['a/b', 1088],
    ['..', 1088],
    ['x'.repeat(256), 1080],
  ] as const) {
    await expect(create(folder, name), name).rejects.toMatchObject({ code });
    const { dir_key } = page.DirItem_items[1]!;
    // The second folder is renamed to each of the same names, since both commands have to keep the
    // same rules.
    const renamed = user.call(drive.DiskDirAttrModify, { pdir_key: folder, dir_key, dst_dir_name: name });
    await expect(renamed, name).rejects.toMatchObject({ code });
  }
  const stranger = await userWith(0);
  await expect(stranger.create(folder, 'x'), 'the folder of another account').rejects.toMatchObject({
    code: 1019,
  });
});

test('a move happens whole or not at all, and folder sizes follow', async () => {
  const { user, main, folder, list, create } = await userWith(3, 1);
  const target = await create(main, 'b');
  const page = await list(folder);
  const move = (dst_pdir_key: string, batch = batchOf(page)) =>
    user.call(drive.DiskDirFileBatchMove, {
      src_pdir_key: folder,
      dst_pdir_key,
      file_exist_option: 2,
      ...batch,
    });

  // This folder bears the name of the last file in the batch. The move is refused for that one
  // clash, and all four entries must still be in their old place.
  await create(target, '文件 3.txt');
  await expect(move(target)).rejects.toMatchObject({ code: 1051 });
  expect(namesOf(await list(folder))).toHaveLength(4);
  // The target is itself among the entries to be moved, so the folder would end up inside itself.
  await expect(move(page.DirItem_items[0]!.dir_key)).rejects.toMatchObject({ code: 1020 });
  await expect(move('0'.repeat(32))).rejects.toMatchObject({ code: 1019 });

  // Without file 3 nothing clashes any more.
  const rest = { ...batchOf(page), file_list: batchOf(page).file_list.slice(0, 2) };
  await move(target, rest);
  const sizes = (await list(main)).DirItem_items.map(({ dir_name, dir_detail_info }) => [
    dir_name,
    dir_detail_info,
  ]);
  // One file of 7 bytes stays in `a`. Two have gone to `b`, which makes 14, and its two folders
  // are the moved one and the one called `文件 3.txt`.
  expect(Object.fromEntries(sizes)).toEqual({
    a: { total_file_size: 7, total_dir_cnt: 0 },
    b: { total_file_size: 14, total_dir_cnt: 2 },
  });
  const path = await user.call(harbelFileLibClient.LibDirPathGet, {
    dir_key: page.DirItem_items[0]!.dir_key,
  });
  expect(path.items.map(item => item.dir_name)).toEqual(['Harbel', 'b', '文件夹 1']);
});

test('copies are counted, and refused one by one', async () => {
  const { user, main, folder, list, create } = await userWith(2, 1);
  await create(folder, '里');
  const target = await create(main, 'b');
  const copy = async (page: Page, dst_pdir_key: string) =>
    user.call(drive.DiskDirFileBatchCopy, {
      src_pdir_key: main,
      dst_pdir_key,
      file_exist_option: 2,
      ...batchOf(page),
    });
  const whole = await list(main);
  // The listing of the main folder has `b` in it as well, which is the target and must not be in
  // the batch.
  const a = { ...whole, DirItem_items: whole.DirItem_items.filter(({ dir_name }) => dir_name === 'a') };
  const { dir_list } = await copy(a, target);
  expect(dir_list).toMatchObject([{ src_dir_key: folder, retcode: 0, pdir_key: target }]);
  expect(namesOf(await list(dir_list![0]!.dir_key!)).sort()).toEqual(
    ['文件 1.txt', '文件 2.txt', '文件夹 1', '里'].sort(),
  );
  // The command itself succeeds; the clash is told beside the entry, with its message.
  expect((await copy(a, target)).dir_list).toMatchObject([{ retcode: 1051, retmsg: '文件/目录名重名错误' }]);
  expect((await copy(a, folder)).dir_list).toMatchObject([{ retcode: 1020 }]);
  const info = () => user.call(drive.DiskUserInfoGet, {});
  // Four files of 7 bytes make 28. The seven folders are `a` with its two, `b`, and the copy of
  // `a` with its two; the main folder isn't counted.
  expect(await info()).toMatchObject({ used_space: 28, file_total: 4, dir_total: 7 });

  // Another copy needs 14 bytes more, 42 in all, and only 30 are allowed.
  await user.control('PATCH', `accounts/${user.cookies.get('uid')}`, { total_space: 30 });
  expect((await copy(a, await create(main, 'c'))).dir_list).toMatchObject([{ retcode: 1053 }]);
});

test('what is deleted waits in the bin and goes back where it was', async () => {
  const { user, main, folder, list } = await userWith(3, 1);
  const page = await list(folder);
  // The page has four entries, one more than the limit. The limit belongs to the shared cloud, so
  // it is raised again right after.
  await user.control('PUT', 'batch', { limit: 3 });
  await expect(remove(user, page), 'too many at once').rejects.toMatchObject({ code: 1086 });
  await user.control('PUT', 'batch', { limit: 100 });

  // A file first and then the folder around it: the two come back each by itself.
  await remove(user, { ...page, DirItem_items: [], FileItem_items: page.FileItem_items.slice(0, 1) });
  await remove(user, await list(main));
  // These entries are in the bin already, by themselves or within their folder. Deleting them
  // again must neither fail nor add to the counts below.
  await remove(user, page);
  const bin = () =>
    user.call(drive.DiskRecycleList, { start: 0, count: 100, sort_field: 2, reverse_order: false });
  const { dir_list, file_list, ...counts } = await bin();
  expect(counts).toEqual({ total_dir_count: 1, total_file_count: 1, finish_flag: true });
  expect(Math.round((file_list[0]!.file_ttl - Date.now()) / 86_400_000)).toBe(7);
  await expect(list(folder)).rejects.toMatchObject({ code: 1019 });
  // What lies in the bin takes up none of the account's space.
  expect((await user.call(drive.DiskUserInfoGet, {})).used_space).toBe(0);

  const restore = (entry: object, dst_pdir_key?: string) =>
    user.call(drive.DiskRecycleDirFileBatchRestore, { dst_pdir_key, ...entry });
  const file = { file_list: [{ recycle_file_id: file_list[0]!.recycle_file_id }] };
  // The folder given as the target is in the bin itself, so it isn't found.
  expect((await restore(file, folder)).file_list).toMatchObject([{ retcode: 1019 }]);
  const account = `accounts/${user.cookies.get('uid')}`;
  const { total_space } = await user.call(drive.DiskUserInfoGet, {});
  await user.control('PATCH', account, { total_space: 1 });
  // Coming back needs space again: the file has 7 bytes and the account has room for 1.
  expect((await restore(file)).file_list, 'no room').toMatchObject([{ retcode: 1053 }]);
  await user.control('PATCH', account, { total_space });
  await restore({ dir_list: [{ recycle_dir_key: dir_list[0]!.dir_key }] });
  // File 1 is absent, because it was deleted before its folder and has its own entry in the bin.
  expect(namesOf(await list(folder))).toEqual(['文件夹 1', '文件 2.txt', '文件 3.txt']);

  // File 2 takes the name of file 1, so that the one from the bin has to give way and gets a
  // number before its ending.
  const { file_id } = page.FileItem_items[1]!;
  await user.call(drive.DiskFileRename, { pdir_key: folder, file_id, filename: '文件 1.txt' });
  expect((await restore(file, folder)).file_list).toMatchObject([{ restore_filename: '文件 1(1).txt' }]);

  await remove(user, await list(main));
  await user.call(drive.DiskRecycleDirFileClear, { dir_list: [{ dir_key: folder }], file_list: [] });
  expect(await bin()).toMatchObject({ dir_list: [], file_list: [] });
});

test('a download address is good with its cookie only, and for any part', async () => {
  const { user, folder, list } = await userWith(1);
  const [file] = (await list(folder)).FileItem_items;
  // The unknown file gets a code in its own place in the answer, while the other still gets its
  // address.
  const { file_list } = await user.call(drive.DiskFileBatchDownload, {
    file_list: [file!, { file_id: 'gone', pdir_key: folder }],
    download_type: 0,
  });
  expect(file_list[1]).toMatchObject({ file_id: 'gone', retcode: 1020 });
  const { download_url = '', cookie_name = '', cookie_value = '', file_sha } = file_list[0]!;
  const get = (headers: Record<string, string> = {}, method = 'GET') =>
    user.ask(download_url, { headers, method });
  expect((await get()).status).toBe(403);
  // As many characters as the real value has, but twice as many bytes in UTF-8. A wrong cookie of
  // this form must be refused with 403 too, not end in an error.
  expect((await get({ cookie: `${cookie_name}=${'é'.repeat(cookie_value.length)}` })).status).toBe(403);

  user.cookies.set(cookie_name, cookie_value);
  const whole = await get();
  expect(hash('sha1', whole.body)).toBe(file_sha);
  // Of the 7 bytes, numbered 0 to 6, `1-3` are `arb`. An end of 99 is cut to 6, `-2` means the
  // last two, and a start at 7 lies behind the end, hence 416.
  for (const { range, status, body, sent } of [
    { range: 'bytes=1-3', status: 206, body: 'arb', sent: 'bytes 1-3/7' },
    { range: 'bytes=5-99', status: 206, body: 'l\n', sent: 'bytes 5-6/7' },
    { range: 'bytes=-2', status: 206, body: 'l\n', sent: 'bytes 5-6/7' },
    { range: 'bytes=7-', status: 416, body: '', sent: 'bytes */7' },
  ]) {
    const part = await get({ range, 'if-range': whole.headers.etag! });
    expect([part.status, part.body, part.headers['content-range']], range).toEqual([status, body, sent]);
  }
  // The etag doesn't match, so the range is passed over and the whole content comes: a client
  // never joins parts of two contents.
  expect((await get({ range: 'bytes=1-3', 'if-range': '"other"' })).body, 'of another content').toBe(
    whole.body,
  );
  expect(await get({}, 'HEAD')).toMatchObject({ status: 200, body: '', headers: { 'content-length': '7' } });
});

test('several entries come as one zip', async () => {
  const { user, main, folder, list } = await userWith(2);
  const pdir_list = [{ pdir_key: main, dir_list: [{ dir_key: folder }], file_list: [] }];
  const pack = await user.call(harbelOrdisk.DiskFilePackageDownload, { pdir_list, zip_filename: 'a' });
  user.cookies.set(pack.cookie_name, pack.cookie_value);
  const zip = await user.ask(pack.download_url);
  expect(zip.headers['content-type']).toBe('application/zip');
  // A zip keeps the names of its entries uncompressed, so they can be found in the body without
  // unpacking it.
  for (const name of namesOf(await list(folder))) expect(zip.body).toContain(`a/${name}`);
});

test('a picture comes small, at an address that nobody can guess', async () => {
  const user = await cloud.user(demo);
  const folderOf = async (dir_key: string, name: string) => {
    const page = await user.call(drive.DiskDirFileInfoList, { dir_key, load_type: 1 });
    return page.DirItem_items.find(entry => entry.dir_name === name)!.dir_key;
  };
  const dir_key = await folderOf(await folderOf(user.main, '照片'), '2025');
  const asked = { dir_key, load_type: 1, get_abstract_url: true } as const;
  const { thumb_url = '' } = (await user.call(drive.DiskDirFileInfoList, asked)).FileItem_items[0]!;
  // Path and port stay the same and only the host is changed, so the 404 shows that the host
  // counts as well.
  const reply = await fetch(thumb_url.replace(/^http:\/\/[^:]*/, 'http://127.0.0.1'));
  expect(reply.status, 'on another host').toBe(404);
  const { bytes } = await user.ask(thumb_url);
  expect(await sharp(bytes).metadata()).toMatchObject({ width: 256, height: 192 });
  // One wrong character at the end of the address is enough for a 404.
  expect((await user.ask(thumb_url.replace(/.$/, '_'))).status).toBe(404);
});
