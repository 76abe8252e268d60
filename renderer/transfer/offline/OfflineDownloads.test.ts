import { configureStore } from '@reduxjs/toolkit';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '../../foundation/errors';
import { transferActions, transferReducer } from '../transferSlice';
import { OfflineDownloads } from './OfflineDownloads';
import type { OfflineTaskRecord } from './offlineRecords';
import { offlineTaskToSnapshot } from './offlineSnapshot';

beforeEach(() => void vi.useFakeTimers({ now: 1000 }));
afterEach(() => void vi.useRealTimers());

const running = (taskId: string): OfflineTaskRecord => ({
  taskId,
  taskName: taskId,
  taskSize: 2,
  currentSize: 1,
  taskStatus: 0,
  retcode: 0,
});
const finished = (taskId: string): OfflineTaskRecord => ({ ...running(taskId), taskStatus: 1 });

/** A page's offline downloads, over a service that holds these tasks and takes its time to list them. */
function pageAndService({ tasks, answersAfter = 1 }: { tasks: OfflineTaskRecord[]; answersAfter?: number }) {
  const store = configureStore({ reducer: { transfer: transferReducer } });
  const service = { tasks, answersAfter, questions: 0 };
  const told: string[] = [];
  const offline = new OfflineDownloads({
    transferApi: {
      async fetchOfflineTaskList() {
        service.questions++;
        const taskList = service.tasks;
        await new Promise(resolve => setTimeout(resolve, service.answersAfter));
        return { taskList };
      },
      /** Never answers. */
      async addUrlOfflineTask({ url }: { url: string }) {
        if (url !== 'unsent') service.tasks = [...service.tasks, running(url)];
        throw new ApiError({ status: 0, url: '' });
      },
      async deleteOfflineTask({ taskIds }: { taskIds: string[] }) {
        service.tasks = service.tasks.filter(({ taskId }) => !taskIds.includes(taskId));
      },
    },
    onOfflineTaskCompleted: ({ taskId }: { taskId: string }) => told.push(taskId),
    core: { dispatch: store.dispatch, getTransferStateView: () => store.getState().transfer },
  } as unknown as ConstructorParameters<typeof OfflineDownloads>[0]);
  const rows = () => store.getState().transfer.offline.map(({ id, status }) => `${id} ${status}`);
  return { offline, service, store, told, rows };
}

test('the list is asked for until nothing runs, and each end is told once', async () => {
  const { offline, service, store, told, rows } = pageAndService({ tasks: [running('a'), finished('old')] });
  const restored = { ...offlineTaskToSnapshot(finished('old')), completedAt: 7 };
  store.dispatch(transferActions.hydrate({ uploads: [], downloads: [], offline: [restored] }));
  const counts: number[] = [];
  store.subscribe(() => counts.push(rows().length));
  offline.startPolling();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(rows()).toEqual(['a running', 'old completed']);
  expect(service.questions).toBe(2);

  service.tasks = [finished('a'), finished('old')];
  await vi.advanceTimersByTimeAsync(60_000);
  expect(rows()).toEqual(['a completed', 'old completed']);
  expect(store.getState().transfer.offline.map(({ completedAt }) => completedAt)).toEqual([21_001, 7]);
  expect(service.questions).toBe(3);
  expect(told).toEqual(['a']);
  expect(counts).not.toContain(0);
});

test('a slow answer is waited for, and brings nothing back that was removed meanwhile', async () => {
  const { offline, service, rows } = pageAndService({
    tasks: [running('a'), running('b')],
    answersAfter: 25_000,
  });
  offline.startPolling();
  await vi.advanceTimersByTimeAsync(24_000);
  expect(service.questions).toBe(1);
  await offline.remove('a');
  service.answersAfter = 1;
  await vi.advanceTimersByTimeAsync(1500);
  expect(rows()).toEqual(['b running']);
  offline.stopPolling();
});

test('a link counts as added when only the answer got lost', async () => {
  vi.useRealTimers();
  const { offline, rows } = pageAndService({ tasks: [running('a')] });
  await offline.parseUrl('b');
  expect(rows()).toEqual(['a running', 'b running']);
  await expect(offline.parseUrl('unsent')).rejects.toThrow('解析链接出错');
});

test('when something moves into the safe box, only the service still knows what it has downloaded', async () => {
  const { offline, store } = pageAndService({ tasks: [finished('holiday.txt')] });
  const names = () => store.getState().transfer.offline.map(({ name }) => name);
  const load = async () => {
    void offline.load();
    await vi.advanceTimersByTimeAsync(1);
  };
  await load();
  store.dispatch(transferActions.uploadsMasked({ keys: [], targetPath: '' }));
  expect(names()).toEqual(['ho***ay.txt']);
  await load();
  expect(names()).toEqual(['holiday.txt']);
});
