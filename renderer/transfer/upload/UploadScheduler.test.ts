import { expect, onTestFinished, test, vi } from 'vitest';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { ContentChangedError, uploadCanceled } from '../model/errors';
import type { UploadFailedEvent, UploadPrepareResult } from '../model/records';
import { UploadScheduler, type UploadSchedulerDeps } from './UploadScheduler';

const input = (taskId: string) => ({
  taskId,
  filePath: `/${taskId}`,
  displayName: taskId,
  fileName: taskId,
  pdirKey: 'p',
  ppdirKey: 'pp',
  createdAt: 1,
  targetPath: 'Harbel',
});
const miss: UploadPrepareResult = { instantSuccess: false, fileSize: 0 };
const turns = () => new Promise(resolve => setTimeout(resolve));

function schedulerAndFrames(steps: Partial<UploadSchedulerDeps['steps']> = {}, options = {}) {
  const frames: string[] = [];
  const failures: UploadFailedEvent[] = [];
  const paused = new Set<string>();
  const scheduler = new UploadScheduler(options, {
    steps: {
      prepare: async () => miss,
      send: async ({ taskId }) => ({ id: taskId }) as TransferTaskSnapshot,
      ...steps,
    },
    onTaskStateChange: (id, { status }) => frames.push(`${id} ${status}`),
    onUploadFinished() {},
    onTaskFailed: event => failures.push(event),
    isPaused: id => paused.has(id),
  });
  return { scheduler, frames, failures, paused };
}

test.for([
  { what: 'large files', fileSize: 2 ** 20, upload: 2 },
  { what: 'small files, of which the host has some ahead', fileSize: 100, upload: 4 },
])(
  'so many $what are in each step, and the next begins its local work while one asks the service',
  async ({ fileSize, upload }) => {
    const count = { local: 0, network: 0, upload: 0 };
    const most = { ...count };
    const enter = (step: keyof typeof count, more: number) => {
      count[step] += more;
      most[step] = Math.max(most[step], count[step]);
    };
    const { scheduler, frames } = schedulerAndFrames(
      {
        async prepare(_input, gate) {
          enter('local', 1);
          await turns();
          enter('local', -1);
          await gate.enterNetworkPhase();
          enter('network', 1);
          await turns();
          enter('network', -1);
          return { ...miss, fileSize };
        },
        async send({ taskId }) {
          enter('upload', 1);
          for (let turn = 0; turn < 5; turn++) await turns();
          enter('upload', -1);
          return { id: taskId } as TransferTaskSnapshot;
        },
      },
      { maxPrepare: 2, maxInstant: 3, maxUpload: 2 },
    );
    for (let i = 0; i < 20; i++) scheduler.addTask(input(`${i}`));
    await expect.poll(() => scheduler.getTaskStatus('19')).toBe('done');
    expect(most).toEqual({ local: 2, network: 3, upload });
    expect(frames.filter(frame => frame.startsWith('0 '))).toEqual([
      '0 queued',
      '0 preparing',
      '0 queued',
      '0 running',
    ]);
  },
);

test('a pause holds what was there, and a resume goes on with it', async () => {
  const { scheduler, frames, paused } = schedulerAndFrames({}, { maxPrepare: 1 });
  scheduler.addTask(input('a'));
  scheduler.addTask(input('b'));
  scheduler.pause();
  scheduler.addTask(input('c'));
  await turns();
  expect(['a', 'b', 'c'].map(id => scheduler.getTaskStatus(id))).toEqual(['paused', 'paused', 'done']);
  paused.add('b');
  scheduler.resume();
  await turns();
  expect(['a', 'b'].map(id => scheduler.getTaskStatus(id))).toEqual(['done', 'paused']);
  expect(frames).toContain('b paused');
});

test.for([
  { error: new Error('gone'), failures: [{ stage: 'sha', errorCode: -10502 }] },
  { error: Object.assign(new Error('x'), { code: 'ENOENT' }), failures: [{ errorCode: -10501 }] },
  { error: Object.assign(new Error('x'), { cause: { ret: 1019 } }), failures: [{ errorCode: 1019 }] },
  { error: uploadCanceled(), failures: [] },
])('$error.message is told with what is known of it', async ({ error, failures: expected }) => {
  const { scheduler, failures } = schedulerAndFrames({ prepare: () => Promise.reject(error) });
  scheduler.addTask(input('a'));
  await turns();
  expect(failures).toMatchObject(expected);
});

test('a file that somebody writes to is tried again for minutes, and others have its turn meanwhile', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const sent: string[] = [];
  const { scheduler, failures } = schedulerAndFrames(
    {
      async send({ taskId }) {
        sent.push(taskId);
        if (taskId === 'log') throw new ContentChangedError();
        return { id: taskId } as TransferTaskSnapshot;
      },
    },
    { maxUpload: 1 },
  );
  scheduler.addTask(input('log'));
  scheduler.addTask(input('photo'));
  await vi.advanceTimersByTimeAsync(500);
  expect([...sent].sort()).toEqual(['log', 'log', 'photo']);
  expect([scheduler.getTaskStatus('log'), failures]).toEqual(['waiting', []]);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(failures).toMatchObject([{ taskId: 'log', errorMessage: '文件在上传时有改动，请重试' }]);
});

test('what was canceled meanwhile leaves no trace', async () => {
  const { scheduler, frames, failures } = schedulerAndFrames({
    async prepare() {
      await turns();
      throw new Error('late');
    },
  });
  scheduler.addTask(input('a'));
  await Promise.resolve();
  scheduler.cancel('a');
  await turns();
  await turns();
  expect([frames, failures]).toEqual([['a queued', 'a preparing'], []]);
});
