import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { createFolder } from '../../../cloud/client/createFolder';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { harbelOrdiskClient as drive } from '../../../common/wire/harbelOrdiskClient';
import { hasSmallDisk, SmallDisk } from '../../../e2e/SmallDisk';
import type { Webapp } from '../cloud';
import { TestDir } from './TestDir';
import { TestTraces } from './TestTraces';

let cloud: TestCloud;
beforeAll(async () => {
  cloud = await startTestCloud();
});
afterAll(() => cloud.stop());

/** The folder of a test that nobody has made yet, in an empty drive. */
async function plannedDir() {
  const user = await cloud.user();
  const userData = mkdtempSync(path.join(tmpdir(), 'test-dir-'));
  const traces = new TestTraces(userData, 'me');
  const line = { breaksAt: '' };
  const webapp: Webapp = async (command, data) => {
    if (command.name === line.breaksAt) throw new Error('The line is broken');
    return (await user.call(command, data as never)) as never;
  };
  const parent = { dirKey: user.main, pdirKey: '', ppdirKey: '', name: '' };
  const dir = TestDir.plan({ webapp, traces }, parent, '上传测速', 0);
  const dirsIn = async (dir_key: string) =>
    (await user.call(drive.DiskDirFileInfoList, { dir_key, load_type: 1 })).DirItem_items;
  return { user, userData, line, dir, dirsIn, leftBehind: () => TestDir.leftBehind({ webapp, traces }) };
}

test.each([drive.DiskDirFileBatchDeleteEx, drive.DiskRecycleDirFileClear])(
  'what somebody has put into a folder whose removal failed stays ($name)',
  async ({ name }) => {
    const { user, line, dir, dirsIn, leftBehind } = await plannedDir();
    const { dirKey } = await dir.make();
    line.breaksAt = name;
    expect(await dir.remove()).toMatchObject({ ok: false });
    line.breaksAt = '';

    const back = { dst_pdir_key: user.main, dir_list: [{ recycle_dir_key: dirKey }], file_list: [] };
    if (name === drive.DiskRecycleDirFileClear.name)
      await user.call(drive.DiskRecycleDirFileBatchRestore, back);
    await createFolder(user, dirKey, 'mine');
    for (const left of leftBehind()) await left.remove();
    expect(await dirsIn(dirKey)).toMatchObject([{ dir_name: 'mine' }]);
  },
);

test('what somebody has put into the folder stays also when its list comes empty once and promises more', async () => {
  const { user, dir, dirsIn } = await plannedDir();
  const { dirKey } = await dir.make();
  await createFolder(user, dirKey, 'mine');
  const match = { name: drive.DiskDirFileInfoList.name, uid: user.cookies.get('uid') };
  const fields = { DirItem_items: [], finish_flag: false };
  await user.control('PUT', 'faults', [{ match, times: 1, fields }]);
  expect(await dir.remove()).toMatchObject({ ok: false });
  expect(await dirsIn(dirKey)).toMatchObject([{ dir_name: 'mine' }]);
});

test.skipIf(!hasSmallDisk)('a full disk keeps nothing in the drive, and nobody from saying so', async () => {
  const { user, userData, dir, dirsIn } = await plannedDir();
  const disk = new SmallDisk(userData, '64k');
  onTestFinished(() => disk.unmount());
  disk.fill();
  await expect(dir.makeScratch()).rejects.toThrow('ENOSPC');
  expect(await dir.remove()).toBeUndefined();

  disk.makeRoom();
  await dir.make();
  disk.fill();
  expect(await dir.remove()).toMatchObject({ ok: true });
  expect(await dirsIn(user.main)).toEqual([]);
});
