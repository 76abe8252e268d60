import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const { LibNewPageListGet, LibInfoListGet, LibBatchQueryGroupStar } = harbelFileLibClient;

async function userWith(folders: { path: string; files: number; ending: string }[]) {
  const user = await cloud.user();
  for (const { path, files, ending } of folders) await user.fill(path, files, { ending });
  const page = (local_version = '', more: object = { lib_id: 3 }) =>
    user.call(LibNewPageListGet, {
      lib_id: 3,
      sort_type: 1,
      is_desc_order: true,
      count: 4,
      local_version,
      ...more,
    });
  const remove = (file_id: string) =>
    user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
      dir_list: [],
      file_list: [{ file_id, pdir_key: '', ppdir_key: '', filename: '' }],
    });
  return { user, page, remove };
}

test('the files of a kind come page by page from all folders, whatever is deleted meanwhile', async () => {
  const { page, remove } = await userWith([
    { path: '/a', files: 3, ending: 'mp3' },
    { path: '/a/b', files: 3, ending: 'FLAC' },
    { path: '/b', files: 4, ending: 'mp3.txt' },
  ]);
  const first = await page();
  await remove(first.FileItem_items[0]!.file_id);
  const second = await page(first.server_version);
  expect([first, second].map(({ finish_flag }) => finish_flag)).toEqual([false, true]);
  const names = [first, second].flatMap(({ FileItem_items }) => FileItem_items.map(file => file.filename));
  expect(names.toSorted()).toEqual([1, 2, 3].flatMap(n => [`文件 ${n}.FLAC`, `文件 ${n}.mp3`]).toSorted());
  const times = first.FileItem_items.map(file => file.file_mtime);
  expect(times).toEqual(times.toSorted((a, b) => b - a));
  expect((await page('', { lib_id: 1, suffix_list: ['txt'] })).FileItem_items).toHaveLength(4);
});

test('favourites are listed the latest first, and each file of a batch succeeds or fails by itself', async () => {
  const { user, page, remove } = await userWith([{ path: '/a', files: 4, ending: 'mp3' }]);
  const keys = (await page()).FileItem_items.map(file => file.file_id);
  const [gone, refused, early, late] = keys as [string, string, string, string];
  await remove(gone);
  await user.control('PUT', 'refused-entries', { [refused]: 1000 });
  const mark = async (files: string[], add_star = true) => {
    const file = files.map(file_id => ({ file_id, pdir_key: '', ppdir_key: '', filename: '' }));
    const answer = await user.call(harbelOrdiskClient.DiskFileStarSet, {
      file,
      add_star,
      to_modify_mtime: true,
    });
    return answer.file.map(({ ret }) => ret);
  };
  expect(await mark([gone, refused, early])).toEqual([1020, 1000, 0]);
  expect(await mark([late])).toEqual([0]);
  const listed = async () =>
    (
      await user.call(LibInfoListGet, {
        lib_id: 101,
        load_type: 0,
        local_version: '0',
        group_id: 0,
        count: 9,
      })
    ).FileItem_items.map(file => file.file_id);
  expect(await listed()).toEqual([late, early]);
  await mark([late], false);
  expect(await listed()).toEqual([early]);
  const items = keys.map(file_id => ({ file_id, pdir_key: '', filename: '' }));
  const { FileItem_items } = await user.call(LibBatchQueryGroupStar, { items, query_option: 2 });
  expect(FileItem_items.map(file => file.star_flag)).toEqual([0, 0, 1, 0]);
});
