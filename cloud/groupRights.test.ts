import { createHash } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelFileInboxClient } from '../common/wire/harbelFileInboxClient';
import { harbelFileLibClient } from '../common/wire/harbelFileLibClient';
import { harbelOrdisk } from '../common/wire/harbelOrdisk';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelShare } from '../common/wire/harbelShare';
import { harbelShareDir } from '../common/wire/harbelShareDir';
import type { CloudClient } from './client/CloudClient';
import { createFolder } from './client/createFolder';
import { GroupClient } from './client/GroupClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const content = Buffer.from('told only to members');

/** Anna's group with the folder "inner" and the file "told.txt", and a stranger who knows every key. */
async function scene() {
  const [anna, ben] = [await cloud.user(), await cloud.user()];
  const annas = await GroupClient.create(anna, 'group');
  const inner = await createFolder(anna, annas.key, 'inner');
  const { file_id: told } = await uploadFile(anna, { folder: annas.key, name: 'told.txt', content });
  const { file_id: own } = await uploadFile(ben, {
    folder: ben.main,
    name: 'own.txt',
    content: Buffer.from('own'),
  });
  return { anna, ben, annas, bens: annas.for(ben), inner, told, own };
}

const ask = (user: CloudClient, pdir_key: string, filename: string, bytes: Buffer, more: object = {}) =>
  user.call(drive.DiskFileUpload, {
    pdir_key,
    filename,
    file_sha: createHash('sha1').update(bytes).digest('hex'),
    file_md5: '',
    file_size: bytes.length,
    ...more,
  });

/** Commands that are for what lies in the own drive, with the keys of a group. */
const driveCommands = (user: CloudClient & { main: string }, group: string, inner: string, told: string) => {
  const entries = {
    dir_list: [{ dir_key: inner, pdir_key: group }],
    file_list: [{ file_id: told, pdir_key: group }],
  };
  const out = { ...entries, src_pdir_key: group, dst_pdir_key: user.main, file_exist_option: 2 };
  const file = { ppdir_key: '', pdir_key: group, file_id: told, filename: 'told.txt' };
  const share = { note_list: [], share_type: 0, share_name: 'x' };
  return {
    'rename a folder': () =>
      user.call(drive.DiskDirAttrModify, { pdir_key: group, dir_key: inner, dst_dir_name: 'x' }),
    'rename a file': () => user.call(drive.DiskFileRename, { pdir_key: group, file_id: told, filename: 'x' }),
    'move out': () => user.call(drive.DiskDirFileBatchMove, out),
    'move within': () => user.call(drive.DiskDirFileBatchMove, { ...out, dir_list: [], dst_pdir_key: inner }),
    copy: () => user.call(drive.DiskDirFileBatchCopy, out),
    favourite: async () => {
      const { file: done } = await user.call(drive.DiskFileStarSet, {
        file: [file],
        add_star: true,
        to_modify_mtime: false,
      });
      if (done[0]!.ret) throw new Error(`${done[0]!.ret}`);
    },
    'share a folder': () => user.call(harbelShare.HarbelShareAddV2, { ...share, ...entries, file_list: [] }),
    'share a file': () => user.call(harbelShare.HarbelShareAddV2, { ...share, ...entries, dir_list: [] }),
    collect: () =>
      user.call(harbelFileInboxClient.HarbelInboxAdd, {
        dir_item: { ppdir_key: '', pdir_key: group, dir_key: inner },
      }),
  };
};

async function expectRefusals(attempts: Record<string, () => Promise<unknown>>) {
  for (const [name, attempt] of Object.entries(attempts)) {
    const answer = await attempt().then(
      value => JSON.stringify(value),
      error => error.message as string,
    );
    expect.soft(answer, name).toMatch(/^(1019|1020|1121)\b/);
    expect.soft(answer, name).not.toMatch(/told|inner|group/);
  }
}

test('whoever is no member gets nothing, with the right keys and all claims', async () => {
  const { anna, ben, annas, bens, inner, told, own } = await scene();
  const single = async (answer: Promise<{ file_list: { retcode: number }[] }>) => {
    const [entry] = (await answer).file_list;
    if (entry!.retcode) throw new Error(`${entry!.retcode}`);
    return entry;
  };
  const files = [{ file_id: told, pdir_key: annas.key }];
  const owner = { share_root_dir_uin: anna.cookies.get('uid')!, share_root_dir_key: annas.key };
  await expectRefusals({
    ...driveCommands(ben, annas.key, inner, told),
    list: () => bens.list(),
    'list a folder': () => bens.list(inner),
    leave: () => bens.leave(),
    rename: () => bens.rename(told, 'x'),
    remove: () => bens.remove(told),
    'copy in': () => bens.copyIn([own]),
    'copy out': () => bens.copyOut([told], ben.main),
    'copy from a drive through an own group': async () => {
      const { file_id } = await uploadFile(anna, { folder: anna.main, name: 'told.txt', content });
      await (await GroupClient.create(ben, 'x')).copyIn([file_id]);
    },
    invite: () => bens.invite(),
    'list in the drive': () => ben.call(drive.DiskDirFileInfoList, { dir_key: annas.key, load_type: 1 }),
    path: () => ben.call(harbelFileLibClient.LibDirPathGet, { dir_key: inner }),
    download: () => single(ben.call(drive.DiskFileBatchDownload, { file_list: files, download_type: 0 })),
    'download from the group': () =>
      single(ben.call(drive.ShareDirFileBatchDownload, { file_list: files, download_type: 0, owner })),
    'download as a pack': () => {
      const pdir_list = [{ pdir_key: annas.key, dir_list: [{ dir_key: inner }], file_list: files }];
      return ben.call(harbelOrdisk.DiskFilePackageDownload, { pdir_list, zip_filename: 'x' });
    },
    look: () =>
      ben.call(drive.DiskFileDocDownloadAbs, {
        file_type: 0,
        pdir_key: annas.key,
        file_id: told,
        filename: '',
        result_type: 0,
      }),
    play: async () => {
      const request = { method: 'POST', body: { file_id: told } };
      const answer = JSON.parse((await ben.ask('/api/v3/transcode/cloud_play_apply', request)).body);
      if (answer.retcode) throw new Error(`${answer.retcode}`);
    },
    'add what is there': () => ask(ben, annas.key, 'told.txt', content),
    replace: () => ask(ben, annas.key, 'told.txt', Buffer.from('other'), { file_exist_option: 1 }),
    'make a folder': () => createFolder(ben, annas.key, 'inner'),
  });
  // A hash doesn't open the content either.
  expect((await ask(ben, ben.main, 'told.txt', content)).file_exist).toBe(false);
  expect(await annas.names()).toEqual(['inner', 'told.txt']);
});

test('in a group, nobody uses the commands of a drive, and a member who ends it only leaves', async () => {
  const { anna, ben, annas, bens, inner, told } = await scene();
  await bens.join(await annas.invite());
  const dir_list = [{ dir_key: inner, pdir_key: annas.key }];
  for (const user of [anna, ben]) {
    await expectRefusals({
      ...driveCommands(user, annas.key, inner, told),
      delete: () => user.call(drive.DiskDirFileBatchDeleteEx, { dir_list, file_list: [] }),
    });
  }
  await bens.leave();
  expect(await annas.names()).toEqual(['inner', 'told.txt']);
});

test('who has left can finish nothing that was begun before', async () => {
  const { ben, annas, bens, told } = await scene();
  await bens.join(await annas.invite());
  const invitation = await bens.invite();
  const { file_list } = await ben.call(drive.DiskFileBatchDownload, {
    file_list: [{ file_id: told, pdir_key: annas.key }],
    download_type: 0,
  });
  const { download_url, cookie_name, cookie_value } = file_list[0]!;
  const download = () => ben.ask(download_url!, { headers: { cookie: `${cookie_name}=${cookie_value}` } });
  expect((await download()).body).toBe(`${content}`);

  const late = Buffer.from('late');
  const upload = new UploadClient(ben, (await ask(ben, annas.key, 'late.txt', late)).check_key!);
  const { channels } = await upload.open(late, 4);
  await upload.send(0, channels![0]!, late);
  await bens.leave();
  expect(await upload.commit()).toMatchObject({ ret: 1019 });
  expect((await download()).status).toBe(403);
  expect(await annas.for(await cloud.user()).join(invitation)).toBe(404);
  expect(await annas.names()).toEqual(['inner', 'told.txt']);
});

test('a short request can’t keep the cloud busy for hours', async () => {
  const { anna, annas } = await scene();
  const again = <Item>(item: Item) => Array<Item>(1000).fill(item);
  await annas.copyIn([], again(await createFolder(anna, anna.main, 'much')));
  expect(await annas.names()).toEqual(['much', 'inner', 'told.txt']);
  const dir = { dir_key: annas.key, get_type: 0, start: 0, count: 500, sort_field: 2 };
  const dir_list = again({ ...dir, reverse_order: false, get_abstract_url: true });
  const listing = anna.call(harbelShareDir.ShareDirAllList, {
    disk_dir_batch_list_msg_req: { pdir_key: '', dir_list },
    owner: { share_root_dir_uin: 0, share_root_dir_key: '' },
  });
  await expect(listing).rejects.toThrow('1086');
});

test('a member fills the drive of the owner with nothing that isn’t there, and not beyond its end', async () => {
  const { anna, ben, annas, bens } = await scene();
  await bens.join(await annas.invite());
  const used = async () => (await anna.call(drive.DiskUserInfoGet, {})).used_space;
  const before = await used();
  const [small, claimed] = [Buffer.from('small'), 9 * 1024 ** 3];
  const { check_key } = await ask(ben, annas.key, 'small.txt', small, { file_size: claimed });
  const upload = new UploadClient(ben, check_key!);
  const { channels } = await upload.open(small, claimed, claimed);
  await upload.send(0, channels![0]!, small);
  expect(await upload.commit()).toMatchObject({ ret: -89004 });

  const { headers } = await ben.ask(`/create?type=tdoc&pdirKey=${annas.key}`);
  await anna.control('PATCH', `accounts/${anna.cookies.get('uid')}`, { total_space: before + 10 });
  const save = async (text: string) =>
    (await ben.ask(headers.location!, { method: 'POST', body: `text=${text}` })).status;
  expect([await save('x'.repeat(10)), await save('x'.repeat(11))]).toEqual([302, 413]);
  expect(await used()).toBe(before + 10);
});
