import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { downloadFile } from '../../../cloud/client/downloadFile';
import { uploadFile } from '../../../cloud/client/uploadFile';
import type { Fault } from '../../../cloud/control/Faults';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { EditTarget, NativeEditChange } from '../../../common/nativeOpen';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { openTestTransferPage } from '../../../e2e/testTransferPage';
import { HashThreads } from '../../../engine';
import { type AccountEdits, EditStorage } from '../../../main/nativeOpen/EditStorage';
import { ApiError } from '../../foundation/errors';
import { NetworkService } from '../../foundation/network/NetworkService';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { transferActions } from '../transferSlice';
import { NativeEditBackupUploader } from './NativeEditBackupUploader';
import { OthersSaves } from './OthersSaves';

const threads = new HashThreads();
let cloud: TestCloud;
let page: Awaited<ReturnType<typeof openTestTransferPage>>;
let file: OpenFile;
let target: EditTarget;
let uploader: NativeEditBackupUploader;
let told: string[];
let network: NetworkService;
let othersSaves: OthersSaves;
const validateNativeEditTarget = (edited: EditTarget, copyId?: string) => othersSaves.makeWay(edited, copyId);
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud, { validateNativeEditTarget });
  const { user } = page.drive;
  await uploadFile(user, { folder: user.main, name: '信.txt', content: Buffer.from('old') });
  const [item] = await page.items();
  target = { fileId: item!.key, fileName: item!.name, pdirKey: user.main, ppdirKey: '' };
  file = new OpenFile(page.folder);
  told = [];
  network = new NetworkService();
  uploader = signIn();
});
afterEach(async () => {
  uploader.dispose();
  await page.drive.user.control('POST', 'reset');
  await page.stop();
});
afterAll(async () => {
  cloud.stop();
  await threads.end();
});

/** The host's real stores, with the file open in an editor. */
class OpenFile {
  private readonly stores: AccountEdits;
  private uuid = '';
  private readonly place = { ...target };
  private tell: (change: NativeEditChange) => void = () => {};

  constructor(folder: string) {
    this.stores = new EditStorage(folder, threads).of('7');
    this.open();
  }

  readonly group = {
    onStatus: () => () => {},
    onFileChanged: (listener: (change: NativeEditChange) => void) => {
      this.tell = listener;
      return () => {};
    },
    listPendingBackups: async () => this.stores.backups.listPendingBackups(),
    canUploadCopy: async (id: string, replaced?: string) =>
      this.stores.copies.canUploadCopy(id, () => true, replaced),
    retainPendingCopy: async (id: string) => this.stores.copies.retainPendingCopy(id, () => true),
    cleanupBackup: (file: string, keep?: boolean) => this.stores.backups.cleanup(file, keep),
    goOnBeside: async (id: string, file: Pick<EditTarget, 'fileId' | 'fileName'>, sha1: string) => {
      const take = (place: EditTarget) => void Object.assign(this.place, place);
      this.tell(await this.stores.backups.moveTo(id, file, sha1, take));
    },
  } as unknown as PlatformAdapter['nativeOpen'];

  open(): void {
    this.uuid = randomUUID();
    mkdirSync(path.dirname(this.workFile), { recursive: true });
    const copy = { ...target, localName: target.fileName, source: 'drive' } as const;
    this.stores.sessions.save(this.uuid, { ...copy, baselineSha1: shaOf('old') });
  }

  async save(content: string): Promise<string> {
    writeFileSync(this.workFile, content);
    return this.freeze();
  }

  async freeze(): Promise<string> {
    const { change } = await this.stores.backups.freeze(this.uuid, this.place);
    this.tell(change);
    return change.backupPath;
  }

  private get workFile(): string {
    return path.join(this.stores.sessions.rootDir, this.uuid, target.fileName);
  }
}

const shaOf = (content: string) => createHash('sha1').update(content).digest('hex');

function signIn(): NativeEditBackupUploader {
  const { disk, drive, instantUploads } = page;
  othersSaves = new OthersSaves({
    nativeOpen: file.group,
    findFile: edited => disk.findCloudFile(edited, { mainDirKey: drive.user.main, rootDirKey: '' }),
    listFolder: dirKey => disk.queryDirContent(dirKey),
    checkInstantUpload: request => instantUploads.checkInstantUpload(request),
    onMoved: ({ name, copy }) => told.push(`${name} -> ${copy}`),
  });
  return new NativeEditBackupUploader({
    transferService: page.transfers,
    platform: { nativeOpen: file.group },
    getUploads: () => page.store.getState().transfer.uploads,
    subscribeUploads: page.store.subscribe,
    network,
    validateNativeEditTarget,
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
const expectInCloud = (content: string) => expect.poll(inCloud).toBe(content);
const statuses = () => page.rows().map(({ status }) => status);
const uploading = '正在上传 信.txt';
const failed = '信.txt 上传失败，可在传输列表重试';
const waits = '信.txt 暂时无法上传，稍后会自动重试';

test('each save replaces the cloud file, and nothing of it stays here', async () => {
  const first = await file.save('one');
  await expectInCloud('one');
  await expect.poll(() => existsSync(first)).toBe(false);
  await file.save('two');
  await expectInCloud('two');
  expect((await page.items()).map(({ key }) => key)).toEqual([target.fileId]);
  expect(told).toEqual([uploading, uploading]);
});

test('an older save that the service takes over only after the last one does not stay', async () => {
  await uploadFile(page.drive.user, { folder: target.pdirKey, name: 'known', content: Buffer.from('one') });
  let carryOut: (() => Promise<unknown>) | undefined;
  page.drive.beforeCall = (command, send) => {
    if (command !== 'DiskFileUpload' || carryOut) return;
    carryOut = send;
    throw new ApiError({ status: 0, url: command });
  };
  await file.save('one');
  await expect.poll(statuses).toEqual(['failed']);
  await file.save('two');
  await expectInCloud('two');
  expect(JSON.stringify(await carryOut!())).toMatch('108388');
  await expectInCloud('two');
});

test('of many saves during one upload the last is sent', async () => {
  await fault({ delayMs: 300 });
  const saved: string[] = [];
  for (const content of ['a', 'b', 'c', 'd', 'e']) saved.push(await file.save(content));
  await expectInCloud('e');
  await expect.poll(() => saved.filter(existsSync)).toEqual([]);
  await expect.poll(statuses).toEqual(['completed', 'completed']);
});

test('a refused edit is told once, tried again once, and sent by its row', async () => {
  await fault(refused);
  const saved = await file.save('one');
  await expect.poll(() => told).toEqual([uploading, failed]);
  const [first] = page.rows();
  await expect.poll(() => page.rows()[0]!.id).not.toBe(first!.id);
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
  await file.save('one');
  await expect.poll(statuses).toEqual(['failed']);
  await file.save('two');
  await expectInCloud('two');
  await expect.poll(statuses).toEqual(['completed']);
});

test.each(['cancelUpload', 'removeTask'] as const)(
  '%s takes no save away, and no older one comes back',
  async end => {
    await fault({ delayMs: 2000 });
    const saved = [await file.save('one'), await file.save('two')];
    await expect.poll(statuses).toEqual(['running']);
    await page.transfers[end](page.rows()[0]!.id, 'upload');
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(saved.map(existsSync)).toEqual([true, true]);
    await fault();
    await file.save('three');
    await expectInCloud('three');
    await page.transfers.startAll('upload');
    await new Promise(resolve => setTimeout(resolve, 500));
    expect([await inCloud(), statuses()]).toEqual(['three', ['completed']]);
  },
);

test('nothing stays here of a canceled edit that its row sends, also after a restart', async () => {
  await fault({ delayMs: 2000 });
  const saved = await file.save('one');
  await expect.poll(statuses).toEqual(['running']);
  await page.transfers.cancelUpload(page.rows()[0]!.id);
  await page.transfers.retryUpload(page.rows()[0]!.id);
  await expect.poll(statuses).toEqual(['running']);
  restart();
  await fault();
  await page.transfers.retryUpload(page.rows()[0]!.id);
  await expectInCloud('one');
  await expect.poll(() => existsSync(saved)).toBe(false);
});

/** Somebody else, or the same person on another machine. Between the question and the upload may come something. */
const elsewhere = (content: string, meanwhile = async () => {}) =>
  uploadFile(
    page.drive.user,
    { folder: target.pdirKey, name: target.fileName, content: Buffer.from(content), replaces: true },
    async file => {
      const permitted = await page.drive.user.call(harbelOrdiskClient.DiskFileUpload, file);
      await meanwhile();
      return permitted;
    },
  );

/** The service gets the upload soon, and takes its time over it. */
async function saveSlowly(content: string): Promise<void> {
  const log = async () => (await page.drive.user.control('GET', 'log')) as LoggedRequest[];
  await fault({ delayMs: 6000, times: 1 });
  await file.save(content);
  await expect.poll(async () => (await log()).some(request => request.fault)).toBe(true);
}

async function allTexts(): Promise<Record<string, string>> {
  const texts: Record<string, string> = {};
  for (const { key, name } of await page.items())
    texts[name] = (await downloadFile(page.drive.user, target.pdirKey, key)).toString();
  return texts;
}

test.each<{ when: string; happens(): Promise<unknown> }>([
  { when: 'before the save', happens: () => elsewhere('theirs').then(() => file.save('mine')) },
  {
    when: 'while an earlier save was refused',
    async happens() {
      await file.save('sent');
      await expectInCloud('sent');
      await fault({ ...refused, times: 1 });
      await file.save('refused');
      await expect.poll(() => told).toContain(failed);
      await elsewhere('theirs');
      await file.save('mine');
    },
  },
  {
    when: 'while the client was killed',
    async happens() {
      uploader.dispose();
      await file.save('mine');
      await elsewhere('theirs');
      uploader = signIn();
      await uploader.recoverPendingBackups();
    },
  },
  {
    when: 'while the save waited for its turn',
    async happens() {
      await fault({ delayMs: 3000, times: 2 });
      const others = ['a', 'b'].map(name => path.join(page.folder, name));
      for (const other of others) writeFileSync(other, other);
      await page.upload(...others);
      await expect.poll(statuses).toEqual(['running', 'running']);
      await file.save('mine');
      await new Promise(resolve => setTimeout(resolve, 500));
      await elsewhere('theirs');
    },
  },
  {
    when: 'while the upload was asked for',
    async happens() {
      let theirs: Promise<unknown> | undefined;
      page.drive.beforeCall = name => name === 'DiskFileUpload' && (theirs ??= elsewhere('theirs'));
      await file.save('mine');
    },
  },
  {
    when: 'after the upload was permitted',
    async happens() {
      await elsewhere('theirs', () => saveSlowly('mine'));
    },
  },
  {
    when: 'before the save, and the answer to its copy got lost',
    async happens() {
      await elsewhere('theirs');
      await page.drive.loseAnswer('DiskFileUpload');
      await file.save('mine');
    },
  },
])('who saves after somebody else has done so $when goes on in a file beside it', async ({ happens }) => {
  await happens();
  await expect.poll(allTexts).toMatchObject({ '信.txt': 'theirs', '信(1).txt': 'mine' });
  await elsewhere('their next');
  await file.save('my next');
  await expect.poll(allTexts).toMatchObject({ '信.txt': 'their next', '信(1).txt': 'my next' });
  expect((await page.items()).filter(({ name }) => name.startsWith('信'))).toHaveLength(2);
  expect(told.filter(text => text.includes('->'))).toEqual(['信.txt -> 信(1).txt']);
});

test('without a copy of what somebody else has saved, a save waits', async () => {
  await elsewhere('theirs');
  await page.drive.refuse('DiskFileUpload', 1053);
  await file.save('mine');
  await expect.poll(() => told).toContain(waits);
  await new Promise(resolve => setTimeout(resolve, 3000));
  expect([await allTexts(), statuses()]).toEqual([{ '信.txt': 'theirs' }, ['failed']]);
  await fault();
  await expect.poll(allTexts).toEqual({ '信.txt': 'theirs', '信(1).txt': 'mine' });
});

test('an edit that was saved without a network goes up as soon as it is back', async () => {
  const offline = [{ match: { path: '/' }, drop: true }];
  await page.drive.user.control('PUT', 'faults', offline);
  uploader.dispose();
  await file.save('one');
  uploader = signIn();
  await uploader.recoverPendingBackups();
  await expect.poll(() => told).toEqual([uploading, waits]);
  await file.save('two');
  // Until then, its row rests.
  const [row] = page.rows();
  await new Promise(resolve => setTimeout(resolve, 7000));
  expect([page.rows()[0]!.id, told]).toEqual([row!.id, [uploading, waits]]);
  network.updateStatus('offline');
  await fault();
  network.updateStatus('online');
  await expect.poll(inCloud, { timeout: 4000 }).toBe('two');
});

test.each<{ when: string; happens(rename: () => Promise<unknown>): Promise<unknown> }>([
  { when: 'before its save', happens: rename => rename().then(() => file.save('one')) },
  { when: 'while its save travels', happens: rename => saveSlowly('one').then(rename) },
  {
    when: 'while its upload is paused',
    async happens(rename) {
      await saveSlowly('one');
      await page.transfers.pauseAll('upload');
      await rename();
      await page.transfers.startAll('upload');
    },
  },
])('an edit whose file was renamed $when is sent nowhere and kept', async ({ happens }) => {
  const [item] = await page.items();
  await happens(() => page.disk.rename(item!, '别的.txt'));
  const kept = '云端文件已变化，请在「传输 → 上传」中定位本地编辑副本';
  await expect.poll(() => told).toEqual([uploading, kept]);
  const { id, localFilePath: saved = '' } = page.rows()[0]!;
  expect(page.transfers.edits.getNativeEditTaskCopy(id)).toMatchObject({ target });
  expect([await inCloud(), existsSync(saved), (await page.items()).length]).toEqual(['old', true, 1]);
  // It was given its name back.
  await page.disk.rename({ ...item!, name: '别的.txt' }, target.fileName);
  file.open();
  await file.save('two');
  await expectInCloud('two');
});

test.each([
  { when: 'the edit was on its way', saves: ['one'] },
  { when: 'a newer one waited behind it', saves: ['one', 'two'] },
  { when: 'the editor has saved since', saves: ['one'], later: 'two' },
])('after a restart the newest edit goes up by itself: $when', async ({ saves, later }) => {
  await fault({ delayMs: 2000 });
  for (const content of saves) await file.save(content);
  await expect.poll(statuses).toEqual(['running']);
  restart();
  if (later) {
    uploader.dispose();
    await file.save(later);
    uploader = signIn();
  }
  await fault();
  await uploader.recoverPendingBackups();
  await expectInCloud(later ?? saves.at(-1)!);
  await expect.poll(statuses).toEqual(['completed']);
});
