import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelClipBoard } from '../common/wire/harbelClipBoard';
import { harbelOrdiskClient } from '../common/wire/harbelOrdiskClient';
import { harbelShare } from '../common/wire/harbelShare';
import type { CloudClient } from './client/CloudClient';
import { NoteClient } from './client/NoteClient';
import { demo, startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const { ClipBoardView } = harbelClipBoard;
const { HarbelShareDirList, HarbelShareBatchDownload } = harbelShare;

/** A folder "/a/b" with three files, of which somebody shares "/a". Another account looks at it. */
async function sharedFolder(code = '') {
  const owner = await cloud.user();
  const uid = owner.cookies.get('uid');
  await owner.fill('/a/b', 3);
  const { share_key: pass } = (await owner.control('POST', 'share', { uid, path: '/a', code })) as {
    share_key: string;
  };
  const guest = await cloud.user(demo);
  const share = await guest.call(ClipBoardView, { trans_key: pass });
  const list = (dir_key: string, start = 0) =>
    guest.call(HarbelShareDirList, {
      dir_key,
      dir_name: '',
      start,
      count: 2,
      get_abstract_url: false,
      share_key: share.share_key,
    });
  const links = async (file_id: string, pwd: string) => {
    const { share_key, file_owner } = share;
    const file_list = [{ file_id, pdir_key: '', file_name: '' }];
    const request = { file_list, download_type: 0, file_owner, pwd, share_key };
    return (await guest.call(HarbelShareBatchDownload, request)).file_list[0]!;
  };
  return { owner, guest, share, list, links };
}

test('whoever has the link sees and gets what is shared, page by page, and nothing else', async () => {
  const { owner, guest, share, list, links } = await sharedFolder('4711');
  const [inner] = (await list(share.dir_list[0]!.dir_key!)).dir_list;
  const pages = [await list(inner!.dir_key!), await list(inner!.dir_key!, 2)];
  expect(pages.map(({ finish_flag }) => finish_flag)).toEqual([false, true]);
  const files = pages.flatMap(({ file_list }) => file_list);
  expect(files.map(({ filename }) => filename)).toEqual(['文件 1.txt', '文件 2.txt', '文件 3.txt']);

  const { download_url, cookie_name, cookie_value } = await links(files[0]!.file_id!, share.pwd);
  const headers = { cookie: `${cookie_name}=${cookie_value}` };
  expect((await guest.ask(download_url!, { headers })).body).toBe('Harbel\n');

  await expect(links(files[0]!.file_id!, '')).rejects.toThrow('1902');
  await expect(list(owner.main)).rejects.toThrow('1020');
  await expect(guest.call(ClipBoardView, { trans_key: share.share_key })).rejects.toThrow('1020');
});

test('whoever has opened a share can play its films', async () => {
  const { guest, share, list } = await sharedFolder('4711');
  const [inner] = (await list(share.dir_list[0]!.dir_key!)).dir_list;
  const { file_id } = (await list(inner!.dir_key!)).file_list[0]!;
  const play = async (user: CloudClient) => {
    const path = '/api/v3/transcode/cloud_play_apply';
    return JSON.parse((await user.ask(path, { method: 'POST', body: { file_id } })).body).retcode;
  };
  expect([await play(guest), await play(await cloud.user())]).toEqual([0, 1020]);
});

/** A user with files, and what they do with links. */
async function sharer(files = 3) {
  const user = await cloud.user();
  await user.fill('/a', files);
  const { DirItem_items: dirs } = await user.call(harbelOrdiskClient.DiskDirFileInfoList, {
    dir_key: user.main,
    load_type: 1,
  });
  const folder = dirs[0]!.dir_key;
  const create = (expired_time?: number, share_name = 'a') =>
    user.call(harbelShare.HarbelShareAddV2, {
      file_list: [],
      dir_list: [{ pdir_key: user.main, dir_key: folder }],
      note_list: [],
      share_type: 0,
      share_name,
      ...(expired_time && { harbel_share_auth_info: { expired_time } }),
    });
  const links = (offset = 0) => user.call(harbelShare.HarbelShareList, { offset, size: 20, order: 0 });
  return { user, folder, create, links };
}

test('links are listed page by page, the newest first, until they are cancelled', async () => {
  const { user, create, links } = await sharer();
  const keys: string[] = [];
  for (let number = 0; number < 22; number++) keys.unshift((await create(0, `${number}`)).share_key);
  const pages = [await links(), await links(20)];
  expect(pages.map(({ total, done }) => [total, done])).toEqual([
    [22, 0],
    [22, 1],
  ]);
  expect(pages.flatMap(({ item_list }) => item_list.map(item => item.share_key))).toEqual(keys);

  const cancel = () => user.call(harbelShare.HarbelShareDelete, { share_key_list: [keys[0]!, 'unknown'] });
  for (const { ret_item_list } of [await cancel(), await cancel()]) {
    expect(ret_item_list.map(({ ret }) => ret)).toEqual([0, 1020]);
  }
  expect((await links()).item_list[0]!.share_key).toBe(keys[1]);
});

test('a link tells its maker how long it is good and whether anything is left behind it', async () => {
  const { user, folder, create, links } = await sharer();
  const inAWeek = Math.floor(Date.now() / 1000) + 7 * 86400;
  await create(inAWeek);
  await create();
  const states = async () =>
    (await links()).item_list.map(item => [
      item.share_name,
      item.dir_count,
      Math.sign(item.remain_time),
      item.harbel_share_auth_info?.expired_time,
    ]);
  expect(await states()).toEqual([
    ['a', 1, -1, undefined],
    ['a', 1, 1, inAWeek],
  ]);
  await user.call(harbelOrdiskClient.DiskDirFileBatchDeleteEx, {
    dir_list: [{ dir_key: folder, pdir_key: user.main }],
    file_list: [],
  });
  expect((await states())[0]).toEqual(['', 0, -1, undefined]);
});

test('notes are shared by their owner, alone or beside files, and name the link until the last is gone', async () => {
  const { user, folder, links } = await sharer();
  const notes = new NoteClient(user);
  const ids = [await notes.add('a', { title: 'a' }), await notes.add('b')];
  const share = (client: CloudClient, note_list: string[], dir_list: object[] = []) =>
    client.call(harbelShare.HarbelShareAddV2, {
      file_list: [],
      dir_list: dir_list as { pdir_key: string; dir_key: string }[],
      note_list,
      share_type: 0,
      share_name: '',
    });
  await expect(share(await cloud.user(), ids)).rejects.toThrow('1020');
  await share(user, ids);
  await share(user, [ids[0]!], [{ pdir_key: user.main, dir_key: folder }]);
  const names = async () => (await links()).item_list.map(item => item.share_name);
  expect(await names()).toEqual(['a', 'a']);
  await notes.remove(ids[0]!);
  expect(await names()).toEqual(['a', 'a']);
  await notes.remove(ids[1]!);
  expect(await names()).toEqual(['a', '']);
});
