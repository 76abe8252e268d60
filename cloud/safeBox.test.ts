import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelSafeBox as commands } from '../common/wire/harbelSafeBox';
import { downloadFile } from './client/downloadFile';
import { SafeBoxClient } from './client/SafeBoxClient';
import { uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

const password = 'open sesame';
const content = Buffer.from('kept safe');

/** An account with a membership. */
async function member() {
  const user = await cloud.user();
  await user.ask('/vip', { method: 'POST', body: 'offer=member' });
  return user;
}

async function openBox() {
  const user = await member();
  return { user, box: await new SafeBoxClient(user).setUp(password) };
}

test('files go into the box, live there, and come out as they were', async () => {
  const { user, box } = await openBox();
  const { file_id } = await uploadFile(user, { folder: user.main, name: 'a.txt', content });
  await box.upload('a.txt', Buffer.from('other'));
  await box.moveIn([file_id]);
  expect(await box.names()).toEqual(['a.txt', 'a(1).txt']);

  const folder = await box.createFolder('f');
  expect(await box.createFolder('f')).toBe(folder);
  const inBox = { safe_token: box.token };
  await user.call(commands.SafeBoxFileRename, {
    ...inBox,
    safe_req: { pdir_key: '', file_id, filename: 'b.txt' },
  });
  await user.call(commands.SafeBoxDirFileBatchMove, {
    ...inBox,
    safe_req: {
      src_pdir_key: '',
      dst_pdir_key: folder,
      dir_list: [],
      file_list: [{ file_id }],
      file_exist_option: 2,
    },
  });
  const { address, cookie } = await box.linkTo(file_id);
  expect((await user.ask(address, { headers: { cookie } })).bytes).toEqual(content);

  await box.moveOut(user.main, [], [folder]);
  expect(await downloadFile(user, folder, file_id)).toEqual(content);
  const { safe_rsp } = await user.call(commands.SafeBoxDirFileBatchDel, {
    ...inBox,
    safe_req: {
      dir_list: [],
      file_list: [...(await box.list()).file_list, { file_id, pdir_key: folder }],
    },
  });
  expect(safe_rsp).toMatchObject({ freed_space: 5, file_list: [{ retcode: 0 }, { retcode: 1020 }] });
  expect(await box.names()).toEqual([]);
  expect((await user.call(drive.DiskUserInfoGet, {})).used_space).toBe(content.length);
});
