import { configureStore } from '@reduxjs/toolkit';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { ResumeProgress } from '../download/ResumeProgress';
import type { TransferBatchNotice } from '../model/records';
import type { TransferParts } from '../parts';
import { transferActions, transferReducer } from '../transferSlice';
import { BatchNotices } from './BatchNotices';
import { CompletionFrames } from './CompletionFrames';

beforeEach(() => void vi.useFakeTimers({ now: 1000 }));
afterEach(() => void vi.useRealTimers());

const task = (id: string, more: Partial<TransferTaskSnapshot> = {}): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'download',
  name: id,
  totalBytes: 100,
  loadedBytes: 0,
  status: 'running',
  errorMessage: null,
  createdAt: 1,
  ...more,
});

function serviceAndStore() {
  const store = configureStore({ reducer: { transfer: transferReducer } });
  const told: TransferBatchNotice[] = [];
  const parts = {
    deps: {
      onDownloadBatchCompleted: (notice: TransferBatchNotice) => told.push(notice),
      onDownloadBatchFailed: (notice: TransferBatchNotice) => told.push(notice),
    },
    core: {
      isDisposed: false,
      rawDispatch: store.dispatch,
      dispatch: store.dispatch,
      getTransferStateView: () => store.getState().transfer,
    },
  } as unknown as TransferParts;
  parts.notices = new BatchNotices(parts);
  const frames = new CompletionFrames(parts);
  parts.frames = frames;
  const show = (snapshot: TransferTaskSnapshot) => {
    store.dispatch(transferActions.taskUpserted(snapshot));
    parts.notices.trackUpserted(snapshot);
  };
  const statuses = () => store.getState().transfer.downloads.map(({ status }) => status);
  return { parts, frames, show, statuses, told, store };
}

test('finished downloads show as done together, and go one after the other', () => {
  const { frames, show, statuses, told } = serviceAndStore();
  const ids = Array.from({ length: 30 }, (_, at) => `${at}`);
  for (const id of ids) show(task(id));
  for (const id of ids) frames.deferCompletedFrame(task(id, { status: 'completed', loadedBytes: 100 }));
  vi.advanceTimersByTime(16);
  expect(new Set(statuses())).toEqual(new Set(['done']));
  vi.advanceTimersByTime(120);
  expect(statuses().filter(status => status === 'completed')).toHaveLength(2);
  vi.advanceTimersByTime(1200);
  expect(new Set(statuses())).toEqual(new Set(['completed']));
  expect(told).toEqual([{ count: 30, fileName: '0', localFilePath: undefined }]);
});

test('whoever is told of finished downloads finds the last of them with all its bytes', () => {
  const { parts, frames, show, told, store } = serviceAndStore();
  show(task('a', { loadedBytes: 90 }));
  const end = task('a', { status: 'completed', loadedBytes: 100 });
  frames.deferCompletedFrame(end);
  parts.notices.trackUpserted(end);
  expect(told).toHaveLength(1);
  expect(store.getState().transfer.downloads).toMatchObject([{ status: 'done', loadedBytes: 100 }]);
});

test('an end that comes before its task waits for it', () => {
  const { frames, show, statuses } = serviceAndStore();
  frames.deferCompletedFrame(task('a', { status: 'completed' }));
  vi.advanceTimersByTime(16);
  expect(statuses()).toEqual([]);
  show(task('a'));
  frames.replayPendingTerminalFrame(task('a'));
  expect(statuses()).toEqual(['completed']);
});

test('a folder counts as one, and only failures without any success are told as such', () => {
  const { show, told } = serviceAndStore();
  show(task('dir', { isDir: true }));
  show(task('dir-a', { parentId: 'dir' }));
  show(task('x'));
  show(task('dir-a', { parentId: 'dir', status: 'completed' }));
  show(task('dir', { isDir: true, status: 'completed' }));
  show(task('x', { status: 'failed', errorMessage: 'no' }));
  show(task('y', { status: 'canceled' }));
  show(task('z', { status: 'failed', errorMessage: 'no' }));
  expect(told).toEqual([
    { count: 1, fileName: 'dir', localFilePath: undefined, failedCount: 1 },
    { count: 1, fileName: 'z', errorMessage: 'no' },
  ]);
});

test.for([
  { status: 'running', loadedBytes: 32, shown: 40, later: 40 },
  { status: 'running', loadedBytes: 50, shown: 50, later: 32 },
  { status: 'running', loadedBytes: 5, shown: 5, later: 32 },
  { status: 'paused', loadedBytes: 32, shown: 40, later: 40 },
  { status: 'failed', loadedBytes: 32, shown: 32, later: 32 },
] as const)('resumed from 40, a report of $loadedBytes ($status) shows $shown', example => {
  const { parts, store } = serviceAndStore();
  store.dispatch(transferActions.taskUpserted(task('a', { status: 'paused', loadedBytes: 40 })));
  const progress = new ResumeProgress(parts);
  progress.remember();
  const { status, loadedBytes, shown, later } = example;
  expect(progress.hold(task('a', { status, loadedBytes }), 20).loadedBytes).toBe(shown);
  expect(progress.hold(task('a', { loadedBytes: 32 }), 20).loadedBytes).toBe(later);
});

test('a folder that is listed anew keeps the progress that it has shown', () => {
  const { parts, store } = serviceAndStore();
  const shown = { loadedBytes: 40, totalBytes: 100 };
  store.dispatch(transferActions.taskUpserted(task('dir', { isDir: true, status: 'paused', ...shown })));
  const progress = new ResumeProgress(parts);
  progress.remember();
  const found = task('dir', { isDir: true, status: 'preparing', loadedBytes: 0, totalBytes: 10 });
  expect(progress.hold(found)).toEqual({ ...found, ...shown });
});
