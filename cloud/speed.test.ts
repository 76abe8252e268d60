import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { harbelOrdiskClient as drive } from '../common/wire/harbelOrdiskClient';
import { uploadFile } from './client/uploadFile';
import { startTestCloud, type TestCloud } from './testCloud';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

test('a content goes with the last file that has it, unless an older version is being downloaded', async () => {
  const user = await cloud.user();
  const put = (name: string, replaces?: true) =>
    uploadFile(user, { folder: user.main, name, content: randomBytes(10), replaces });
  const shas = async () =>
    (await user.call(drive.DiskDirFileInfoList, { dir_key: user.main, load_type: 1 })).FileItem_items;
  const isKept = (sha: string) => existsSync(path.join(cloud.folder, 'blobs', sha.slice(0, 2), sha));

  await put('replaced');
  await put('cleared');
  const before = await shas();
  const [replaced, cleared] = ['replaced', 'cleared'].map(
    name => before.find(each => each.filename === name)!,
  );
  await user.call(drive.DiskFileBatchDownload, { file_list: [replaced!, cleared!], download_type: 0 });
  await put('replaced', true);
  await user.call(drive.DiskDirFileBatchDeleteEx, { dir_list: [], file_list: [cleared!] });
  expect(isKept(cleared!.file_sha)).toBe(true);
  await user.call(drive.DiskRecycleDirFileClear, { dir_list: [], file_list: [cleared!] });
  await expect.poll(() => isKept(cleared!.file_sha)).toBe(false);
  expect(isKept(replaced!.file_sha)).toBe(true);
});

test("an account's limit holds all its uploads together, and it is told of it", async () => {
  const user = await cloud.user();
  await user.control('PATCH', `accounts/${user.cookies.get('uid')}`, { upload_speed: 100 });
  const start = performance.now();
  const [first] = await Promise.all(
    ['a', 'b'].map(name => uploadFile(user, { folder: user.main, name, content: randomBytes(30 * 1024) })),
  );
  expect(first!.upload_speed).toBe(100);
  expect(performance.now() - start).toBeGreaterThan(590);
});

test('a mirror sends parts of a large file', async () => {
  const mirror = `http://mirror-2.outside.localhost:${cloud.port}/mirror/2`;
  const reply = await cloud.client().ask(mirror, { headers: { range: 'bytes=5-1000004' } });
  expect(reply).toMatchObject({ status: 206, bytes: { length: 1_000_000 } });
  expect(reply.headers['content-range']).toBe('bytes 5-1000004/314572800');
});
