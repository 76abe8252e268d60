import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { downloadFile } from '../../../cloud/client/downloadFile';
import { SafeBoxClient } from '../../../cloud/client/SafeBoxClient';
import { uploadFile } from '../../../cloud/client/uploadFile';
import type { Fault } from '../../../cloud/control/Faults';
import type { LoggedRequest } from '../../../cloud/control/RequestLog';
import { startTestCloud, type TestCloud } from '../../../cloud/testCloud';
import type { DiskItem } from '../../../common/diskItem';
import type { EditTarget, FileBeside, NativeEditChange } from '../../../common/nativeOpen';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { uploadPaths } from '../../../common/wire/uploadServer';
import { openTestTransferPage } from '../../../e2e/testTransferPage';
import { HashThreads } from '../../../engine';
import { type AccountEdits, EditStorage } from '../../../main/nativeOpen/EditStorage';
import { ApiError } from '../../foundation/errors';
import { NetworkService } from '../../foundation/network/NetworkService';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { EditSaves } from '../model/records';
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
const isFree = () => true;
const editSaves: EditSaves = {
  nextQuestion: (...save) => othersSaves.nextQuestion(...save),
  goOnBeside: (...save) => othersSaves.goOnBeside(...save),
  settleMoves: () => page.disk.settleMoves(),
  noteSent: (...save) => othersSaves.noteSent(...save),
};
beforeAll(async () => {
  cloud = await startTestCloud();
});
beforeEach(async () => {
  page = await openTestTransferPage(cloud, { editSaves });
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
  private formerCopyId?: string;
  private readonly place = { ...target };
  private tell: (change: NativeEditChange) => void = () => {};

  constructor(folder: string) {
    this.stores = new EditStorage(folder, threads).of('7');
    this.open(1);
  }

  readonly group = {
    onStatus: () => () => {},
    onFileChanged: (listener: (change: NativeEditChange) => void) => {
      this.tell = listener;
      return () => {};
    },
    listPendingBackups: async () => this.stores.backups.listPendingBackups(),
    canUploadCopy: async (id: string) => this.copies.canUploadCopy(id, isFree),
    nextTurn: async (id: string) =>
      this.copies.canUploadCopy(id, isFree) ? this.copies.nextTurn(id) : undefined,
    noteSent: async (id: string, version: number) => this.copies.noteSent(id, version),
    retainPendingCopy: async (id: string) => this.copies.retainPendingCopy(id, isFree),
    resumeSave: async (id: string) => this.tell(this.stores.backups.resume(id, this.uuid)),
    cleanupBackup: (file: string, keep?: boolean) => this.stores.backups.cleanup(file, keep),
    goOnBeside: async (id: string, beside: FileBeside) => {
      const take = (place: EditTarget) => void Object.assign(this.place, place);
      this.tell(await this.stores.backups.moveTo(id, beside, take));
    },
  } as unknown as PlatformAdapter['nativeOpen'];

  private get copies() {
    return this.stores.copies;
  }

  /** Older clients noted no version of the cloud file. */
  open(cloudVersion?: number): void {
    this.uuid = randomUUID();
    mkdirSync(path.dirname(this.workFile), { recursive: true });
    const copy = { ...target, localName: target.fileName, source: 'drive' } as const;
    this.stores.sessions.save(this.uuid, { ...copy, baselineSha1: shaOf('old'), cloudVersion });
  }

  /** A newer copy has taken its place, and the editor still has this one. */
  setApart(): void {
    const { uuid } = this;
    this.stores.backups.retireTarget(this.place, uuid);
    this.open(2);
    writeFileSync(this.workFile, 'theirs');
    this.uuid = uuid;
    this.formerCopyId = this.stores.sessions.read(uuid)!.retainedBackupId;
    Object.assign(this.place, this.stores.sessions.sendAgain(uuid));
  }

  /** This client hears only now that it has renamed the file itself. */
  async follow(fileName: string): Promise<void> {
    const { sessions, backups } = this.stores;
    const { uuid, place } = this;
    const { localName, retainedBackupId: formerCopyId } = sessions.read(uuid)!;
    sessions.resume(uuid);
    sessions.save(uuid, { ...Object.assign(place, { fileName }), localName });
    this.tell({ ...(await backups.freeze(uuid, place)).change, formerCopyId });
  }

  async save(content: string): Promise<string> {
    writeFileSync(this.workFile, content);
    return this.freeze();
  }

  async freeze(): Promise<string> {
    const { change } = await this.stores.backups.freeze(this.uuid, this.place);
    this.tell({ ...change, formerCopyId: this.formerCopyId });
    return change.backupPath;
  }

  private get workFile(): string {
    return path.join(this.stores.sessions.rootDir, this.uuid, target.fileName);
  }
}

const shaOf = (content: string) => createHash('sha1').update(content).digest('hex');

function signIn(): NativeEditBackupUploader {
  const { disk, drive, instantUploads } = page;
  const findFile = (edited: EditTarget) =>
    disk.findCloudFile(edited, { mainDirKey: drive.user.main, rootDirKey: '' });
  othersSaves = new OthersSaves({
    nativeOpen: file.group,
    findFile,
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
    findFile,
    onNotify: text => told.push(text),
    onStartFailed() {},
  });
}

/** After a kill, the next run of the client finds its tasks cut off. */
function restart(): void {
  uploader.dispose();
  page.restartKilled();
  uploader = signIn();
}

/** Whatever waits for another try is tried. */
function comeBack(): void {
  network.updateStatus('offline');
  network.updateStatus('online');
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

test('a save that the service gets only after later ones, also of others, does nothing', async () => {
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
  await elsewhere('theirs');
  expect(JSON.stringify(await carryOut!())).toMatch('108388');
  expect(await allTexts()).toEqual({ known: 'one', '信.txt': 'theirs' });
});

test('a kill before the client has noted that a save was sent costs nothing', async () => {
  const noteSent = vi.spyOn(file.group!, 'noteSent').mockResolvedValue();
  for (const content of ['one', 'two']) {
    await file.save(content);
    await expectInCloud(content);
  }
  expect(noteSent).toHaveBeenCalled();
  expect(await allTexts()).toEqual({ '信.txt': 'two' });
});

test('of many saves during one upload the last is sent', async () => {
  await fault({ held: true });
  const saved: string[] = [];
  for (const content of ['a', 'b', 'c', 'd', 'e']) saved.push(await file.save(content));
  await fault();
  await expectInCloud('e');
  await expect.poll(() => saved.filter(existsSync)).toEqual([]);
  await expect.poll(statuses).toEqual(['completed', 'completed']);
});

test('a save waits for none of the other uploads', async () => {
  await fault({ match: { path: uploadPaths.slice }, bytesPerSecond: 1000 });
  page.transfers.parallelism.applyUploadParallelism(10);
  const film = 'a'.repeat(300_000);
  await page.upload(...Array.from({ length: 12 }, (_, at) => page.file(`${at}.bin`, `${film}${at}`)));
  await expect.poll(() => statuses().filter(status => status === 'running')).toHaveLength(10);
  await file.save('one');
  await expectInCloud('one');
});

test('a refused edit is told once, tried again once, and sent by its row', async () => {
  await fault(refused);
  const saved = await file.save('one');
  await expect.poll(() => told).toEqual([uploading, failed]);
  const [first] = page.rows();
  comeBack();
  await expect.poll(() => page.rows()[0]!.id).not.toBe(first!.id);
  await expect.poll(statuses).toEqual(['failed']);
  comeBack();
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
    await fault({ held: true });
    const saved = [await file.save('one'), await file.save('two')];
    await expect.poll(statuses).toEqual(['running']);
    const next = () => page.transfers.edits.withNewestSave(page.rows()[0]!.id)?.filePath;
    await expect.poll(next).toBe(saved[1]);
    await page.transfers[end](page.rows()[0]!.id, 'upload');
    await expect.poll(() => file.group!.listPendingBackups()).toEqual([]);
    expect(saved.map(existsSync)).toEqual([true, true]);
    await fault();
    await file.save('three');
    await expectInCloud('three');
    await expect.poll(statuses).toEqual(['completed']);
    await page.transfers.startAll('upload');
    expect([await inCloud(), statuses()]).toEqual(['three', ['completed']]);
  },
);

test('nothing stays here of a canceled edit that its row sends, also after a restart', async () => {
  await fault({ held: true });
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

/** The service gets the upload soon, and goes on with it when the fault is taken back. */
async function saveSlowly(content: string): Promise<void> {
  const log = async () => (await page.drive.user.control('GET', 'log')) as LoggedRequest[];
  await fault({ held: true, times: 1 });
  await file.save(content);
  await expect.poll(async () => (await log()).some(request => request.fault)).toBe(true);
}

async function allTexts(): Promise<Record<string, string>> {
  const texts: Record<string, string> = {};
  for (const { key, name, isDir } of await page.items())
    if (!isDir) texts[name] = (await downloadFile(page.drive.user, target.pdirKey, key)).toString();
  return texts;
}

test.each<{ when: string; happens(): Promise<unknown> }>([
  { when: 'before the save', happens: () => elsewhere('theirs').then(() => file.save('mine')) },
  {
    when: 'before the save, and has opened what they saved',
    async happens() {
      await elsewhere('theirs');
      file.setApart();
      await file.save('mine');
    },
  },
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
      await fault();
    },
  },
  {
    when: 'by putting an earlier text back',
    async happens() {
      for (const content of ['theirs', 'sent']) {
        await file.save(content);
        await expectInCloud(content);
      }
      await elsewhere('theirs');
      await file.save('mine');
    },
  },
  {
    when: 'before the save, and a kill came when the file beside was made',
    async happens() {
      await elsewhere('theirs');
      const answer = page.drive.holdUp('DiskFileUpload', 2);
      await file.save('mine');
      await expect.poll(answer.isHeld).toBe(true);
      restart();
      await uploader.recoverPendingBackups();
    },
  },
  {
    when: 'while a client ran that noted no versions',
    async happens() {
      file.open();
      await elsewhere('theirs');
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

test('without a file beside what somebody else has saved, a save waits', async () => {
  await elsewhere('theirs');
  let asked = 0;
  page.drive.beforeCall = url => {
    if (url === 'DiskFileUpload' && ++asked === 2) throw new ApiError({ status: 0, url });
  };
  await file.save('mine');
  await expect.poll(() => told).toContain(waits);
  expect([await allTexts(), statuses()]).toEqual([{ '信.txt': 'theirs' }, ['failed']]);
  comeBack();
  await expect.poll(allTexts).toEqual({ '信.txt': 'theirs', '信(1).txt': 'mine' });
});

test.each<[string, Fault?]>([
  ['a client that noted no versions'],
  ['a service that tells none'],
  [
    'a service that lists no hashes either',
    { match: { name: 'DiskDirFileInfoList' }, fields: { file_sha: null } },
  ],
])('the saves of %s replace what came from here', async (who, what) => {
  file.open();
  page.drive.isOldService = who.includes('service');
  await fault(what);
  for (const content of ['one', 'two']) {
    await file.save(content);
    await expectInCloud(content);
  }
  await elsewhere('theirs');
  await file.save('mine');
  await expect.poll(allTexts).toEqual({ '信.txt': 'theirs', '信(1).txt': 'mine' });
});

test('where nothing tells what a document holds, its saves replace it', async () => {
  file.open();
  page.drive.isOldService = true;
  await fault({ match: { path: '/webapp/' }, fields: { file_sha: null } });
  await file.save('one');
  await expectInCloud('one');
});

test('a save whose document gets no link waits, since nobody knows whether others have saved', async () => {
  file.open();
  page.drive.isOldService = true;
  await elsewhere('theirs');
  const unlisted = { match: { name: 'DiskDirFileInfoList' }, fields: { file_sha: null } };
  const refused = { match: { name: 'DiskFileBatchDownload' }, fields: { file_list: [{ retcode: 1000 }] } };
  await page.drive.user.control('PUT', 'faults', [unlisted, refused]);
  await file.save('mine');
  await expect.poll(() => told).toContain(waits);
  await fault(unlisted);
  comeBack();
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
  const asked = page.drive.calls.length;
  comeBack();
  await expect.poll(() => page.drive.calls.length).toBeGreaterThan(asked);
  expect([page.rows()[0]!.id, told]).toEqual([row!.id, [uploading, waits]]);
  await fault();
  comeBack();
  await expectInCloud('two');
});

test.each<{ when: string; happens(rename: () => Promise<unknown>): Promise<unknown> }>([
  { when: 'before its save', happens: rename => rename().then(() => file.save('one')) },
  {
    when: 'while its save travels',
    async happens(rename) {
      await saveSlowly('one');
      await rename();
      await fault();
    },
  },
  {
    when: 'while its upload is paused',
    async happens(rename) {
      await saveSlowly('one');
      await page.transfers.pauseAll('upload');
      await rename();
      await fault();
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
  file.open(1);
  await file.save('two');
  await expectInCloud('two');
});

test.each([
  { others: 'nobody', texts: { '信.txt': 'one' } },
  { others: 'somebody', texts: { '信.txt': 'theirs', '信(1).txt': 'one' } },
])(
  'a save that stayed here is sent by its row when its document has its name back and $others else has saved',
  async ({ others, texts }) => {
    const [item] = await page.items();
    await page.disk.rename(item!, '别的.txt');
    const saved = await file.save('one');
    await expect.poll(() => told).toHaveLength(2);
    const retry = () => page.transfers.retryUpload(page.rows()[0]!.id);
    await retry();
    await expect.poll(statuses).toEqual(['failed']);
    expect(await allTexts()).toEqual({ '别的.txt': 'old' });
    await page.disk.rename({ ...item!, name: '别的.txt' }, target.fileName);
    if (others === 'somebody') await elsewhere('theirs');
    await retry();
    await expect.poll(allTexts).toEqual(texts);
    await expect.poll(statuses).toEqual(['completed']);
    await expect.poll(() => existsSync(saved)).toBe(false);
    expect(await file.group!.listPendingBackups()).toEqual([]);
    await file.save('two');
    await expect.poll(allTexts).toEqual({ ...texts, [Object.keys(texts).at(-1)!]: 'two' });
  },
);

test('a save that goes beside its document takes the row of one that stayed here', async () => {
  const [item] = await page.items();
  await page.disk.rename(item!, '别的.txt');
  await file.save('one');
  await expect.poll(() => told).toHaveLength(2);
  await page.disk.rename({ ...item!, name: '别的.txt' }, target.fileName);
  file.setApart();
  await file.save('two');
  await expect.poll(allTexts).toEqual({ '信.txt': 'old', '信(1).txt': 'two' });
  await expect.poll(statuses).toEqual(['completed']);
});

test('a save that came before the answer to its rename here leaves no failed row', async () => {
  const [item] = await page.items();
  await page.disk.rename(item!, '别的.txt');
  await file.save('one');
  await expect.poll(() => told).toHaveLength(2);
  expect(statuses()).toEqual(['failed']);
  await file.follow('别的.txt');
  await expectInCloud('one');
  await expect.poll(statuses).toEqual(['completed']);
});

test('an edit whose folder was deleted rests over restarts, and goes up by its row when the folder is back', async () => {
  const { user } = page.drive;
  const [item] = await page.items();
  target = { ...target, pdirKey: await page.drive.fill('/elsewhere', 0) };
  await page.disk.move([item!], user.main, target.pdirKey);
  file = new OpenFile(page.folder);
  uploader.dispose();
  uploader = signIn();
  await page.disk.remove(await page.items());
  await file.save('one');
  await expect.poll(() => told).toEqual([uploading, failed]);
  restart();
  const asked = page.drive.calls.length;
  await uploader.recoverPendingBackups();
  comeBack();
  expect([page.drive.calls.length, told]).toEqual([asked, [uploading, failed]]);
  const folder = { recycle_dir_key: target.pdirKey, recycle_dir_name: 'elsewhere' };
  const restored = { dir_list: [folder], dst_pdir_key: user.main };
  await user.call(harbelOrdiskClient.DiskRecycleDirFileBatchRestore, restored);
  await page.transfers.retryUpload(page.rows()[0]!.id);
  await expectInCloud('one');
});

test.each<{ what: string; go(item: DiskItem): Promise<unknown> }>([
  {
    what: 'moved',
    go: async item => page.disk.move([item], target.pdirKey, await page.drive.fill('/elsewhere', 0)),
  },
  { what: 'deleted', go: item => page.disk.remove([item]) },
  {
    what: 'locked away',
    async go({ key }) {
      const { user } = page.drive;
      await user.ask('/vip', { method: 'POST', body: 'offer=member' });
      await (await new SafeBoxClient(user).setUp('open sesame')).moveIn([key]);
    },
  },
])('nothing comes in the place of a file that is $what while its save travels', async ({ go }) => {
  const [item] = await page.items();
  await saveSlowly('one');
  await go(item!);
  await fault();
  await expect.poll(() => told).toHaveLength(2);
  expect([statuses(), await allTexts()]).toEqual([['failed'], {}]);
  expect(existsSync(page.rows()[0]!.localFilePath!)).toBe(true);
});

test.each([
  { when: 'the edit was on its way', saves: ['one'] },
  { when: 'a newer one waited behind it', saves: ['one', 'two'] },
  { when: 'the editor has saved since', saves: ['one'], later: 'two' },
])('after a restart the newest edit goes up by itself: $when', async ({ saves, later }) => {
  await fault({ held: true });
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
