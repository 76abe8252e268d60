import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { type TransferState, transferActions } from '../transferSlice';
import { emptyLists } from './records';
import { TransferPersistence } from './TransferPersistence';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const task = (
  id: string,
  status: TransferTaskStatus,
  more: Partial<TransferTaskSnapshot> = {},
): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'upload',
  name: id,
  totalBytes: 9,
  loadedBytes: 0,
  status,
  errorMessage: null,
  createdAt: 1,
  ...more,
});
const state = (lists: Partial<TransferState>): TransferState => ({
  ...emptyLists(),
  pendingUploadCount: 0,
  ...lists,
});

function storeAndPersistence({ writeMs = 0 } = {}) {
  const entries = new Map<string, string>();
  const writes: string[] = [];
  const forgotten: string[] = [];
  const persistence = new TransferPersistence(
    {
      getString: key => entries.get(key),
      setString(key, value) {
        writes.push(key);
        entries.set(key, value);
        vi.advanceTimersByTime(writeMs);
      },
      removeKey(key) {
        writes.push(`-${key}`);
        entries.delete(key);
      },
    },
    () => [],
    taskIds => forgotten.push(...taskIds),
  );
  persistence.setUid('7');
  const restore = () => {
    let lists = emptyLists();
    const result = persistence.hydrate(((action: unknown) => {
      if (transferActions.hydrate.match(action)) lists = action.payload;
      return action;
    }) as never);
    return { ...result, lists, shown: lists.uploads.map(({ id, status }) => `${id} ${status}`) };
  };
  const meta = () => JSON.parse(entries.get('transfer_tasks_7')!);
  return { entries, writes, forgotten, persistence, restore, meta };
}

test('finished tasks lie in chunks that are written once, unfinished ones beside their order', () => {
  const { persistence, meta, writes, restore } = storeAndPersistence();
  const finished = Array.from({ length: 201 }, (_, at) => task(`${at}`, 'completed', { completedAt: at }));
  const running = task('r', 'running');
  persistence.flush(state({ uploads: [...finished.slice(0, 3), running, ...finished.slice(3)] }));
  expect(meta()).toMatchObject({ v: 2, chunks: [0, 1], uploads: [{ id: 'r' }] });
  expect(meta().order.uploads).toEqual([[0, 3], 'r', [0, 197], [1, 1]]);

  writes.length = 0;
  persistence.flush(state({ uploads: [...finished, { ...running, status: 'paused' }] }));
  expect(writes).toEqual(['transfer_tasks_7']);
  // A retry leaves its chunk, which is written after the lists: a kill in between loses nothing.
  persistence.flush(state({ uploads: [...finished.slice(0, 200), task('200', 'queued')] }));
  expect(writes.slice(1)).toEqual(['transfer_tasks_7', '-transfer_tasks_7:a1']);
  expect(restore().lists.uploads).toHaveLength(201);
});

test('a new run finds each task, and why it stands still', () => {
  const { persistence, restore } = storeAndPersistence();
  const statuses: TransferTaskStatus[] = ['done', 'running', 'queued', 'paused', 'canceled', 'failed'];
  persistence.setUploadContext('running', { input: {} as never, filePath: '/a' });
  persistence.setUploadContext('done', { input: {} as never, filePath: '/b' });
  persistence.flush(state({ uploads: statuses.map(status => task(status, status)) }));
  const { shown, lists, interrupted, uploadContexts, quitRecovery } = restore();
  expect(shown).toEqual([
    'done completed',
    'running failed',
    'queued failed',
    'paused paused',
    'failed failed',
  ]);
  expect(lists.uploads.map(({ failure }) => failure?.code)).toEqual([
    undefined,
    'task/interrupted',
    'task/never-begun',
    undefined,
    undefined,
  ]);
  expect(interrupted.map(({ id }) => id)).toEqual(['running', 'queued']);
  expect([...uploadContexts.keys()]).toEqual(['running']);
  expect(quitRecovery).toBeUndefined();
});

test('what was sent of a folder is known until all of it was looked through', () => {
  const { persistence, restore } = storeAndPersistence();
  const context = (dirBatchId: string) => ({ input: {} as never, filePath: '/a', relDir: 'a', dirBatchId });
  for (const id of ['noted before', 'unread'])
    persistence.setUploadContext(id, { ...context('a'), partlyRead: true });
  for (const id of ['completed', 'canceled'] as const) persistence.setUploadContext(id, context('a'));
  persistence.setUploadContext('other', context('b'));
  const sent = [task('completed', 'completed'), task('canceled', 'canceled'), task('other', 'completed')];
  persistence.flush(state({ uploads: [...sent, task('unread', 'queued')] }));
  expect([...restore().uploadContexts.keys()]).toEqual(['unread', 'completed', 'canceled']);
  persistence.removeUploadContext('unread');
  persistence.flush(state({ uploads: sent }));
  expect(restore().uploadContexts.size).toBe(0);
});

test('what an earlier version has stored wrong is put right, and no task is dropped for it', () => {
  const { persistence, restore } = storeAndPersistence();
  const wrong = { name: 7, totalBytes: '9', errorMessage: {}, targetPath: [] } as never;
  const item = { key: 'k', name: null } as never;
  persistence.setDownloadPending('d', { taskId: 'd', item } as never);
  persistence.flush(
    state({ downloads: [task('d', 'paused', wrong)], offline: [task('o', 'completed', wrong)] }),
  );
  const { lists, downloadPendingInputs } = restore();
  const right = { name: '7', totalBytes: 0, errorMessage: null, targetPath: undefined };
  expect(lists).toMatchObject({ downloads: [{ id: 'd', ...right }], offline: [{ id: 'o', ...right }] });
  expect(downloadPendingInputs.get('d')?.item).toEqual({ key: 'k', name: '' });
});

test('an upload that an earlier version has paused may replace nothing but the file that it was permitted for', () => {
  const { persistence, restore } = storeAndPersistence();
  const context = { input: {} as never, filePath: '/a' };
  const grants = {
    replaces: { replacedId: 'k', grantedVersion: 3 },
    new: { grantedVersion: 1 },
    unasked: {},
    'without versions': { grantedVersion: 0 },
  };
  for (const [id, grant] of Object.entries(grants))
    persistence.setUploadContext(id, { ...context, ...grant });
  persistence.flush(state({ uploads: Object.keys(grants).map(id => task(id, 'paused')) }));
  expect(Object.fromEntries(restore().uploadContexts)).toEqual({
    replaces: { ...context, replacing: { key: 'k', version: 2, modifyTime: 0 } },
    new: { ...context, replacing: { key: '', modifyTime: 0 } },
    unasked: context,
    'without versions': context,
  });
});

test('a kill between two writes neither doubles a task nor drops one', () => {
  const { entries, persistence, restore } = storeAndPersistence();
  persistence.flush(state({ uploads: [task('a', 'completed'), task('b', 'running')] }));
  const old = entries.get('transfer_tasks_7')!;
  persistence.flush(
    state({ uploads: [task('a', 'completed'), task('b', 'completed'), task('c', 'completed')] }),
  );
  entries.set('transfer_tasks_7', old);
  expect(restore().shown).toEqual(['a completed', 'b completed', 'c completed']);
});

test('uploads that go on as new tasks while the list is written can be tried again after a kill', () => {
  const { persistence, restore } = storeAndPersistence();
  const context = { input: {} as never, filePath: '/a' };
  const ids = Array.from({ length: 1000 }, (_, at) => `${at}`);
  for (const id of ids) persistence.setUploadContext(id, context);
  persistence.persistOnChange(state({}), state({ uploads: ids.map(id => task(id, 'paused')) }));
  vi.advanceTimersToNextTimer();
  for (const id of ids) {
    persistence.removeUploadContext(id);
    persistence.setUploadContext(`new ${id}`, context);
  }
  vi.runAllTimers();
  const { lists, uploadContexts } = restore();
  expect([...uploadContexts.keys()]).toEqual(lists.uploads.map(({ id }) => id));
});

test('of more than a thousand finished tasks the oldest go, but none with an edited copy or beside a large folder', () => {
  const { persistence, restore } = storeAndPersistence();
  const finished = (id: string, completedAt: number) => task(id, 'completed', { completedAt });
  const edit = { ...finished('edit', 0), nativeEditFileId: 'f' };
  const old = [3, 1, 4, 2].map(at => finished(`old ${at}`, at));
  const newer = Array.from({ length: 999 }, (_, at) => finished(`${at}`, 5));
  const inFolder = Array.from({ length: 1001 }, (_, at) => ({ ...finished(`in ${at}`, 6), parentId: 'f' }));
  persistence.flush(state({ uploads: [edit, ...old, ...newer], downloads: [...newer, ...inFolder] }));
  const { uploads, downloads } = restore().lists;
  const ids = (tasks: TransferTaskSnapshot[]) => tasks.map(({ id }) => id);
  expect(ids(uploads)).toEqual(['edit', 'old 4', ...ids(newer)]);
  expect(ids(downloads)).toEqual(ids([...newer, ...inFolder.slice(1)]));
});

test('a quit hands over everything at once, and is known by its revision', () => {
  const { entries, persistence, restore, writes } = storeAndPersistence();
  const lists = state({
    uploads: [task('a', 'running'), task('b', 'queued'), task('c', 'failed')],
    downloads: [task('d', 'preparing', { direction: 'download', isDir: true })],
  });
  expect(persistence.flush(lists, { revision: 'r', commit: () => false })).toBe(false);
  const commit = (given: [string, string | null][]) => {
    for (const [key, value] of given) entries.set(key, value!);
    return given.at(-1)![0] === 'transfer_tasks_7';
  };
  expect(persistence.flush(lists, { revision: 'r', commit })).toBe(true);
  expect(writes).toEqual([]);
  expect(restore().quitRecovery).toEqual({ revision: 'r', uploadIds: ['a'], downloadIds: ['d'] });
});

test('progress alone is not written, and a burst of changes only once', () => {
  const { persistence, writes } = storeAndPersistence();
  const before = state({ uploads: [task('a', 'running')] });
  persistence.persistOnChange(before, state({ uploads: [task('a', 'running', { loadedBytes: 5 })] }));
  vi.advanceTimersByTime(6000);
  expect(writes).toEqual([]);
  persistence.persistOnChange(before, state({ uploads: [task('a', 'paused')] }));
  persistence.persistOnChange(before, state({ uploads: [task('a', 'failed')] }));
  vi.advanceTimersByTime(6000);
  expect(writes).toEqual(['transfer_tasks_7:a0', 'transfer_tasks_7']);
});

test('dropped files are written at once, and their tasks with the next changes', () => {
  const { persistence, writes } = storeAndPersistence();
  const dropped = state({ pendingUploadCount: 1 });
  persistence.persistOnChange(state({}), dropped);
  vi.advanceTimersByTime(1);
  expect(writes).toHaveLength(1);
  persistence.persistOnChange(dropped, state({ pendingUploadCount: 9, uploads: [task('a', 'queued')] }));
  vi.advanceTimersByTime(4000);
  expect(writes).toHaveLength(1);
  vi.advanceTimersByTime(2000);
  expect(writes).toHaveLength(2);
});

test('a new download is written at once, with all that has changed before, also after a write that took long', () => {
  const { persistence, writes, restore } = storeAndPersistence({ writeMs: 2000 });
  persistence.persistOnChange(state({}), state({ uploads: [task('u', 'running')] }));
  vi.advanceTimersByTime(5000);
  writes.length = 0;
  const running = state({ downloads: [task('a', 'running')] });
  persistence.persistOnChange(running, state({ downloads: [task('a', 'paused')] }));
  persistence.persistOnChange(running, state({ downloads: [task('a', 'paused'), task('b', 'queued')] }));
  vi.advanceTimersByTime(1);
  expect(restore().lists.downloads.map(({ id }) => id)).toEqual(['a', 'b']);
  vi.advanceTimersByTime(6000);
  expect(writes).toHaveLength(1);
});

test('a download that begins while a long list is written follows right after that', () => {
  const { persistence, restore } = storeAndPersistence();
  const long = Array.from({ length: 5000 }, (_, at) => task(`${at}`, 'queued'));
  const begun = (status: TransferTaskStatus) => state({ downloads: [...long, task('new', status)] });
  const lists = [state({}), state({ downloads: long }), begun('queued'), begun('running')];
  for (let at = 1; at < lists.length; at++) {
    persistence.persistOnChange(lists[at - 1]!, lists[at]!);
    vi.advanceTimersByTime(2);
  }
  vi.advanceTimersByTime(1000);
  expect(restore().lists.downloads).toHaveLength(5001);
});

test.each([
  {
    what: 'a newer upload has overtaken another',
    is: task('a', 'failed', { errorReason: 'upload_outdated' }),
  },
  { what: 'the last upload has come', is: task('a', 'completed') },
])('that $what is written at once', ({ is }) => {
  const { persistence, restore } = storeAndPersistence();
  const others = [task('b', 'completed')];
  persistence.persistOnChange(
    state({ uploads: [task('a', 'paused'), ...others] }),
    state({ uploads: [is, ...others] }),
  );
  vi.advanceTimersByTime(1);
  expect(restore().shown).toEqual([`a ${is.status}`, 'b completed']);
});

test('where the files of a folder go is written as soon as the folder is made, and once', () => {
  const { persistence, restore, entries } = storeAndPersistence();
  const dirBatchId = 'b';
  persistence.setUploadContext('a', { input: {} as never, filePath: '/a', relDir: 'trip', dirBatchId });
  persistence.persistOnChange(state({}), state({ uploads: [task('a', 'preparing')] }));
  vi.advanceTimersByTime(6000);
  persistence.setUploadFolder('trip', { pdirKey: 'k', ppdirKey: '', dirBatchId }, true);
  for (const entriesThen of [2, 1]) {
    expect(entries.size).toBe(entriesThen);
    expect(restore().uploadFolders.get('trip')?.pdirKey).toBe('k');
    vi.advanceTimersByTime(1);
  }
});

test('the host forgets a download only when the next run would not go on with it', () => {
  const { persistence, forgotten } = storeAndPersistence();
  for (const id of ['a', 'b']) persistence.setDownloadContext(id, {} as never);
  persistence.removeDownloadContext('a');
  // This write has begun before the row went.
  persistence.flush(state({ downloads: [task('a', 'failed'), task('b', 'paused')] }));
  expect(forgotten).toEqual([]);
  persistence.flush(state({ downloads: [task('b', 'paused')] }));
  expect(forgotten).toEqual(['a']);
  persistence.flush(state({ downloads: [task('b', 'canceled')] }));
  persistence.flush(state({}));
  expect(forgotten).toEqual(['a', 'b']);
});
