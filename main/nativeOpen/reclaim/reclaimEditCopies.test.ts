/*
 * Exercises the cleanup of edit copies against real files in a temporary folder, and the reading
 * of the transfer lists that protect copies. The first test builds the folders of `goes` and
 * `stays` in one account, moves the clock sixty days on, sweeps once and compares what is left.
 * The other two check when transfer lists are accepted and that references seen once are kept.
 * `Account` supplies the steps that the cases combine, so related cases often differ in a single
 * step.
 */
import { randomUUID } from 'node:crypto';
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { transferTasksKey } from '../../../common/storedTransfers';
import { HashThreads } from '../../../engine';
import { sha1Of } from '../../transfer/download/testDownloads';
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

/** An account whose copies nobody uses for two months. */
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
    const baselineSha1 = sha1Of('content');
    // The baseline is the hash of exactly what `folder` wrote, so `isInCloud` accepts the copy
    // until a case changes its file.
    sessions.save(uuid, { ...target, localName: 'a.txt', source: 'drive', baselineSha1 }, version);
    sessions.note(uuid, { openedAt: Date.now() });
    return { uuid, folder, file, target };
  }

  /**
   * Passing an earlier result freezes the same work copy again, since `uuid` and `target` are
   * carried along. In the result, `folder` and `file` point to the snapshot and `workFolder` to
   * the work copy.
   */
  async snapshot(work = this.work()) {
    const { change } = await this.edits.backups.freeze(work.uuid, work.target);
    const folder = path.dirname(change.backupPath);
    return { ...work, workFolder: work.folder, folder, file: change.backupPath, copyId: change.localCopyId };
  }

  upload(status: string, { file, copyId, target }: Awaited<ReturnType<Account['snapshot']>>, more = {}) {
    const row = { localFilePath: file, nativeEditFileId: target.fileId, nativeEditLocalCopyId: copyId };
    this.uploads.push({ id: randomUUID(), status, ...row, ...more });
  }
}

/** Makes a folder and answers it. */
type Case = (account: Account) => string | Promise<string>;

const later = () => Date.now() + 1000;
const dayMs = 24 * 60 * 60 * 1000;
const twoMonthsOn = Date.now() + 60 * dayMs;
/**
 * Forty days from now, which is twenty days old on the moved clock: past the seven days asked of
 * work folders, but within the thirty days that count as recent use.
 */
const thisMonth = new Date(twoMonthsOn - 20 * dayMs);

const goes: Record<string, Case> = {
  'a copy as it was downloaded': account => account.work().folder,
  'a copy whose edit was sent': async account => {
    const work = account.work();
    writeFileSync(work.file, 'edited');
    // To go, the copy needs a baseline that matches 'edited' and no snapshot folder left, so the
    // case also covers what freezing and cleaning up do to the session record.
    await account.edits.backups.cleanup((await account.snapshot(work)).file);
    return work.folder;
  },
  'a retired copy': account => {
    const { folder, target, uuid } = account.work();
    account.edits.backups.retireTarget(target, uuid);
    return folder;
  },
  'what a failed download left': account => {
    const { rootDir } = account.edits.sessions;
    const folder = account.folder(rootDir, 'a.txt');
    // The record makes the difference from 'a work file that nobody knows', which has the same
    // file, no session either, and stays.
    writeReclaimRecord(rootDir, path.basename(folder), 'a.txt');
    return folder;
  },
  'an empty work folder': account => account.folder(account.edits.sessions.rootDir),
  'a snapshot that was uploaded': async account => {
    const snapshot = await account.snapshot();
    // A pending snapshot is always needed, so the entry has to go before the finished upload can
    // count.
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
    // The second snapshot becomes the pending one for this cloud file, and nothing refers to the
    // first any more.
    await account.snapshot(snapshot);
    return snapshot.folder;
  },
};

const stays: Record<string, Case> = {
  'a copy that was edited': account => {
    const { folder, file } = account.work();
    writeFileSync(file, 'edited');
    return folder;
  },
  'a retired copy that was edited since': account => {
    const { folder, file, target, uuid } = account.work();
    account.edits.backups.retireTarget(target, uuid);
    writeFileSync(file, 'edited');
    return folder;
  },
  'a copy whose edit waits': async account => (await account.snapshot()).workFolder,
  'a copy whose edit was given up': async account => {
    const { workFolder, file } = await account.snapshot();
    // With `true` the snapshot folder stays, as 'the last edit of a copy, though it was given up'
    // expects, and `isInCloud` refuses a work copy whose snapshot still exists.
    await account.edits.backups.cleanup(file, true);
    return workFolder;
  },
  'a copy that was saved this month': account => {
    const { folder, file } = account.work();
    utimesSync(file, thisMonth, thisMonth);
    return folder;
  },
  'a copy whose openings were not noted yet': account => {
    const { folder, uuid } = account.work();
    const record = path.join(account.edits.sessions.rootDir, '.sessions', `${uuid}.json`);
    // Without `openedAt`, `isUnused` takes the present time, so the copy counts as opened today.
    writeFileSync(record, readFileSync(record, 'utf8').replace('openedAt', 'formerly'));
    return folder;
  },
  'a copy in use': account => {
    const { folder } = account.work();
    account.storage.folders.markEditFolderInUse(folder);
    return folder;
  },
  'a work file that nobody knows': account => account.folder(account.edits.sessions.rootDir, 'a.txt'),
  'a file with a second name elsewhere': account => {
    const { folder, file } = account.work();
    // The link raises `nlink` to 2, and `inspectReclaimCandidate` accepts only 1.
    linkSync(file, path.join(account.userData, 'second'));
    return folder;
  },
  'a snapshot that waits': async account => (await account.snapshot()).folder,
  'a snapshot whose upload failed': async account => {
    const snapshot = await account.snapshot();
    // Apart from this row the case equals 'a snapshot that a waiting one has replaced', so the
    // failed upload is what keeps the snapshot.
    account.upload('failed', snapshot);
    await account.snapshot(snapshot);
    return snapshot.folder;
  },
  'a snapshot that changed after its upload': async account => {
    const snapshot = await account.snapshot();
    account.edits.backups.records.removePending(fileKeyOf(snapshot.target.fileId));
    // Completed a minute before the snapshot was made, where the case that goes has a second
    // after. The finished upload can't have held this file as it is now.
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
  // Only `Date` is faked, so the pauses of the sweep still run. File times come from the real
  // clock and therefore look sixty days old.
  vi.useFakeTimers({ toFake: ['Date'], now: twoMonthsOn });
  onTestFinished(() => void vi.useRealTimers());
  // Nobody has opened more than these since.
  const lastUsed = Array.from({ length: 20 }, () => account.work().folder);

  const lists = { uploads: account.uploads, downloads: [], offline: [] };
  const errors: string[] = [];
  await reclaimEditCopies(account.storage, {
    uid: 'user',
    references: collectEditReferences('user', new Map([[transferTasksKey('user'), JSON.stringify(lists)]])),
    beforeRecovery: account.edits.sessions.reclaimRecords(),
    isCurrent: () => true,
    isMoving: () => false,
    onWorkRemoved() {},
    onError: code => errors.push(code),
  });
  const left = [...folders].filter(([, folder]) => existsSync(folder)).map(([what]) => what);
  // Order counts here: the folders were made in the order of the keys, and the map keeps it. One
  // comparison catches both a copy left behind and one removed wrongly.
  expect(left).toEqual(Object.keys(stays));
  // These twenty fill all of `keptCopies`, so no older case survives just by being among the last
  // used.
  expect(lastUsed.every(folder => existsSync(folder))).toBe(true);
  // A folder that fails with an error stays as well, so without this check a case of `stays` could
  // pass for the wrong reason.
  expect(errors).toEqual([]);
});

const row = { id: 'a', status: 'failed' };
const chunk = { uploads: [row, row], downloads: [], offline: [] };
/**
 * Accounts for three uploads: 'a' names the row in `meta`, and [0, 2] takes two rows from chunk 0.
 * Hence [[0, 2]] is one short and [0, 3] one too many.
 */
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
  // `change` replaces whole top-level keys, which is why the cases spread `order` or `row`
  // themselves.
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
  // The rows carry no copy id of their own, so it has to be found from this path, under the hash
  // of the same account.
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
  // The later empty list doesn't erase the failed upload, and the canceled one isn't kept.
  expect(merged()).toMatchObject({ isReadable: true, snapshots: new Set([copyId]) });
  // A missing chunk makes the lists unreadable, though a missing main list at the start did not.
  lists.observeTransferListValue('transfer_tasks_user:a3', undefined);
  expect(merged()).toMatchObject({ isReadable: false });
});
