import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileLibClient, type LibPageAnswer } from '../common/wire/harbelFileLibClient';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const {
  LibGetPicGroup,
  LibNewPageListGet,
  LibPageListGet,
  LibCreatePicGroup,
  LibModPicGroup,
  LibDeletePicGroup,
  LibSetGroupCover,
  LibBatchMovePicToGroup,
} = harbelFileLibClient;

async function userWithPhotos(files = 0) {
  const user = await cloud.user();
  if (files) await user.fill('/照片', files, { ending: 'jpg' });
  const asked = { lib_id: 2, sort_type: 3 };
  const page = (group_id: number, local_version = '') =>
    user.call(LibNewPageListGet, { ...asked, group_id, local_version, is_desc_order: true, count: 100 });
  const all = async (offset = 0, count = 100) =>
    (await user.call(LibPageListGet, { ...asked, group_id: 0, offset, count })).FileItem_items;
  const name = (file_id: string) => ({ file_id, pdir_key: '' });
  return {
    user,
    page,
    all,
    upload: (name: string, content: Buffer) => uploadFile(user, { folder: user.main, name, content }),
    remove: (file_id: string) =>
      user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
        dir_list: [],
        file_list: [{ file_id, pdir_key: '', ppdir_key: '', filename: '' }],
      }),
    restore: (recycle_file_id: string) =>
      user.call(harbelOrdiskClient.DiskRecycleDirFileBatchRestore, { file_list: [{ recycle_file_id }] }),
    /** As "album: all photos, videos". */
    groups: async () =>
      (await user.call(LibGetPicGroup, {})).groups.map(
        group => `${group.group_name}: ${group.total_count}, ${group.video_count}`,
      ),
    cover: async (album: number) =>
      (await user.call(LibGetPicGroup, {})).groups.find(group => group.group_id === album)?.file_item
        ?.file_id,
    add: async (group_name: string) => (await user.call(LibCreatePicGroup, { group_name })).group_id,
    move: (keys: string[], src_group_id: number, dst_group_id: number) =>
      user.call(LibBatchMovePicToGroup, { src_group_id, dst_group_id, items: keys.map(name) }),
    setCover: (group_id: number, key: string) => user.call(LibSetGroupCover, { group_id, ...name(key) }),
  };
}

const keysOf = ({ FileItem_items }: Pick<LibPageAnswer, 'FileItem_items'>) =>
  FileItem_items.map(file => file.file_id);

test('photos lie in the order in which they were taken, as large as they are shown', async () => {
  const { upload, all } = await userWithPhotos();
  const written = (time: string, { orientation = 1, format = 'jpeg' as 'jpeg' | 'png' } = {}) =>
    sharp({ create: { width: 40, height: 30, channels: 3, background: 'teal' } })
      .withExif({ IFD2: { DateTimeOriginal: time, DateTimeDigitized: '2019:05:01 08:00:00' } })
      .withMetadata({ orientation })
      .toFormat(format)
      .toBuffer();
  await upload('no clock.jpg', await written('0000:00:00 00:00:00'));
  await upload('lying.jpg', await written('2021:05:01 23:30:00', { orientation: 6 }));
  await upload('damaged.png', Buffer.from('no picture'));
  await upload('old.PNG', await written('2001:01:01 00:00:00', { format: 'png' }));
  await upload('film.mp4', Buffer.from('no film'));
  await upload('text.txt', Buffer.from('text'));
  const photos = await all();
  expect(
    photos.map(({ filename, ext_info: { take_time, width, height } = {} }) => [
      filename,
      take_time && new Date(take_time).toLocaleString('sv'),
      width && `${width} × ${height}`,
    ]),
  ).toEqual([
    ['film.mp4', undefined, undefined],
    ['damaged.png', undefined, undefined],
    ['lying.jpg', '2021-05-01 23:30:00', '30 × 40'],
    ['no clock.jpg', '2019-05-01 08:00:00', '40 × 30'],
    ['old.PNG', '2001-01-01 00:00:00', '40 × 30'],
  ]);
});

test('each photo comes once, whatever is deleted, moved and added while one reads on', async () => {
  const { page, all, add, move, remove, upload } = await userWithPhotos(250);
  const whole = [...(await all()), ...(await all(100)), ...(await all(200))].map(file => file.file_id);
  expect(new Set(whole).size).toBe(250);
  const first = await page(0);
  expect(keysOf(first)).toEqual(whole.slice(0, 100));
  await remove(whole[0]!);
  await move(whole.slice(1, 5), 0, await add('旅行'));
  await upload('new.jpg', Buffer.from('new'));
  const second = await page(0, first.server_version);
  const third = await page(0, second.server_version);
  expect([second, third].flatMap(keysOf)).toEqual(whole.slice(100));
  expect([first, second, third].map(({ finish_flag }) => finish_flag)).toEqual([false, false, true]);
});

test('a photo lies in one album, also after it was in the bin or its album was deleted', async () => {
  const { user, all, groups, add, move, remove, restore, cover, setCover, upload } = await userWithPhotos(4);
  await upload('film.mp4', Buffer.from('film'));
  const [film, newest, chosen, deleted] = (await all()).map(file => file.file_id) as [
    string,
    string,
    string,
    string,
  ];
  const album = await add('旅行');
  await move([film, newest, chosen, deleted], 0, album);
  expect(await groups()).toEqual(['未分组: 1, 0', '旅行: 4, 1']);

  expect(await cover(album)).toBe(film);
  await setCover(album, chosen);
  expect(await cover(album)).toBe(chosen);
  await move([chosen], album, 0);
  expect(await cover(album)).toBe(film);

  await remove(deleted);
  expect(await groups()).toEqual(['未分组: 2, 0', '旅行: 2, 1']);
  await restore(deleted);
  expect(await groups()).toEqual(['未分组: 2, 0', '旅行: 3, 1']);
  await remove(deleted);
  await user.call(LibDeletePicGroup, { group_id: album, group_name: '' });
  await restore(deleted);
  expect(await groups()).toEqual(['未分组: 5, 1']);
});

test('what an album cannot do is declined, and nothing of it is done', async () => {
  const { user, all, page, groups, add, move, setCover } = await userWithPhotos(3);
  const stranger = await userWithPhotos(1);
  const [own, other, third] = (await all()).map(file => file.file_id) as [string, string, string];
  const foreign = (await stranger.all())[0]!.file_id;
  const album = await add('旅行');
  await add('家');
  await move([third], 0, album);
  const rename = (group_id: number, dst_group_name: string) =>
    user.call(LibModPicGroup, { group_id, src_group_name: '', dst_group_name });
  const drop = (group_id: number) => user.call(LibDeletePicGroup, { group_id, group_name: '' });
  const before = await groups();
  for (const { code, what } of [
    { code: 1051, what: () => add('旅行') },
    { code: 1051, what: () => add('未分组') },
    { code: 1088, what: () => add('a/b') },
    { code: 1080, what: () => add('长'.repeat(256)) },
    { code: 1051, what: () => rename(album, '家') },
    { code: 1020, what: () => rename(0, '新') },
    { code: 1020, what: () => drop(0) },
    { code: 1020, what: () => drop(album + 99) },
    { code: 1020, what: () => page(album + 99) },
    { code: 1020, what: () => stranger.page(album) },
    { code: 1020, what: () => setCover(album, own) },
    { code: 1020, what: () => move([own, third], 0, album) },
    { code: 1020, what: () => move([own, foreign], 0, album) },
    { code: 1020, what: () => move([own, other], 0, album + 99) },
  ]) {
    await expect(what(), what.toString()).rejects.toMatchObject({ code });
  }
  expect(await groups()).toEqual(before);
});
