import { configureStore } from '@reduxjs/toolkit';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { AppState } from '../../foundation/store/appState';
import { ResumeProgress } from '../download/ResumeProgress';
import { TaskTree } from '../download/TaskTree';
import type { TransferBatchNotice } from '../model/records';
import { transferActions, transferReducer } from '../transferSlice';
import { UploadContexts } from '../upload/UploadContexts';
import { BatchNotices } from './BatchNotices';
import { CompletionFrames } from './CompletionFrames';
import { joinTransfers } from './joinTransfers';
import { TransferCore } from './TransferCore';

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

const nothing = () => {};
const stored = { setUploadContext: nothing, removeUploadContext: nothing };

function serviceAndStore() {
  const store = configureStore({ reducer: { transfer: transferReducer } });
  const told: TransferBatchNotice[] = [];
  const core = new TransferCore({
    platform: { progressBus: { subscribeBatch: () => () => {} } } as unknown as PlatformAdapter,
    dispatch: store.dispatch,
    getState: () => store.getState() as AppState,
  });
  const listeners = {
    onDownloadBatchCompleted: (notice: TransferBatchNotice) => told.push(notice),
    onDownloadBatchFailed: (notice: TransferBatchNotice) => told.push(notice),
    onUploadBatchCompleted: (notice: TransferBatchNotice) => told.push(notice),
    onUploadBatchFailed: (notice: TransferBatchNotice) => told.push(notice),
  };
  const uploadContexts = new UploadContexts(stored);
  const ofNotices = { core, frames: new CompletionFrames(core), scheduled: new TaskTree(), uploadContexts };
  new BatchNotices({ ...ofNotices, listeners });
  const show = (snapshot: TransferTaskSnapshot) => core.dispatch(transferActions.taskUpserted(snapshot));
  const statuses = () => store.getState().transfer.downloads.map(({ status }) => status);
  return { core, show, statuses, told, uploadContexts };
}

test('finished downloads show as done together, and go one after the other', () => {
  const { show, statuses, told } = serviceAndStore();
  const ids = Array.from({ length: 30 }, (_, at) => `${at}`);
  for (const id of ids) show(task(id));
  for (const id of ids) show(task(id, { status: 'completed', loadedBytes: 100 }));
  vi.advanceTimersByTime(16);
  expect(new Set(statuses())).toEqual(new Set(['done']));
  vi.advanceTimersByTime(120);
  expect(statuses().filter(status => status === 'completed')).toHaveLength(2);
  vi.advanceTimersByTime(1200);
  expect(new Set(statuses())).toEqual(new Set(['completed']));
  expect(told).toEqual([{ count: 30, fileName: '0', localFilePath: undefined }]);
});

test('whoever is told of finished downloads finds the last of them with all its bytes', () => {
  const { core, show, told } = serviceAndStore();
  show(task('a', { loadedBytes: 90 }));
  show(task('a', { status: 'completed', loadedBytes: 100 }));
  expect(told).toHaveLength(1);
  expect(core.getTransferStateView()?.downloads).toMatchObject([{ status: 'done', loadedBytes: 100 }]);
});

test('an end that comes before its task waits for it', () => {
  const { show, statuses } = serviceAndStore();
  show(task('a', { status: 'completed' }));
  vi.advanceTimersByTime(16);
  expect(statuses()).toEqual([]);
  show(task('a'));
  vi.advanceTimersByTime(16);
  expect(statuses()).toEqual(['done']);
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

test.each([
  { relDirs: ['', ''], notice: { fileName: '0' } },
  { relDirs: ['photos', 'photos/May'], notice: { fileName: 'photos', isFolder: true } },
  { relDirs: ['photos', ''], notice: { fileName: 'photos' } },
])('uploads that fail together from $relDirs are told once, with the name of what was chosen', example => {
  const { core, told, uploadContexts } = serviceAndStore();
  const failed = example.relDirs.map((relDir, at) => {
    const id = `${at}`;
    uploadContexts.keep(id, { input: { pdirKey: '', ppdirKey: '', targetPath: '' }, filePath: '', relDir });
    return task(id, { direction: 'upload', status: 'failed' });
  });
  core.dispatch(transferActions.tasksUpserted(failed));
  expect(told).toEqual([{ count: 2, ...example.notice }]);
});

test.for([
  { status: 'running', loadedBytes: 32, shown: 40, later: 40 },
  { status: 'running', loadedBytes: 50, shown: 50, later: 32 },
  { status: 'running', loadedBytes: 5, shown: 5, later: 32 },
  { status: 'paused', loadedBytes: 32, shown: 40, later: 40 },
  { status: 'failed', loadedBytes: 32, shown: 32, later: 32 },
] as const)('resumed from 40, a report of $loadedBytes ($status) shows $shown', example => {
  const { core, show } = serviceAndStore();
  show(task('a', { status: 'paused', loadedBytes: 40 }));
  const progress = new ResumeProgress(core);
  progress.remember();
  const { status, loadedBytes, shown, later } = example;
  expect(progress.hold(task('a', { status, loadedBytes }), 20).loadedBytes).toBe(shown);
  expect(progress.hold(task('a', { loadedBytes: 32 }), 20).loadedBytes).toBe(later);
});

test('a folder that is listed anew keeps the progress that it has shown', () => {
  const { core, show } = serviceAndStore();
  const shown = { loadedBytes: 40, totalBytes: 100 };
  show(task('dir', { isDir: true, status: 'paused', ...shown }));
  const progress = new ResumeProgress(core);
  progress.remember();
  const found = task('dir', { isDir: true, status: 'preparing', loadedBytes: 0, totalBytes: 10 });
  expect(progress.hold(found)).toEqual({ ...found, ...shown });
});

test('downloads that begin together change the list once', async () => {
  const store = configureStore({ reducer: { transfer: transferReducer } });
  const { downloads, dispose } = joinTransfers({
    platform: {
      os: { platform: 'linux' },
      progressBus: { subscribeBatch: () => () => {} },
      ipc: { send: () => {}, invoke: async (_: string, { taskId }: { taskId: string }) => task(taskId) },
    } as unknown as PlatformAdapter,
    dispatch: store.dispatch,
    getState: () => store.getState() as AppState,
    persistenceCallbacks: { setDownloadContext: nothing },
    uploadSchedulerOptions: {},
    schedulerOptions: {},
  } as unknown as Parameters<typeof joinTransfers>[0]);
  let changes = 0;
  store.subscribe(() => changes++);
  const ids = Array.from({ length: 30 }, (_, at) => `${at}`);
  const downloadInfo = { filename: 'a', downloadUrl: '', fileSize: 100, speedLimit: 0, channelCount: 1 };
  await Promise.all(ids.map(taskId => downloads.start({ taskId, savePath: '/a', downloadInfo })));
  vi.advanceTimersByTime(16);
  expect(store.getState().transfer.downloads.map(({ id }) => id)).toEqual(ids);
  expect(changes).toBe(1);
  dispose();
});
