import { randomUUID } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type {
  NativeEditChange,
  NativeOpenStatus,
  NativeOpenTarget,
  PlacedItem,
} from '../../common/nativeOpen';
import { checkpointNames, HashThreads, partPrefix } from '../../engine';
import { FileServer, sha1Of, TestClient } from '../transfer/download/testDownloads';
import { TransferMembership } from '../transfer/TransferMembership';
import { EditStorage } from './EditStorage';
import { NativeOpenManager } from './NativeOpenManager';
import { FileWatcher } from './programs/FileWatcher';
import { NoProgram, type OpenHelper } from './programs/OpenHelper';
import { ProcessDetector } from './programs/ProcessDetector';
import { dropCopies } from './reclaim/dropCopies';
import { recoverUnsentEdits } from './UnsentEdits';

const times = { pollMs: 40, settleMs: 60, processCheckMs: 1000, lookMs: 500 };
const threads = new HashThreads();
let server: FileServer;
let userData: string;
let client: TestClient;
let host: Host;

beforeAll(async () => {
  server = await new FileServer().start();
});
afterAll(async () => {
  server.stop();
  await threads.end();
});
beforeEach(() => {
  server.letThrough(Number.POSITIVE_INFINITY);
  userData = mkdtempSync(path.join(tmpdir(), 'harbel-open-'));
  client = new TestClient(userData);
  host = new Host();
});
afterEach(async () => {
  host.manager.dispose();
  await client.quit();
  rmSync(userData, { recursive: true, force: true });
});

/** One run of the host, with an editor that only writes down what it gets. */
class Host {
  readonly opened: string[] = [];
  readonly statuses: NativeOpenStatus[] = [];
  readonly changes: NativeEditChange[] = [];
  readonly storage = new EditStorage(userData, threads);
  readonly edits = this.storage.of('7');
  readonly openHelper = {
    doOpenWait: async (file: string) => {
      this.opened.push(file);
      return { appName: 'system' };
    },
  } as OpenHelper;
  readonly manager = new NativeOpenManager({
    storage: this.storage,
    edits: this.edits,
    engines: { getDownloadService: () => client.service },
    membership: new TransferMembership(),
    openHelper: this.openHelper,
    fileWatcher: new FileWatcher(new ProcessDetector(), times),
    onStatus: status => this.statuses.push(status),
    onFileChanged: change => this.changes.push(change),
  });

  states = () => [...new Set(this.statuses.map(({ status }) => status))];
  /** Opens the file and answers the work copy that the editor got. */
  async open(target: NativeOpenTarget): Promise<string> {
    await this.manager.startOpen(target);
    return this.opened.at(-1)!;
  }
  sent = () => this.changes.map(({ backupPath }) => readFileSync(backupPath, 'utf8'));
  /** Saves in the editor and waits until a page has the edit. */
  async save(file: string, text: string): Promise<NativeEditChange> {
    writeFileSync(file, text);
    await expect.poll(() => this.sent().at(-1)).toBe(text);
    return this.changes.at(-1)!;
  }
}

let versions = 0;
/** The cloud's file with new content. */
const cloudFile = (fields: Partial<NativeOpenTarget> = {}): NativeOpenTarget => ({
  fileId: 'f',
  fileName: '文.txt',
  pdirKey: 'p',
  ppdirKey: '',
  source: 'drive',
  ...server.add(`f${versions++}`, 1000),
  ...fields,
});

const workFolders = () => readdirSync(host.edits.sessions.rootDir).filter(name => !name.startsWith('.'));

test('an opened file goes to its editor, and each save of it to a page', async () => {
  const file = await host.open(cloudFile());
  expect(path.basename(file)).toBe('文.txt');
  expect(host.states()).toEqual(['downloading', 'opening', 'watching']);
  await host.save(file, 'one');
  await host.save(file, 'two');
  writeFileSync(file, 'two');
  await wait(500);
  expect(host.sent()).toEqual(['one', 'two']);
});

test('of a file whose opening is cancelled at once nothing is fetched', async () => {
  const opening = host.manager.startOpen(cloudFile());
  host.manager.cancelOpen('f');
  await opening;
  expect(host.states()).toEqual(['cancelled']);
});

/** Editors don't hear of the client's end. */
function restart(): void {
  host.manager.dispose();
  host = new Host();
}

const outdated = '云端文件已变化，请在「传输 → 上传」中定位本地编辑副本';
const notices = () => host.statuses.flatMap(({ error }) => error ?? []);

const sending = (file: string) => host.save(file, 'edit');
const sent = async (file: string) => host.edits.backups.cleanup((await sending(file)).backupPath);
const givenUp = async (file: string) => host.edits.backups.cleanup((await sending(file)).backupPath, true);
const unseen = (file: string) => {
  host.manager.dispose();
  writeFileSync(file, 'edit');
  host = new Host();
};

test('an edit whose upload was given up is sent when it is saved again as it was', async () => {
  const file = await host.open(cloudFile());
  await givenUp(file);
  writeFileSync(file, 'edit');
  await expect.poll(() => host.sent()).toEqual(['edit', 'edit']);
});

const reopenings: {
  what: string;
  before?(file: string): unknown;
  cloud: 'same' | 'edited' | 'newer' | 'renamed';
  opens: 'the copy' | 'the cloud file';
  /** For the person to find. */
  keeps?: number;
}[] = [
  { what: 'nothing was saved', cloud: 'same', opens: 'the copy' },
  { what: 'nothing was saved', cloud: 'newer', opens: 'the cloud file' },
  { what: 'an edit is on its way', before: sending, cloud: 'newer', opens: 'the copy' },
  { what: 'an edit is on its way', before: sending, cloud: 'renamed', opens: 'the cloud file', keeps: 1 },
  { what: 'an edit was sent', before: sent, cloud: 'edited', opens: 'the copy' },
  { what: 'an edit was sent', before: sent, cloud: 'newer', opens: 'the cloud file' },
  { what: 'an upload was given up', before: givenUp, cloud: 'newer', opens: 'the copy', keeps: 1 },
  { what: 'an upload was given up', before: givenUp, cloud: 'renamed', opens: 'the cloud file', keeps: 1 },
  { what: 'an edit was never seen', before: unseen, cloud: 'newer', opens: 'the copy' },
];

test.each(
  reopenings.flatMap(row => [
    { ...row, at: 'now' },
    { ...row, at: 'after a restart' },
  ]),
)('when $what and the cloud has the $cloud file, $opens opens $at', async row => {
  const first = cloudFile();
  const file = await host.open(first);
  await row.before?.(file);
  if (row.at !== 'now') restart();
  const target = {
    same: () => first,
    edited: () => ({ ...first, fileSha1: sha1Of('edit') }),
    newer: () => cloudFile(),
    renamed: () => ({ ...first, fileName: 'new.txt' }),
  }[row.cloud]();
  expect((await host.open(target)) === file).toBe(row.opens === 'the copy');
  expect((await host.edits.copies.listRetainedCopies()).length).toBe(row.keeps ?? 0);
});

test.each<{ what: string; item: Partial<PlacedItem>; place: Partial<NativeEditChange> }>([
  { what: 'renamed', item: { name: '新.txt' }, place: { fileName: '新.txt' } },
  { what: 'moved', item: { parentKey: 'q' }, place: { pdirKey: 'q', ppdirKey: '' } },
  {
    what: 'moved with its folder',
    item: { key: 'p', isDir: true, parentKey: 'q' },
    place: { ppdirKey: 'q' },
  },
])('an open file that this client has $what gets its saves, also one that waits', async ({ item, place }) => {
  const file = await host.open(cloudFile({ ppdirKey: 'pp' }));
  const waiting = await host.save(file, 'waiting');
  const isFree = () => true;
  const items = [{ key: 'f', name: '文.txt', isDir: false, parentKey: 'p', ...item }];
  const following = host.manager.followItems(items);
  // The upload that was under way misses the file in its old place.
  expect(host.edits.copies.retainPendingCopy(waiting.localCopyId!, isFree)).toBe(false);
  await following;
  await host.save(file, 'later');
  expect(host.sent()).toEqual(['waiting', 'waiting', 'later']);
  const canGo = ({ localCopyId = '' }) => host.edits.copies.canUploadCopy(localCopyId, isFree);
  expect(canGo(waiting)).toBe(false);
  for (const change of host.changes.slice(1)) expect([change, canGo(change)]).toMatchObject([place, true]);
  restart();
  expect(host.edits.backups.listPendingBackups()).toMatchObject([place]);
});

test.each([
  { does: 'renames it', fileName: '新.txt' },
  { does: 'gives it its old name back', fileName: '文.txt' },
])('a save that did not find its file is sent when this client $does', async ({ fileName }) => {
  const file = await host.open(cloudFile());
  const { localCopyId = '' } = await host.save(file, 'early');
  expect(host.edits.copies.retainPendingCopy(localCopyId, () => true)).toBe(true);
  await host.manager.followItems([{ key: 'f', name: fileName, isDir: false, parentKey: 'p' }]);
  expect(host.sent()).toEqual(['early', 'early']);
  expect(host.changes.at(-1)).toMatchObject({ fileName, formerCopyId: localCopyId });
  expect(await host.save(file, 'later')).toMatchObject({ fileName });
});

test.each(['now', 'after a restart'])(
  'a save that stayed here can be sent again %s, beside its document when that was opened anew',
  async when => {
    const file = await host.open(cloudFile());
    const { localCopyId = '', backupPath } = await host.save(file, 'early');
    const stay = () => host.edits.copies.retainPendingCopy(localCopyId, () => true);
    expect(stay()).toBe(true);
    if (when !== 'now') restart();
    host.manager.resumeSave(localCopyId);
    expect(host.changes.at(-1)).toMatchObject({ fileId: 'f', backupPath, localCopyId });
    expect(host.edits.backups.listPendingBackups()).toMatchObject([{ backupPath }]);
    expect(stay()).toBe(true);
    host.manager.resumeSave(localCopyId);
    const later = await host.save(file, 'later');
    expect(later).toMatchObject({ fileId: 'f' });
    expect(host.edits.copies.retainPendingCopy(later.localCopyId!, () => true)).toBe(true);
    await host.open(cloudFile());
    const { length } = host.changes;
    host.manager.resumeSave(later.localCopyId!);
    await expect.poll(() => host.changes.length).toBe(length + 1);
    expect(host.sent().at(-1)).toBe('later');
    expect(host.changes.at(-1)).toMatchObject({ formerCopyId: later.localCopyId });
    expect(host.changes.at(-1)!.fileId).not.toBe('f');
  },
);

test('a file that is renamed while it is being opened gets its saves', async () => {
  server.letThrough(10);
  const opening = host.open(cloudFile());
  await expect.poll(workFolders).toHaveLength(1);
  await host.manager.followItems([{ key: 'f', name: '新.txt', isDir: false, parentKey: 'p' }]);
  server.letThrough(Number.POSITIVE_INFINITY);
  expect(await host.save(await opening, 'edit')).toMatchObject({ fileName: '新.txt' });
});

test('two copies of a document save to two files, also when one was opened while the other moved beside it', async () => {
  const file = await host.open(cloudFile());
  const { localCopyId = '' } = await host.save(file, 'mine');
  const hash = threads.hashFile.bind(threads);
  let goOn = () => {};
  const opened = new Promise<void>(resolve => {
    goOn = resolve;
  });
  vi.spyOn(threads, 'hashFile').mockImplementationOnce((...args) => opened.then(() => hash(...args)));
  const beside = { fileId: 'n', fileName: '文(1).txt' };
  const moving = host.manager.goOnBeside(localCopyId, { ...beside, fileSha1: sha1Of('theirs') });
  const again = await host.open(cloudFile());
  goOn();
  await moving;
  expect(await host.save(again, 'newest')).toMatchObject({ fileId: 'f' });
  expect(await host.save(file, 'mine again')).toMatchObject(beside);
});

test('a save continues the cloud file as it was last seen here, and its turns go up', async () => {
  const target = cloudFile({ fileVersion: 3 });
  const file = await host.open(target);
  const asked = async (text: string) => {
    const { localCopyId = '' } = await host.save(file, text);
    const question = host.edits.copies.nextTurn(localCopyId);
    host.edits.copies.noteSent(localCopyId, question.fileVersion! + 1);
    return question;
  };
  const questions = [await asked('one'), await asked('two')];
  // Others have saved meanwhile, and then put this back.
  expect(await host.open({ ...target, fileSha1: sha1Of('two'), fileVersion: 8 })).toBe(file);
  restart();
  host.manager.restoreActiveWatches();
  questions.push(await asked('three'));
  expect(questions.map(({ fileVersion }) => fileVersion)).toEqual([3, 4, 8]);
  const [first, second, third] = questions.map(({ turn }) => turn);
  expect([second!.id, third!.id]).toEqual([first!.id, first!.id]);
  expect([first!.at < second!.at, second!.at < third!.at]).toEqual([true, true]);
});

test('an edit whose client was killed while it moved to a file beside goes there', async () => {
  const file = await host.open(cloudFile());
  await host.save(file, 'mine');
  const beside = { fileId: 'n', fileName: '文(1).txt' };
  host.edits.sessions.moveTo(path.basename(path.dirname(file)), { ...beside, fileSha1: sha1Of('theirs') });
  restart();
  expect(await recoverUnsentEdits(host.edits, () => false)).toBe(1);
  expect(host.edits.backups.listPendingBackups()).toContainEqual(expect.objectContaining(beside));
});

test.each([
  { key: 'f', stays: 0 },
  { key: 'folder', stays: 0 },
  { key: 'f', before: sent, stays: 0 },
  { key: 'f', before: unseen, stays: 1 },
  { key: 'another', stays: 1 },
])('of a file that was moved into the safe box no copy stays but one with an edit', async row => {
  const file = await host.open(cloudFile({ pdirKey: 'p', ppdirKey: 'folder' }));
  await row.before?.(file);
  await dropCopies([row.key], host);
  expect([workFolders().length, host.edits.sessions.listRecords().length]).toEqual([row.stays, row.stays]);
});

test.each([
  { what: 'an old version', isRestarted: false },
  { what: 'an old version of the last run', isRestarted: true },
])('what is saved in the window of $what goes to a file beside', async ({ isRestarted }) => {
  const old = await host.open(cloudFile());
  const current = await host.open(cloudFile());
  if (isRestarted) {
    restart();
    host.manager.restoreActiveWatches();
  }
  const { localCopyId = '', fileName, fileId } = await host.save(old, 'late');
  expect([fileName, fileId === 'f']).toEqual(['文.txt', false]);
  expect(host.edits.copies.nextTurn(localCopyId)).toMatchObject({ besideOf: 'f' });
  expect(await host.save(current, 'in time')).toMatchObject({ fileId: 'f' });
  const beside = { fileId: 'n', fileName: '文(1).txt' };
  await host.manager.goOnBeside(localCopyId, { ...beside, fileSha1: sha1Of('theirs') });
  expect(await host.save(old, 'later')).toMatchObject(beside);
  expect(host.edits.copies.nextTurn(host.changes.at(-1)!.localCopyId!).besideOf).toBe(undefined);
});

test('a save after one that did not find its file is sent again: the file may be back', async () => {
  const file = await host.open(cloudFile());
  const { localCopyId = '' } = await host.save(file, 'early');
  expect(host.edits.copies.retainPendingCopy(localCopyId, () => true)).toBe(true);
  writeFileSync(file, 'early');
  await wait(500);
  expect(await host.save(file, 'later')).toMatchObject({ fileId: 'f', fileName: '文.txt' });
  expect([host.sent(), notices()]).toEqual([['early', 'later'], []]);
});

test('quick saves after one that did not find its file go to that file, not beside it', async () => {
  const file = await host.open(cloudFile());
  const { localCopyId = '' } = await host.save(file, 'early');
  expect(host.edits.copies.retainPendingCopy(localCopyId, () => true)).toBe(true);
  restart();
  const hash = threads.hashFile.bind(threads);
  let goOn = () => {};
  const read = new Promise<void>(resolve => {
    goOn = resolve;
  });
  const hashing = vi.spyOn(threads, 'hashFile');
  for (const _ of [1, 2]) hashing.mockImplementationOnce((...args) => read.then(() => hash(...args)));
  for (const text of ['one', 'second']) {
    const { length } = hashing.mock.calls;
    writeFileSync(file, text);
    await expect.poll(() => hashing.mock.calls.length).toBeGreaterThan(length);
  }
  goOn();
  await expect.poll(() => host.sent().at(-1)).toBe('second');
  expect(host.changes.at(-1)).toMatchObject({ fileId: 'f' });
});

test('while a newer version is fetched, a save in the old window waits, and then goes beside it', async () => {
  const old = await host.open(cloudFile());
  const { localCopyId = '' } = await host.save(old, 'early');
  expect(host.edits.copies.retainPendingCopy(localCopyId, () => true)).toBe(true);
  server.letThrough(10);
  const opening = host.open(cloudFile());
  await expect.poll(workFolders).toHaveLength(2);
  writeFileSync(old, 'late');
  await wait(500);
  server.letThrough(Number.POSITIVE_INFINITY);
  const current = await opening;
  await expect.poll(() => host.sent().at(-1)).toBe('late');
  expect(host.changes.at(-1)!.fileId).not.toBe('f');
  expect(await host.save(current, 'in time')).toMatchObject({ fileId: 'f' });
});

test('each save of a file that was opened under its new name is kept and told once', async () => {
  const file = await host.open(cloudFile());
  await host.open(cloudFile({ fileName: '新.txt' }));
  const { length } = host.sent();
  const save = async (text: string, told: string[]) => {
    writeFileSync(file, text);
    await expect.poll(notices).toEqual(told);
    const [kept] = await host.edits.copies.listRetainedCopies();
    expect(await host.edits.copies.resolveRetainedCopy(kept!.id)).toBe(file);
  };
  await save('one', [outdated]);
  for (const name of [file, path.join(path.dirname(file), '.~lock.文.txt#')]) writeFileSync(name, 'one');
  await wait(500);
  await save('two', [outdated, outdated]);
  expect(host.sent()).toHaveLength(length);
  host.manager.dispose();
  writeFileSync(file, 'saved while nobody looked');
  host = new Host();
  await expect.poll(notices).toEqual([outdated]);
  restart();
  await save('three', [outdated]);
});

test('an edit that waits is told when its file is opened under its new name', async () => {
  await host.save(await host.open(cloudFile()), 'waiting');
  await host.open(cloudFile({ fileName: '新.txt' }));
  expect(notices()).toEqual([outdated]);
});

test.each(['cancel', 'sign-out', 'failure'] as const)(
  'a newer version whose download ends with a %s leaves the open copy as it was',
  async end => {
    const file = await host.open(cloudFile());
    server.letThrough(10);
    const newer = cloudFile(end === 'failure' ? { fileSha1: sha1Of('') } : {});
    const opening = host.manager.startOpen(newer);
    await expect.poll(() => workFolders().length).toBe(2);
    if (end === 'cancel') host.manager.cancelOpen('f');
    else if (end === 'sign-out') host.manager.dispose();
    else server.letThrough(Number.POSITIVE_INFINITY);
    await opening;
    expect(workFolders()).toEqual([path.basename(path.dirname(file))]);
    if (end === 'sign-out') {
      writeFileSync(file, 'later');
      host = new Host();
      expect(await recoverUnsentEdits(host.edits, fileId => host.manager.hasActiveEdit(fileId))).toBe(1);
    } else await host.save(file, 'later');
  },
);

test.each(['cancel', 'sign-out'] as const)(
  'a %s while a copy with an unsent edit is opened again leaves the edit there',
  async end => {
    const file = await host.open(cloudFile());
    await givenUp(file);
    const opening = host.manager.startOpen(cloudFile());
    if (end === 'cancel') host.manager.cancelOpen('f');
    else host.manager.dispose();
    await opening;
    expect(readFileSync(file, 'utf8')).toBe('edit');
    restart();
    expect(await host.open(cloudFile())).toBe(file);
  },
);

test('a file whose edits could not be sent is not opened', async () => {
  const { rootDir } = host.edits.sessions;
  mkdirSync(rootDir, { recursive: true });
  writeFileSync(path.join(rootDir, '.sessions'), '');
  await host.manager.startOpen(cloudFile());
  expect(host.opened).toEqual([]);
  expect(host.statuses.at(-1)).toMatchObject({
    status: 'error',
    error: expect.stringContaining('打开文件失败'),
  });
  expect(workFolders()).toEqual([]);
});

test('each click hears when no program takes a file, and the page may show it itself', async () => {
  vi.spyOn(host.openHelper, 'doOpenWait').mockRejectedValue(new NoProgram());
  const target = cloudFile();
  const clicks = [host.manager.startOpen(target), host.manager.startOpen(target)];
  for (const click of await Promise.allSettled(clicks))
    expect(click).toMatchObject({ reason: expect.any(NoProgram) });
  expect(host.statuses.at(-1)).toMatchObject({ status: 'cancelled' });
});

test('after a restart all copies are followed again, from the version that was last sent', async () => {
  const files: string[] = [];
  for (let index = 0; index < 22; index++) files.push(await host.open(cloudFile({ fileId: `f${index}` })));
  const longAgo = new Date(Date.now() - 10 * 24 * 3600 * 1000);
  utimesSync(files[0]!, longAgo, longAgo);
  host.manager.dispose();
  writeFileSync(files[3]!, 'saved while nobody looked');
  host = new Host();
  expect(host.manager.restoreActiveWatches()).toBe(22);
  await expect.poll(() => host.sent()).toEqual(['saved while nobody looked']);
  await host.save(files[0]!, 'saved later');
});

test('what an editor saves beside the document is told and kept; its lock files are not', async () => {
  const file = await host.open(cloudFile());
  await host.save(file, 'one');
  for (const name of ['副本: 1.txt', '.~lock.文.txt#', '~$文.txt', '文.txt~'])
    writeFileSync(path.join(path.dirname(file), name), name);
  await expect.poll(notices).toEqual(['以其他名称保存的文件不会上传，请在「传输 → 上传」中定位本地编辑副本']);
  const kept = await host.edits.copies.listRetainedCopies();
  expect(kept.map(({ fileName }) => fileName)).toEqual(['副本: 1.txt']);
  const found = await host.edits.copies.resolveRetainedCopy(kept[0]!.id);
  expect(readFileSync(found!, 'utf8')).toBe('副本: 1.txt');
  expect(host.sent()).toEqual(['one']);
});

test('of a download that died with the client nothing is left after the next start', async () => {
  const file = await host.open(cloudFile({ fileName: '留.hbdl' }));
  const { rootDir } = host.edits.sessions;
  const [dead, other, small] = [1, 2, 3].map(() => path.join(rootDir, randomUUID()));
  for (const folder of [dead!, other!, small!]) mkdirSync(folder);
  for (const folder of [dead!, other!])
    for (const part of Object.values(checkpointNames(path.join(folder, '文.txt')))) writeFileSync(part, '');
  writeFileSync(path.join(small!, `${partPrefix}1`), '');
  writeFileSync(path.join(other!, 'mine.txt'), '');
  restart();
  expect([dead!, small!].filter(existsSync)).toEqual([]);
  expect([other!, path.dirname(file)].flatMap(folder => readdirSync(folder))).toEqual([
    'mine.txt',
    '留.hbdl',
  ]);
});
