import { buffer } from 'node:stream/consumers';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import { harbelOrdiskClient as drive } from '../../common/wire/harbelOrdiskClient';
import type { CloudClient } from '../client/CloudClient';
import { downloadFile } from '../client/downloadFile';
import { uploadFile } from '../client/uploadFile';
import { startTestCloud, type TestCloud } from '../testCloud';
import { listedEntries } from './listedEntries';

let cloud: TestCloud;
let user: CloudClient & { main: string };
let target: string;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());
beforeEach(async () => {
  user = await cloud.user('new');
  target = await user.fill('/target');
});
afterEach(() => user.control('POST', 'reset'));

async function ask(operation: string, body: object, by = user) {
  const reply = await by.ask(`/api/v3/decompress${operation}`, { method: 'POST', body });
  return JSON.parse(reply.body);
}

const list = (dir_key: string) => user.call(drive.DiskDirFileInfoList, { dir_key, load_type: 1 });

/** How the service finds the content of an archive. */
async function sourceOf(name: string) {
  const { FileItem_items } = await list(await user.fill('/kinds', 0, { kinds: true }));
  const file = FileItem_items.find(({ filename }) => filename === name)!;
  const { file_list } = await user.call(drive.DiskFileBatchDownload, { file_list: [file], download_type: 0 });
  return { url: file_list[0]!.download_url, cookie_value: file_list[0]!.cookie_value };
}

/** Answers the last progress. */
async function unpack(name: string, order: object = { upload_all: true }) {
  const started = await ask('', { ...(await sourceOf(name)), parent_key: target, ...order });
  if (started.retcode) return started;
  const { decompress_task_id: task_id } = started.result.task;
  for (;;) {
    const progress = await ask('/progress', { task_id });
    if (progress.result?.status !== 1) return progress;
  }
}

/** All files below the target with their contents, as people read them. */
async function unpacked(folder = target, above = ''): Promise<Record<string, string>> {
  const { DirItem_items, FileItem_items } = await list(folder);
  const found: Record<string, string> = {};
  for (const { filename, file_id } of FileItem_items) {
    found[above + filename] = String(await downloadFile(user, folder, file_id));
  }
  for (const dir of DirItem_items)
    Object.assign(found, await unpacked(dir.dir_key, `${above + dir.dir_name}/`));
  return found;
}

const report = '报告：一月到三月，海边图书角共借出 312 本书。\n';

test.each(['旧电脑.zip', '资料.7z', '资料.rar'])(
  '%s is listed with its folders, and unpacked in part',
  async name => {
    const { result } = await ask('/list', await sourceOf(name));
    const entries = result.files.map(
      (file: { name: string; is_dir: boolean }) => file.name + (file.is_dir ? '/' : ''),
    );
    expect(entries.toSorted()).toEqual(
      [
        '报告/',
        '报告/图表/',
        '照片说明/',
        '报告/图表/借阅.csv',
        '报告/第一季度.txt',
        '照片说明/海边.txt',
        '说明.txt',
      ].toSorted(),
    );
    const order = { upload_all: false, list: ['报告/第一季度.txt'] };
    expect(await unpack(name, order)).toMatchObject({
      result: { status: 2, total_file_num: 1, succ_file_num: 1 },
    });
    await unpack(name, order);
    expect(
      await unpack(name, { upload_all: false, list: ['说明.txt', 'of another archive.txt'] }),
    ).toMatchObject({
      retcode: 1020,
    });
    expect(await unpacked()).toEqual({ '报告/第一季度.txt': report, '报告/第一季度(1).txt': report });
  },
);

test.each(['密码是 1234.zip', '密码是 1234.7z'])('%s opens with its password alone', async name => {
  expect(await unpack(name)).toMatchObject({ retcode: 156318 });
  expect(await unpack(name, { upload_all: true, password: '4321' })).toMatchObject({ retcode: 156336 });
  expect(await unpacked()).toEqual({});
  expect(await unpack(name, { upload_all: true, password: '1234' })).toMatchObject({ result: { status: 2 } });
  expect(await unpacked()).toMatchObject({ '报告/第一季度.txt': report });
});

test('what leads out of an archive is neither listed nor unpacked', async () => {
  await unpack('通向外面.zip');
  expect(await unpacked()).toEqual({ '里面.txt': '只有我该出现\n' });
});

test('an archive that has no room leaves nothing', async () => {
  const uid = user.cookies.get('uid');
  const source = await sourceOf('资料.7z');
  await user.control('PATCH', `accounts/${uid}`, { total_space: 1 });
  expect(await ask('', { ...source, parent_key: target, upload_all: true })).toMatchObject({
    retcode: 22081,
  });
});

test('a cancelled unpacking leaves nothing, and only its own account can tell of it', async () => {
  await user.control('PUT', 'pace', { seconds: 60 });
  const started = await ask('', { ...(await sourceOf('资料.7z')), parent_key: target, upload_all: true });
  const { decompress_task_id: task_id } = started.result.task;
  expect(await ask('/cancel', { task_id }, await cloud.user('new'))).toMatchObject({ retcode: 1020 });
  expect(await ask('/progress', { task_id })).toMatchObject({ result: { status: 1 } });
  expect(await ask('/cancel', { task_id })).toMatchObject({ retcode: 0 });
  expect(await unpacked()).toEqual({});
});

test('what is unpacked stays whole when the only other file with its content is deleted meanwhile', async () => {
  const content = Buffer.from('nowhere else');
  const zip = new ZipFile();
  zip.addBuffer(content, 'a.txt');
  zip.end();
  const kinds = await user.fill('/kinds', 0, { kinds: true });
  await uploadFile(user, { folder: kinds, name: 'a.zip', content: await buffer(zip.outputStream) });
  const { file_id } = await uploadFile(user, { folder: user.main, name: 'a.txt', content });
  const order = { ...(await sourceOf('a.zip')), parent_key: target, upload_all: true };

  await user.control('PUT', 'pace', { seconds: 3 });
  const started = await ask('', order);
  const deleted = { dir_list: [], file_list: [{ file_id, pdir_key: user.main }] };
  await user.call(drive.DiskDirFileBatchDeleteEx, deleted);
  await user.call(drive.DiskRecycleDirFileClear, deleted);
  const { decompress_task_id: task_id } = started.result.task;
  await expect.poll(async () => (await ask('/progress', { task_id })).result.status).toBe(2);
  expect(await unpacked()).toEqual({ 'a.txt': 'nowhere else' });
});

test('an archive whose link has died is not opened', async () => {
  const source = await sourceOf('资料.7z');
  await user.control('POST', 'expire-links');
  expect(await ask('/list', source)).toMatchObject({ retcode: 1020 });
});

test.each([
  { name: 'a/b/c', listed: ['a/', 'a/b/', 'a/b/c'] },
  { name: './a//b', listed: ['a/', 'a/b'] },
  { name: 'a\\b', listed: ['a/', 'a/b'] },
  { name: 'a..b', listed: ['a..b'] },
  { name: 'a:b', listed: ['a:b'] },
  { name: '../a', listed: [] },
  { name: 'a/../../b', listed: [] },
  { name: 'a\\..\\..\\b', listed: [] },
  { name: '/a', listed: [] },
  { name: 'C:\\a', listed: [] },
  { name: ['a.b/c.d', 'a.b/c.d', 'a.b/c(1).d'], listed: ['a.b/', 'a.b/c.d', 'a.b/c(1).d', 'a.b/c(2).d'] },
  { name: ['a', 'a/b'], listed: ['a/', 'a/b', 'a(1)'] },
])('the entry $name is listed as $listed', ({ name, listed }) => {
  const entries = listedEntries(
    [name].flat().map(name => ({ name, isDir: false, size: 1, isEncrypted: false })),
  );
  expect(entries.map(({ path, isDir }) => path + (isDir ? '/' : ''))).toEqual(listed);
});
