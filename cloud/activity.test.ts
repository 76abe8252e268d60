import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { type FeedItem, harbelRecentFeedClient } from '../common/wire/harbelRecentFeedClient';
import { harbelShare } from '../common/wire/harbelShare';
import { createFolder } from './client/createFolder';
import { downloadFile } from './client/downloadFile';
import { NoteClient } from './client/NoteClient';
import { uploadFile } from './client/uploadFile';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const { GetRecentFeedDayList, GetRecentFeedDayDetail, PageGetRecentFeedDetail, BatchDelRecentFeedItem } =
  harbelRecentFeedClient;

const namesOf = ({ feed_detail: { file_list, dir_list, note_list = [] } }: FeedItem) =>
  [
    ...file_list.map(file => file.filename),
    ...dir_list.map(dir => dir.dir_name),
    ...note_list.map(note => note.note_basic_info.note_title),
  ].join();

async function userWithRows() {
  const user = await cloud.user();
  const days = async () =>
    (await user.call(GetRecentFeedDayList, { local_version: '', load_type: 1 })).feed_list;
  const items = async () => (await days()).flatMap(day => day.feed_items);
  const rows = async () => (await items()).map(item => `${item.feed_type} ${namesOf(item)}`);
  const upload = (name: string, content = name, folder = user.main) =>
    uploadFile(user, { folder, name, content: Buffer.from(content), replaces: true });
  return { user, days, items, rows, upload };
}

test('each thing that is done has a row, until its file is deleted', async () => {
  const { user, rows, upload } = await userWithRows();
  const pdir_key = user.main;
  const at = { pdir_key, ppdir_key: '' };
  const dir_key = await createFolder(user, pdir_key, '合同');
  await createFolder(user, pdir_key, '合同');
  const { file_id } = await upload('a.txt');
  await upload('a.txt');
  await upload('a.txt', 'edited');
  await downloadFile(user, user.main, file_id);
  const file = { ...at, file_id, filename: 'a.txt' };
  await user.call(harbelOrdiskClient.DiskFileStarSet, {
    file: [file],
    add_star: true,
    to_modify_mtime: true,
  });
  await user.call(harbelOrdiskClient.DiskDirFileBatchMove, {
    src_pdir_key: pdir_key,
    src_ppdir_key: '',
    dst_pdir_key: dir_key,
    dst_ppdir_key: pdir_key,
    dir_list: [],
    file_list: [{ file_id, filename: 'a.txt' }],
    file_exist_option: 2,
  });
  const list = ['5 a.txt', '7 a.txt', '2 a.txt', '9 a.txt', '1 a.txt', '8 合同'];
  expect(await rows()).toEqual(list);
  await user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [file] });
  expect(await rows()).toEqual(['8 合同']);
});

test('a note has a row for each kind of thing that is done with it, until it is deleted', async () => {
  const { user, items, rows } = await userWithRows();
  const notes = new NoteClient(user);
  const id = await notes.add('a', { title: 'a' });
  const { feed_id } = (await items())[0]!;
  await notes.change(id, 'b', { title: 'b' });
  await user.call(harbelShare.HarbelShareAddV2, {
    file_list: [],
    dir_list: [],
    note_list: [id],
    share_type: 0,
    share_name: '',
  });
  // Of the same millisecond, the newer row would come first.
  await wait(2);
  await notes.change(id, 'c', { title: 'c' });
  const gone = await notes.add('d');
  expect(await rows()).toEqual(['8 无标题', '9 c', '3 c', '8 c']);
  await notes.remove(gone);
  await user.call(BatchDelRecentFeedItem, { feed_id_list: [feed_id] });
  expect(await rows()).toEqual(['9 c', '3 c']);
});

test('pictures share a row, and so do many files of one folder', async () => {
  const { user, items, upload } = await userWithRows();
  const folder = await createFolder(user, user.main, '合同');
  for (let at = 0; at < 12; at++) {
    await upload(`${at}.jpg`, `${at}.jpg`, folder);
    await upload(`${at}.txt`, `${at}.txt`, folder);
  }
  const [texts, pictures, created, ...others] = await items();
  expect(others).toEqual([]);
  expect([texts!, created!].map(namesOf)).toEqual(['合同', '合同']);
  expect(pictures).toMatchObject({ feed_type: '1', source: 'pc', file_total_num: 12 });
  expect(pictures!.feed_detail.file_list).toHaveLength(9);
  const page = (local_version: string) =>
    user.call(PageGetRecentFeedDetail, { local_version, feed_id: pictures!.feed_id, count: 7, load_type: 1 });
  const first = await page('');
  const second = await page(first.server_version);
  const files = [first, second].flatMap(({ feed_info }) => feed_info.file_list);
  expect(new Set(files.map(file => file.file_id)).size).toBe(12);
  expect([first.finish_flag, second.finish_flag]).toEqual([false, true]);
  await user.call(BatchDelRecentFeedItem, { feed_id_list: [pictures!.feed_id, '987654'] });
  expect((await items()).map(namesOf)).toEqual(['合同', '合同']);
});

test('files of the main folder keep rows of their own, only pictures share one', async () => {
  const { user, days, upload } = await userWithRows();
  for (const ending of ['jpg', 'txt']) for (let at = 0; at < 11; at++) await upload(`${at}.${ending}`);
  const [today] = await days();
  expect(today!.feed_items.map(namesOf)).toEqual(Array.from({ length: 10 }, (_, at) => `${10 - at}.txt`));
  const [first, pictures, ...others] = (
    await user.call(GetRecentFeedDayDetail, {
      local_version: today!.day_server_version,
      day_feed_id: String(today!.day_feed_id),
    })
  ).feed_items;
  expect([namesOf(first!), pictures!.file_total_num, others]).toEqual(['0.txt', 11, []]);
});

test('the days of an account are read page by page, each row once', async () => {
  const user = await cloud.user(demo);
  await user.control('POST', 'activity', { uid: demo, days: 17 });
  const ids: string[] = [];
  const days: number[] = [];
  let version = '';
  for (let isFinished = false; !isFinished; ) {
    const page = await user.call(GetRecentFeedDayList, { local_version: version, load_type: 1 });
    for (const day of page.feed_list) {
      ids.push(...day.feed_items.map(item => item.feed_id));
      days.push(day.day_feed_id);
      if (!day.has_more) continue;
      const { day_server_version: local_version, day_feed_id } = day;
      const rest = await user.call(GetRecentFeedDayDetail, {
        local_version,
        day_feed_id: String(day_feed_id),
      });
      ids.push(...rest.feed_items.map(item => item.feed_id));
    }
    version = page.server_version;
    isFinished = page.finish_flag;
  }
  expect(days.length).toBeGreaterThanOrEqual(17);
  expect(days).toEqual(days.toSorted((a, b) => b - a));
  expect(new Set(ids).size).toBe(ids.length);
});
