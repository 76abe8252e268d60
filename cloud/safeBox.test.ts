import { hash } from 'node:crypto';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { harbelSafeBox as commands } from '../common/wire/harbelSafeBox';
import type { CloudClient } from './client/CloudClient';
import { downloadFile } from './client/downloadFile';
import { SafeBoxClient } from './client/SafeBoxClient';
import { UploadClient, uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());
afterEach(() => later(0));

const password = 'open sesame';
const content = Buffer.from('kept safe');

const later = (minutes: number) => cloud.client().control('PUT', 'clock', { aheadMs: minutes * 60_000 });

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

test('tokens are renewed, and what was begun with an old one comes to its end', async () => {
  const { user, box } = await openBox();
  const first = box.token;
  await box.names();
  expect(box.token).toBe(first);
  await later(20);
  await box.names();
  expect(box.token).not.toBe(first);
  await later(45);
  box.token = first;
  const { check_key } = await box.ask({
    pdir_key: box.main,
    filename: 'late.txt',
    file_sha: hash('sha1', content),
    file_md5: '',
    file_size: content.length,
  });
  const upload = new UploadClient(user, check_key!);
  const { channels } = await upload.open(content, 99);
  await later(80);
  await expect(box.names()).rejects.toMatchObject({ code: 25707 });
  await upload.send(0, channels![0]!, content);
  expect(await upload.commit()).toMatchObject({ ret: 0 });
  await box.unlock(password);
  expect(await box.names()).toEqual(['late.txt']);
});

test('a save that is under way while its file moves in does not list it anew in the drive', async () => {
  const { user, box } = await openBox();
  const { file_id } = await uploadFile(user, { folder: user.main, name: 'a.txt', content });
  const { check_key } = await user.call(drive.DiskFileUpload, {
    pdir_key: user.main,
    filename: 'a.txt',
    file_sha: hash('sha1', 'new'),
    file_md5: '',
    file_size: 3,
    file_exist_option: 1,
  });
  const upload = new UploadClient(user, check_key!);
  const { channels } = await upload.open(Buffer.from('new'), 99);
  await upload.send(0, channels![0]!, Buffer.from('new'));
  await box.moveIn([file_id]);
  expect(await upload.commit()).toMatchObject({ ret: 108388 });
  const { FileItem_items: files } = await user.call(drive.DiskDirFileInfoList, {
    dir_key: user.main,
    load_type: 1,
    local_version: '',
    count: 10,
  });
  expect(files).toEqual([]);
});

test('an archive in the box is unpacked there, but none of the drive', async () => {
  const { user, box } = await openBox();
  const folder = await user.fill('/kinds', 0, { kinds: true, safe_box: true });
  const zip = (await box.list(folder)).file_list.find(({ filename }) => filename === '旧电脑.zip')!;
  const ask = async (operation: string, body: object) =>
    JSON.parse((await user.ask(`/api/v3/decompress${operation}`, { method: 'POST', body })).body);
  const { address: url, cookie } = await box.linkTo(zip.file_id);
  const order = { url, cookie_value: cookie.split('=')[1], parent_key: box.main, upload_all: true };
  const { decompress_task_id: task_id } = (await ask('', order)).result.task;
  await expect.poll(async () => (await ask('/progress', { task_id })).result.status).toBe(2);
  expect(await box.names()).toEqual(expect.arrayContaining(['kinds', '报告', '照片说明']));

  await box.moveOut(user.main, [zip.file_id]);
  const { file_list } = await user.call(drive.DiskFileBatchDownload, { file_list: [zip], download_type: 0 });
  const { download_url, cookie_value } = file_list[0]!;
  expect((await ask('', { ...order, url: download_url, cookie_value })).retcode).toBe(1019);
});

test('an online document in the box opens for the session that has the box open', async () => {
  const { user, box } = await openBox();
  const { file_list } = await box.list(await user.fill('/kinds', 0, { kinds: true, safe_box: true }));
  const document = file_list.find(({ filename }) => filename === '在线表格')!;
  const open = async (by: CloudClient) => (await by.call(drive.DiskValdrenDocsOpen, document)).http_open_url!;
  const elsewhere = cloud.client();
  await elsewhere.signIn(Number(user.cookies.get('uid')));
  await expect(open(elsewhere)).rejects.toMatchObject({ code: 1020 });

  const browser = cloud.client();
  const { location = '' } = (await browser.ask(await open(user))).headers;
  const save = async (page: string, text: string) => {
    const [, key = ''] = /name="key" value="([^"]+)/.exec(page) ?? [];
    const body = new URLSearchParams({ text, key }).toString();
    return browser.ask(new URL(location).pathname, { method: 'POST', body });
  };
  const { body: first } = await browser.ask(location);
  // The browser keeps the address, and the box may be locked by now.
  expect((await browser.ask(location)).status).toBe(403);
  const { headers } = await save(first, 'told');
  const { body: second } = await browser.ask(headers.location!);
  expect(second).toContain('told');
  expect((await browser.ask(headers.location!)).status).toBe(403);
  expect((await save('', 'of somebody else')).status).toBe(403);
  await user.control('PATCH', `accounts/${user.cookies.get('uid')}`, { used_space: 1e15 });
  expect((await save(second, 'no room for it')).body).toContain('no room for it');
  await later(31);
  expect((await save(second, 'late')).status).toBe(403);
});

test('the owner gets back in with answers, and every new password closes the box', async () => {
  const user = await member();
  const box = new SafeBoxClient(user);
  const answers = (first: string) => [
    { step_id: 1, ques_id: 2, answer: first },
    { step_id: 2, ques_id: 6, answer: 'two' },
  ];
  const asked = async () =>
    (await user.call(commands.SafeBoxGetSafeQuestion, { get_all_question: false })).questions;
  expect(await asked()).toEqual([]);
  await box.setUp(password, { verify_type: 1, items: answers(' one') });
  expect(await asked()).toMatchObject([{ ques_id: 2 }, { ques_id: 6 }]);

  const check = (first: string) => user.call(commands.SafeBoxVerifySafeQuestion, { items: answers(first) });
  expect(await check('none')).toMatchObject({
    is_correct: false,
    fail_retry_count: 4,
    items: [{ is_correct: false }, { is_correct: true }],
  });
  expect(await check('one ')).toMatchObject({ is_correct: true });
  const reset = async (first: string) =>
    user.call(commands.SafeBoxPasswordSet, {
      safe_key: await box.keyOf('new'),
      reset_password: true,
      safe_strategy: { verify_type: 1, items: answers(first) },
    });
  await expect(reset('none')).rejects.toMatchObject({ code: 25705 });
  await reset('one');
  await expect(box.names()).rejects.toMatchObject({ code: 25707 });
  expect(await box.unlock(password)).toBe(4);
  expect(await box.unlock('new')).toBeUndefined();
  for (const left of [2, 1, 0]) expect((await check('none')).fail_retry_count).toBe(left);
  await expect(reset('one')).rejects.toMatchObject({ code: 25706 });

  await user.call(commands.SafeBoxPasswordMod, {
    old_safe_key: await box.keyOf('new'),
    new_safe_key: await box.keyOf(password),
  });
  await expect(box.names()).rejects.toMatchObject({ code: 25707 });
});

test('the box is for members, but nobody is kept out of their own', async () => {
  const user = await cloud.user();
  const box = new SafeBoxClient(user);
  const { file_id } = await uploadFile(user, { folder: user.main, name: 'a.txt', content });
  const buy = (offer: string) => user.ask('/vip', { method: 'POST', body: `offer=${offer}` });
  await expect(box.setUp(password)).rejects.toMatchObject({ code: 25700 });
  await expect(box.moveIn([file_id])).rejects.toMatchObject({ code: 25700 });
  await buy('member');
  await expect(box.moveIn([file_id])).rejects.toMatchObject({ code: 25702 });
  await box.setUp(password);
  await box.moveIn([file_id]);
  await buy('none');
  await expect(box.upload('b.txt', content)).rejects.toMatchObject({ code: 25701 });
  await expect(box.moveIn([file_id])).rejects.toMatchObject({ code: 25701 });
  await box.unlock(password);
  await box.moveOut(user.main, [file_id]);
  expect(await downloadFile(user, user.main, file_id)).toEqual(content);
});
