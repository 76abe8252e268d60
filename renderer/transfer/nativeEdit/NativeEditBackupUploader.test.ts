import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import type { Fault } from '../../../cloud/control/Faults';
import { downloadFile } from '../../../cloud/downloadFile';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import { uploadFile } from '../../../cloud/uploadFile';
import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import { openTestTransferPage } from '../../../e2e/testTransferPage';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { transferActions } from '../transferSlice';
import { NativeEditBackupUploader } from './NativeEditBackupUploader';

let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
let edits: SavedEdits;
let target: EditTarget;
let uploader: NativeEditBackupUploader;
let told: string[];
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud);
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: '信.txt', content: Buffer.from('old') });
  const [file] = await page.items();
  target = { fileId: file!.key, fileName: file!.name, pdirKey: user.main, ppdirKey: '' };
  edits = new SavedEdits(page.folder);
  told = [];
  uploader = signIn();
});
afterEach(async () => {
  uploader.dispose();
  await page.drive.user.control('POST', 'reset');
  await page.stop();
});
afterAll(() => cloud.stop());

/** The host's side: each save is a file of its own, and the newest one of a cloud file is pending. */
class SavedEdits {
  private readonly retained = new Set<string>();
  private pending?: NativeEditChange;
  private tell: (change: NativeEditChange) => void = () => {};

  constructor(private readonly folder: string) {}

  readonly group = {
    onStatus: () => () => {},
    onFileChanged: (listener: (change: NativeEditChange) => void) => {
      this.tell = listener;
      return () => {};
    },
    listPendingBackups: async () => (this.pending ? [this.pending] : []),
    canUploadCopy: async (id: string) => existsSync(this.folderOf(id)) && !this.retained.has(id),
    retainPendingCopy: async (id: string) => {
      if (this.pending?.localCopyId !== id) return false;
      this.retained.add(id);
      this.pending = undefined;
      return true;
    },
    cleanupBackup: async (backupPath: string, keep?: boolean) => {
      if (this.pending?.backupPath === backupPath) this.pending = undefined;
      if (!keep) rmSync(path.dirname(backupPath), { recursive: true });
    },
  } as unknown as PlatformAdapter['nativeOpen'];

  save(content: string): string {
    const localCopyId = randomUUID();
    const backupPath = path.join(this.folderOf(localCopyId), target.fileName);
    mkdirSync(path.dirname(backupPath), { recursive: true });
    writeFileSync(backupPath, content);
    this.pending = { ...target, backupPath, localCopyId };
    this.tell(this.pending);
    return backupPath;
  }

  private folderOf(copyId: string): string {
    return path.join(this.folder, 'editBackup/user', copyId);
  }
}

function signIn(): NativeEditBackupUploader {
  return new NativeEditBackupUploader({
    transferService: page.transfers,
    platform: { nativeOpen: edits.group },
    getUploads: () => page.store.getState().transfer.uploads,
    subscribeUploads: page.store.subscribe,
    validateRestoredTarget: async () => true,
    onNotify: text => told.push(text),
    onStartFailed() {},
  });
}

/** The next run of the client finds its tasks cut off. */
function restart(): void {
  uploader.dispose();
  const { uploads, downloads, offline } = page.store.getState().transfer;
  for (const { id } of uploads) void page.transfers.pause(id, 'upload');
  const cutOff = uploads.map(task =>
    task.status === 'completed' ? task : { ...task, status: 'failed' as const },
  );
  page.store.dispatch(transferActions.hydrate({ uploads: cutOff, downloads, offline }));
  uploader = signIn();
}

const fault = (what?: Fault) =>
  page.drive.user.control('PUT', 'faults', what ? [{ match: { path: '/upload/' }, ...what }] : []);
const refused = { retcode: 1053, form: 'top' } as const;

const inCloud = async () =>
  (await downloadFile(page.drive.user, target.pdirKey, target.fileId)).toString().slice(0, 20);
const expectInCloud = (content: string) => expect.poll(inCloud, { timeout: 10_000 }).toBe(content);
const statuses = () => page.rows().map(({ status }) => status);
const uploading = '正在上传 信.txt';
const failed = '信.txt 上传失败，可在传输列表重试';

test('each save replaces the cloud file, and nothing of it stays here', async () => {
  const first = edits.save('one');
  await expectInCloud('one');
  await expect.poll(() => existsSync(first)).toBe(false);
  edits.save('two');
  await expectInCloud('two');
  expect((await page.items()).map(({ key }) => key)).toEqual([target.fileId]);
  expect(told).toEqual([uploading, uploading]);
});

test('of many saves during one upload the last is sent', async () => {
  await fault({ delayMs: 1000 });
  const saved = ['a', 'b', 'c', 'd', 'e'].map(content => edits.save(content));
  await expectInCloud('e');
  await expect.poll(() => saved.filter(existsSync)).toEqual([]);
  await expect.poll(statuses).toEqual(['completed', 'completed']);
});

test('a refused edit is told once, tried again once, and sent by its row', async () => {
  await fault(refused);
  const saved = edits.save('one');
  await expect.poll(() => told, { timeout: 5000 }).toEqual([uploading, failed]);
  const [first] = page.rows();
  await expect.poll(() => page.rows()[0]!.id, { timeout: 5000 }).not.toBe(first!.id);
  await expect.poll(statuses).toEqual(['failed']);
  await new Promise(resolve => setTimeout(resolve, 3500));
  expect([statuses(), await inCloud(), existsSync(saved)]).toEqual([['failed'], 'old', true]);
  expect(told).toEqual([uploading, failed]);
  await fault();
  await page.transfers.retryUpload(page.rows()[0]!.id);
  await expectInCloud('one');
});

test('a save after a refused one is sent at once in its place', async () => {
  await fault({ ...refused, times: 1 });
  edits.save('one');
  await expect.poll(statuses, { timeout: 5000 }).toEqual(['failed']);
  edits.save('two');
  await expectInCloud('two');
  await expect.poll(statuses, { timeout: 5000 }).toEqual(['completed']);
});

test.each(['cancelUpload', 'removeTask'] as const)(
  '%s takes no save away, and no older one comes back',
  async end => {
    await fault({ delayMs: 2000 });
    const saved = [edits.save('one'), edits.save('two')];
    await expect.poll(statuses, { timeout: 5000 }).toEqual(['running']);
    await page.transfers[end](page.rows()[0]!.id, 'upload');
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(saved.map(existsSync)).toEqual([true, true]);
    await fault();
    edits.save('three');
    await expectInCloud('three');
    await page.transfers.startAll('upload');
    await new Promise(resolve => setTimeout(resolve, 500));
    expect([await inCloud(), statuses()]).toEqual(['three', ['completed']]);
  },
);

test('an edit whose file was renamed is sent nowhere and kept', async () => {
  const [file] = await page.items();
  await page.disk.rename(file!, '别的.txt');
  const saved = edits.save('one');
  const kept = '云端文件已变化，请在「传输 → 上传」中定位本地编辑副本';
  await expect.poll(() => told, { timeout: 5000 }).toEqual([uploading, kept]);
  expect([await inCloud(), existsSync(saved), (await page.items()).length]).toEqual(['old', true, 1]);
  // It was given its name back.
  await page.disk.rename({ ...file!, name: '别的.txt' }, target.fileName);
  edits.save('two');
  await expectInCloud('two');
});

test.each([
  { when: 'the edit was on its way', saves: ['one'] },
  { when: 'a newer one waited behind it', saves: ['one', 'two'] },
  { when: 'the editor has saved since', saves: ['one'], later: 'two' },
])('after a restart the newest edit goes up by itself: $when', async ({ saves, later }) => {
  await fault({ delayMs: 2000 });
  for (const content of saves) edits.save(content);
  await expect.poll(statuses, { timeout: 5000 }).toEqual(['running']);
  restart();
  if (later) {
    uploader.dispose();
    edits.save(later);
    uploader = signIn();
  }
  await fault();
  await uploader.recoverPendingBackups();
  await expectInCloud(later ?? saves.at(-1)!);
  await expect.poll(statuses, { timeout: 5000 }).toEqual(['completed']);
});
