import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelShareDir } from '../common/wire/harbelShareDir';
import { createFolder } from './client/createFolder';
import { GroupClient } from './client/GroupClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { askToUpload, driveCommands, expectRefusals, visitCommands } from './testAttempts';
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
  const keys = { owner: annas.owner, folder: annas.key, inner, told };
  return { anna, ben, annas, bens: annas.for(ben), keys, told, own };
}

test('whoever is no member gets nothing, with the right keys and all claims', async () => {
  const { anna, ben, annas, bens, keys, told, own } = await scene();
  await expectRefusals({
    ...driveCommands(ben, keys),
    ...visitCommands(ben, keys, content),
    list: () => bens.list(),
    'list a folder': () => bens.list(keys.inner),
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
  });
  // A hash doesn't open the content either.
  expect((await askToUpload(ben, ben.main, 'told.txt', content)).file_exist).toBe(false);
  expect(await annas.names()).toEqual(['inner', 'told.txt']);
});

test('in a group, nobody uses the commands of a drive, and a member who ends it only leaves', async () => {
  const { anna, ben, annas, bens, keys } = await scene();
  await bens.join(await annas.invite());
  const dir_list = [{ dir_key: keys.inner, pdir_key: annas.key }];
  for (const user of [anna, ben]) {
    await expectRefusals({
      ...driveCommands(user, keys),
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
  const upload = new UploadClient(ben, (await askToUpload(ben, annas.key, 'late.txt', late)).check_key!);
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
  const { check_key } = await askToUpload(ben, annas.key, 'small.txt', small, { file_size: claimed });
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
