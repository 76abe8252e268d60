import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelClipBoard } from '../common/wire/harbelClipBoard';
import { harbelShare } from '../common/wire/harbelShare';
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
  await owner.control('POST', 'fill', { uid, path: '/a/b', files: 3 });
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

test('a film of a share without a code can be played', async () => {
  const play = async (code: string) => {
    const { guest, share, list } = await sharedFolder(code);
    const [inner] = (await list(share.dir_list[0]!.dir_key!)).dir_list;
    const { file_id } = (await list(inner!.dir_key!)).file_list[0]!;
    const path = '/api/v3/transcode/cloud_play_apply';
    return JSON.parse((await guest.ask(path, { method: 'POST', body: { file_id } })).body).retcode;
  };
  expect([await play(''), await play('4711')]).toEqual([0, 1020]);
});
