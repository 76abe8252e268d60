import { beforeEach, expect, test, vi } from 'vitest';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { createAppStore } from '../mainPage/appStore';
import { transferActions } from './transferSlice';

const now = 5000;
beforeEach(() => {
  vi.useFakeTimers({ now });
  return () => vi.useRealTimers();
});

const report = (fields: Partial<TransferTaskSnapshot>): TransferTaskSnapshot => ({
  id: 'a',
  kind: 'normal',
  direction: 'download',
  name: 'a.txt',
  totalBytes: 10,
  loadedBytes: 0,
  status: 'running',
  errorMessage: null,
  createdAt: 1,
  ...fields,
});

/** What the list holds after these reports, one after the other or in one batch. */
function listAfter(reports: Partial<TransferTaskSnapshot>[], batch = false) {
  const store = createAppStore();
  const tasks = reports.map(report);
  if (batch) store.dispatch(transferActions.tasksUpserted(tasks));
  else for (const task of tasks) store.dispatch(transferActions.taskUpserted(task));
  return store.getState().transfer.downloads;
}

const assigned = { downloadTargetAssigned: true, localFilePath: '/a', downloadCheckpointVersion: 'v1' };

test.each([
  { rule: 'a finished task is stamped', reports: [{ status: 'completed' }], holds: { completedAt: now } },
  {
    rule: 'a stamp that came along stays',
    reports: [{ status: 'completed', completedAt: 3 }, { status: 'completed' }],
    holds: { completedAt: 3 },
  },
  {
    rule: 'a task is stamped when it completes',
    reports: [{ status: 'done' }, { status: 'completed' }],
    holds: { status: 'completed', completedAt: now },
  },
  {
    rule: 'a finished task does not run again',
    reports: [{ status: 'failed', loadedBytes: 9 }, { loadedBytes: 10 }],
    holds: { status: 'failed', loadedBytes: 9 },
  },
  {
    rule: 'the first creation time holds, an error only while it is told',
    reports: [{ errorMessage: 'slow', errorCode: 7 }, { createdAt: 2 }],
    holds: { createdAt: 1, errorMessage: null, errorCode: undefined },
  },
  {
    rule: 'an assigned target stays',
    reports: [assigned, { localFilePath: '/b' }],
    holds: assigned,
  },
  {
    rule: 'a newly assigned target replaces it, and its checkpoint goes',
    reports: [assigned, { downloadTargetAssigned: true, localFilePath: '/b' }],
    holds: { downloadTargetAssigned: true, localFilePath: '/b', downloadCheckpointVersion: undefined },
  },
  {
    rule: 'the same target keeps its checkpoint',
    reports: [assigned, { downloadTargetAssigned: true, localFilePath: '/a' }],
    holds: assigned,
  },
  {
    rule: 'a native edit stays with its task',
    reports: [{ nativeEditFileId: 'f' }, { nativeEditFileId: 'g' }, {}],
    holds: { nativeEditFileId: 'f' },
  },
] as { rule: string; reports: Partial<TransferTaskSnapshot>[]; holds: object }[])('$rule', row => {
  for (const batch of [false, true]) {
    const list = listAfter(row.reports, batch);
    expect(list).toHaveLength(1);
    expect(list[0]).toEqual({ ...list[0], ...row.holds });
  }
});

test('each new upload takes one off those announced, however often it is reported', () => {
  const store = createAppStore();
  store.dispatch(transferActions.batchUploadExpected(3));
  const upload = (id: string) => report({ id, direction: 'upload' });
  store.dispatch(transferActions.tasksUpserted([upload('a'), upload('a'), report({ id: 'd' }), upload('b')]));
  store.dispatch(transferActions.taskUpserted(upload('a')));
  const { transfer } = store.getState();
  expect(transfer.uploads.map(({ id }) => id)).toEqual(['a', 'b']);
  expect(transfer.downloads.map(({ id }) => id)).toEqual(['d']);
  expect(transfer.pendingUploadCount).toBe(1);
  store.dispatch(transferActions.batchUploadExpected(-5));
  expect(store.getState().transfer.pendingUploadCount).toBe(0);
});

test('only finished downloads are put back into the queue', () => {
  const store = createAppStore();
  store.dispatch(
    transferActions.tasksUpserted([report({}), report({ id: 'b', status: 'failed', errorMessage: 'no' })]),
  );
  store.dispatch(transferActions.downloadTasksRestarted(['a', 'b']));
  expect(store.getState().transfer.downloads).toMatchObject([
    { status: 'running' },
    { status: 'queued', errorMessage: null },
  ]);
});
