import { randomUUID } from 'node:crypto';
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import { transferTasksKey } from '../../../common/storedTransfers';
import { HashThreads } from '../../../engine';
import { EditStorage } from '../EditStorage';
import { collectEditReferences } from '../records/collectEditReferences';
import { accountFolderHash, newEditReferences } from '../records/editReferences';
import { fileVersionOf } from '../records/fileVersion';
import { ObservedTransferLists } from '../records/ObservedTransferLists';
import { writeReclaimRecord } from '../records/reclaimRecords';
import { fileKeyOf } from '../records/SnapshotRecords';
import { reclaimEditCopies } from './reclaimEditCopies';

const threads = new HashThreads();
afterAll(() => threads.end());

/** An account whose copies are all two months old. */
class Account {
  readonly userData = mkdtempSync(path.join(tmpdir(), 'reclaim-'));
  readonly storage = new EditStorage(this.userData, threads);
  readonly edits = this.storage.of('user');
  /** Rows of the transfer list. */
  readonly uploads: object[] = [];

  folder(root: string, name?: string): string {
    const folder = path.join(root, randomUUID());
    mkdirSync(folder, { recursive: true });
    if (name) writeFileSync(path.join(folder, name), 'content');
    this.age(folder);
    return folder;
  }

  /** A work copy as it came from the cloud. */
  work() {
    const { sessions } = this.edits;
    const folder = this.folder(sessions.rootDir, 'a.txt');
    const uuid = path.basename(folder);
    const file = path.join(folder, 'a.txt');
    const target = { fileId: uuid, fileName: 'a.txt', pdirKey: 'p', ppdirKey: 'pp' };
    const version = fileVersionOf(statSync(file));
    sessions.save(uuid, { ...target, localName: 'a.txt', source: 'drive' }, version);
    this.storage.workFiles.rememberDownloadedVersion(file, version);
    return { uuid, folder, file, target };
  }

  async snapshot(work = this.work()) {
    const { change } = await this.edits.backups.freeze(work.uuid, work.target);
    const folder = path.dirname(change.backupPath);
    this.age(folder);
    return { ...work, folder, file: change.backupPath, copyId: change.localCopyId };
  }

  upload(status: string, { file, copyId, target }: Awaited<ReturnType<Account['snapshot']>>, more = {}) {
    const row = { localFilePath: file, nativeEditFileId: target.fileId, nativeEditLocalCopyId: copyId };
    this.uploads.push({ id: randomUUID(), status, ...row, ...more });
  }

  age(folder: string): void {
    const then = Date.now() / 1000 - 60 * 24 * 60 * 60;
    for (const name of readdirSync(folder)) utimesSync(path.join(folder, name), then, then);
    utimesSync(folder, then, then);
  }
}

/** Makes a folder and answers it. */
type Case = (account: Account) => string | Promise<string>;

const later = () => Date.now() + 1000;

const goes: Record<string, Case> = {
  'a copy as it was downloaded, its editor closed': account => {
    const { folder, file } = account.work();
    account.storage.workFiles.markEditorExit(file);
    return folder;
  },
  'what a failed download left': account => {
    const { rootDir } = account.edits.sessions;
    const folder = account.folder(rootDir, 'a.txt');
    writeReclaimRecord(rootDir, path.basename(folder), 'a.txt');
    return folder;
  },
  'an empty work folder': account => account.folder(account.edits.sessions.rootDir),
  'a snapshot that was uploaded': async account => {
    const snapshot = await account.snapshot();
    account.edits.backups.records.removePending(fileKeyOf(snapshot.target.fileId));
    account.upload('completed', snapshot, { completedAt: later() });
    return snapshot.folder;
  },
  'a snapshot that was given up before the next save': async account => {
    const snapshot = await account.snapshot();
    await account.edits.backups.cleanup(snapshot.file, true);
    await account.snapshot(snapshot);
    return snapshot.folder;
  },
  'a snapshot that a waiting one has replaced': async account => {
    const snapshot = await account.snapshot();
    await account.snapshot(snapshot);
    return snapshot.folder;
  },
};

const stays: Record<string, Case> = {
  'a copy that an editor may still have': account => account.work().folder,
  'a copy that was edited': account => {
    const { folder, file } = account.work();
    account.storage.workFiles.markEditorExit(file);
    writeFileSync(file, 'edited');
    account.age(folder);
    return folder;
  },
  'a copy of this week': account => {
    const { folder, file } = account.work();
    account.storage.workFiles.markEditorExit(file);
    utimesSync(folder, new Date(), new Date());
    return folder;
  },
  'a copy in use': account => {
    const { folder, file } = account.work();
    account.storage.workFiles.markEditorExit(file);
    account.storage.folders.markEditFolderInUse(folder);
    return folder;
  },
  'a retired copy': account => {
    const { folder, file, target, uuid } = account.work();
    account.storage.workFiles.markEditorExit(file);
    account.edits.backups.retireTarget(target, uuid);
    return folder;
  },
  'a work file that nobody knows': account => account.folder(account.edits.sessions.rootDir, 'a.txt'),
  'a file with a second name elsewhere': account => {
    const { folder, file } = account.work();
    account.storage.workFiles.markEditorExit(file);
    linkSync(file, path.join(account.userData, 'second'));
    return folder;
  },
  'a snapshot that waits': async account => (await account.snapshot()).folder,
  'a snapshot whose upload failed': async account => {
    const snapshot = await account.snapshot();
    account.upload('failed', snapshot);
    await account.snapshot(snapshot);
    return snapshot.folder;
  },
  'a snapshot that changed after its upload': async account => {
    const snapshot = await account.snapshot();
    account.edits.backups.records.removePending(fileKeyOf(snapshot.target.fileId));
    account.upload('completed', snapshot, { completedAt: Date.now() - 60_000 });
    return snapshot.folder;
  },
  'the last edit of a copy, though it was given up': async account => {
    const { folder, file } = await account.snapshot();
    await account.edits.backups.cleanup(file, true);
    return folder;
  },
  'the snapshot of a retired copy': async account => {
    const { folder, target, uuid } = await account.snapshot();
    account.edits.backups.retireTarget(target, uuid);
    return folder;
  },
  'a snapshot that a page has had': async account => {
    const snapshot = await account.snapshot();
    await account.snapshot(snapshot);
    account.storage.folders.rememberEditPath(snapshot.file);
    return snapshot.folder;
  },
};

test('only what nobody can need is removed', async () => {
  const account = new Account();
  onTestFinished(() => rmSync(account.userData, { recursive: true }));
  const folders = new Map<string, string>();
  for (const [what, make] of Object.entries({ ...goes, ...stays })) folders.set(what, await make(account));

  const lists = { uploads: account.uploads, downloads: [], offline: [] };
  const errors: string[] = [];
  await reclaimEditCopies(account.storage, {
    uid: 'user',
    references: collectEditReferences('user', new Map([[transferTasksKey('user'), JSON.stringify(lists)]])),
    beforeRecovery: account.edits.sessions.reclaimRecords(),
    isCurrent: () => true,
    isWorkActive: () => false,
    onWorkRemoved() {},
    onError: code => errors.push(code),
  });
  const left = [...folders].filter(([, folder]) => existsSync(folder)).map(([what]) => what);
  expect(left).toEqual(Object.keys(stays));
  expect(errors).toEqual([]);
});

const row = { id: 'a', status: 'failed' };
const chunk = { uploads: [row, row], downloads: [], offline: [] };
const order = { uploads: ['a', [0, 2]], downloads: [], offline: [] };
const meta = { v: 2, ...chunk, uploads: [row], chunks: [0], order };

test.for<{ lists: string; change?: object; chunks?: Record<string, object>; error?: string }>([
  { lists: 'complete' },
  { lists: 'of a later format', change: { v: 3 }, error: 'Unknown transfer format' },
  { lists: 'without a chunk', chunks: {}, error: 'Missing transfer archive' },
  { lists: 'with a chunk of another name', chunks: { a0: chunk, a007: chunk }, error: 'Invalid archive key' },
  {
    lists: 'whose order lacks a task',
    change: { order: { ...order, uploads: [[0, 2]] } },
    error: 'Incomplete',
  },
  {
    lists: 'whose order has one too many',
    change: { order: { ...order, uploads: ['a', [0, 3]] } },
    error: 'Incomplete',
  },
  {
    lists: 'with a damaged id',
    change: { uploads: [{ ...row, nativeEditLocalCopyId: 'x' }] },
    error: 'Invalid edit snapshot ID',
  },
])('lists $lists are trusted or not', ({ change, chunks = { a0: chunk }, error }) => {
  const family = new Map([[transferTasksKey('user'), JSON.stringify({ ...meta, ...change })]]);
  for (const [name, lists] of Object.entries(chunks))
    family.set(`${transferTasksKey('user')}:${name}`, JSON.stringify(lists));
  const collect = () => collectEditReferences('user', family);
  if (error) expect(collect).toThrow(error);
  else expect(collect().work.size).toBe(0);
});

test('what pages have read or written stays, and nothing goes after a list that could not be read', () => {
  const lists = new ObservedTransferLists();
  const [copyId, sent] = [randomUUID(), randomUUID()];
  const place = (id: string) => path.join('/data/editBackup', accountFolderHash('user'), id, 'a.txt');
  const uploads = [
    { id: 'a', status: 'failed', localFilePath: place(copyId) },
    { id: 'b', status: 'canceled', localFilePath: place(sent) },
  ];
  const merged = () => {
    const references = newEditReferences();
    return { isReadable: lists.mergeObservedEditReferences('user', references), ...references };
  };
  lists.observeTransferListValue('transfer_tasks_user', undefined);
  lists.observeTransferListValue('transfer_tasks_user', JSON.stringify({ uploads }));
  lists.observeTransferListValue('transfer_tasks_user', JSON.stringify({ uploads: [] }));
  expect(merged()).toMatchObject({ isReadable: true, snapshots: new Set([copyId]) });
  lists.observeTransferListValue('transfer_tasks_user:a3', undefined);
  expect(merged()).toMatchObject({ isReadable: false });
});
