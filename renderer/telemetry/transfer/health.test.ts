import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { telemetryFaults } from '../../../common/telemetry/events';
import type { TransferAttemptResult } from '../../../common/transferAttempts';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import {
  pushByPriority,
  type TransferDiagDump,
  type TransferDiagEntry,
  TransferDiagRingBuffer,
} from './TransferDiagRingBuffer';
import { TransferHealthMonitor } from './TransferHealthMonitor';
import { TransferJourneyLedger } from './TransferJourneyLedger';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Told = Record<string, string>;

/** The same storage goes on with the next client. */
function startMonitor(stored = new Map<string, string>()) {
  const events: Told[] = [];
  const dumps: TransferDiagDump[] = [];
  const mirrored: TransferDiagEntry[][] = [];
  const monitor = new TransferHealthMonitor({
    ledger: new TransferJourneyLedger({
      storage: { getString: key => stored.get(key), setString: (key, text) => void stored.set(key, text) },
    }),
    ringBuffer: new TransferDiagRingBuffer({
      onDump: dump => dumps.push(dump),
      onMirrorP0: entries => mirrored.push(entries),
    }),
    emitEvent(name, fields) {
      const told = Object.fromEntries(Object.entries(fields).filter(([, value]) => value)) as Told;
      if (events.length < 100) expect(telemetryFaults(name, told)).toEqual([]);
      events.push({ name, ...told });
    },
    getRuntimeHealth: () => ({
      oxwellReady: true,
      ...{ dropped: 0, sendFail: 0, offlineQueueDepth: 0 },
      ...{ offlineReplayed: 0, offlineExpired: 0, offlineSkippedScope: 0 },
    }),
    sendNow() {},
    getPreviousCleanExit: () => false,
    context: {
      ...{ clientPlatform: 'pc-mac', osArch: 'x64', appVersion: '1.0.0', buildId: '' },
      ...{ appEnv: 'PRODUCTION', channel: 'stable', sdkVersion: '0.1.11' },
      getVipTier: () => 'vip',
      getNetOnline: () => 'online',
      getProxyEnabled: () => 'false',
      getSpeedLimited: () => 'unknown',
      getParallelTasks: () => 'auto',
    },
  });
  const attempt = (taskId: string, batchSize: number, attemptSeq = 1, journeyId = taskId) => ({
    ...{ taskId, journeyId, attemptId: `${taskId}#${attemptSeq}`, batchId: 'b', batchSize, attemptSeq },
    ...({
      direction: 'upload',
      scene: 'normal',
      triggerType: 'initial',
      fileName: '工资.xlsx',
      fileSize: 10,
    } as const),
  });
  const end = (
    given: ReturnType<typeof attempt>,
    errorCode?: number,
    more: Partial<TransferAttemptResult> = {},
  ) =>
    monitor.handleAttemptResult({
      ...given,
      result: errorCode === undefined ? 'success' : 'failed',
      stage: 'transfer',
      hadFailure: errorCode !== undefined,
      errorCode,
      ...more,
    });
  const settle = (batchSize: number, counts: { successCount: number; failedCount: number }) =>
    monitor.handleBatchSettled({
      ...({
        batchId: 'b',
        direction: 'upload',
        scene: 'normal',
        batchSize,
        startedCount: batchSize,
      } as const),
      ...counts,
      ...{ cancelledCount: 0, bytesTotal: 10, durationsMs: [1, 3] },
    });
  const names = () => events.map(({ name }) => name);
  return { monitor, events, dumps, mirrored, attempt, end, settle, names, stored };
}

test.each([
  { size: 50, told: ['upload_started', 'upload_task_settled', 'upload_result'] },
  { size: 51, told: ['upload_started', 'batch_settled'] },
  { size: 2001, told: ['batch_settled'] },
])('of a batch of $size one success tells $told', ({ size, told }) => {
  const { monitor, attempt, end, settle, names } = startMonitor();
  monitor.handleAttemptStarted(attempt('a', size));
  end(attempt('a', size));
  settle(size, { successCount: size, failedCount: 0 });
  expect(names()).toEqual(told);
});

test('a batch that grows tells less from then on, and a refused task that works later is no failure', () => {
  const { monitor, attempt, end, settle, events, names } = startMonitor();
  monitor.handleAttemptStarted(attempt('refused', 10));
  for (const task of ['refused', 'late']) {
    monitor.handleAttemptStarted(attempt(task, 60));
    end(attempt(task, 60), 1053);
  }
  monitor.handleAttemptStarted(attempt('late2', 10, 2, 'late'));
  end(attempt('late2', 10, 2, 'late'));
  monitor.handleAttemptStarted(attempt('broken', 60));
  end(attempt('broken', 60), -10105);
  settle(60, { successCount: 58, failedCount: 2 });
  expect(names()).not.toContain('upload_task_settled');
  expect(events.at(-1)).toMatchObject({
    ...{ mode: 'bulk', failedCount: '1', blockedCount: '1', effectiveAttemptCount: '59' },
    ...{ failedTopCategories: 'capacity:2,disk_space:1', durationP50Ms: '2' },
  });
});

test('after 6000 events in an hour a single file is told with its batch alone', () => {
  const { monitor, attempt, names } = startMonitor();
  for (let count = 0; count < 6001; count++) monitor.handleAttemptStarted(attempt(`${count}`, 1));
  expect(names()).toHaveLength(6000);
  vi.advanceTimersByTime(60 * 60 * 1000);
  monitor.handleAttemptStarted({ ...attempt('later', 1), batchId: 'c' });
  expect(names()).toHaveLength(6001);
});

test('a journey that a crash has cut is told once when it ends, also under other task ids', () => {
  const before = startMonitor();
  before.monitor.handleLoginHydrate([]);
  before.monitor.handleAttemptStarted(before.attempt('a', 1));
  // Paused and resumed.
  before.monitor.handleAttemptStarted(before.attempt('b', 1, 2, 'a'));
  vi.advanceTimersByTime(3000);

  const { monitor, attempt, end, events } = startMonitor(before.stored);
  const task = { id: 'b', direction: 'upload', name: '工资.xlsx', totalBytes: 10, loadedBytes: 5 };
  const cut = [{ ...task, errorMessage: '工资.xlsx 中断', createdAt: 1 } as TransferTaskSnapshot];
  monitor.handleLoginHydrate(cut);
  monitor.handleRestartInterrupted(cut);
  // What is retried knows only the id that it had.
  monitor.handleAttemptStarted(attempt('c', 1, 1, 'b'));
  end(attempt('c', 1, 1, 'b'));
  monitor.handleTaskDismissed('c', 'b');
  expect(events.filter(({ name }) => /interrupted|settled/.test(name!))).toEqual([
    expect.objectContaining({ name: 'upload_interrupted', cleanExit: 'false', errorMessage: '*.xlsx 中断' }),
    expect.objectContaining({
      name: 'upload_task_settled',
      journeyId: 'a',
      recovered: 'true',
      attemptCount: '3',
    }),
  ]);
});

test('a journey that nobody touches for a week is given up', () => {
  const before = startMonitor();
  before.monitor.handleAttemptStarted(before.attempt('a', 1));
  vi.advanceTimersByTime(7 * 24 * 60 * 60 * 1000 + 1);
  const { monitor, events } = startMonitor(before.stored);
  monitor.handleLoginHydrate([]);
  monitor.handleLoginHydrate([]);
  expect(events).toEqual([expect.objectContaining({ result: 'abandoned', errorCategory: 'unknown' })]);
});

test('a notice about a saved copy is no failed opening', () => {
  const { monitor, events } = startMonitor();
  monitor.handleNativeOpenStatus({ fileId: 'a', status: 'error', error: '云端文件已变化' });
  monitor.handleNativeOpenStatus({ fileId: 'a', status: 'error', error: '打开文件失败', errorCode: -10106 });
  expect(events.map(({ errorCode }) => errorCode)).toEqual(['-10106']);
});

test('a failure that comes back leaves its trail in the log, but not over and over', () => {
  const { attempt, end, dumps, mirrored } = startMonitor();
  end(attempt('a', 1), 10008);
  end(attempt('a', 1, 2), 10008);
  const failureDiag = { xTraceId: crypto.randomUUID(), downloadHost: 'node1.example.com' };
  end(attempt('a', 1, 3), 10008, { failureDiag });
  expect(dumps.map(({ triggerReason, journeyTrail }) => [triggerReason, journeyTrail.length])).toEqual([
    ['repeated_failure:attempt_2', 2],
  ]);
  vi.advanceTimersByTime(5000);
  expect(mirrored.map(({ length }) => length)).toEqual([3]);
  expect(mirrored[0]?.at(-1)).toMatchObject(failureDiag);
});

test.each([
  { when: 'there is room', held: ['P0', 'P1'], comes: 'P2', left: ['P0', 'P1', 'P2'], most: 3 },
  { when: 'lower ones are there', held: ['P0', 'P2', 'P1'], comes: 'P1', left: ['P0', 'P1', 'P1'], most: 3 },
  { when: 'all are higher', held: ['P0', 'P0'], comes: 'P1', left: ['P0', 'P0'], most: 2 },
  { when: 'all matter most', held: ['P0', 'P0'], comes: 'P0', left: ['P0', 'P0'], most: 2 },
  { when: 'it only repeats the last', held: ['P2'], comes: 'P2', left: ['P2'], most: 3, kind: 'same' },
] as const)('an entry $comes comes in when $when', ({ held, comes, left, most, ...more }) => {
  const kind = (at: number) => ('kind' in more && more.kind) || String(at);
  const list: TransferDiagEntry[] = held.map((priority, at) => ({ priority, ts: at, kind: kind(at) }));
  pushByPriority(list, { priority: comes, ts: 9, kind: kind(9) }, most);
  expect(list.map(({ priority }) => priority)).toEqual(left);
  if ('kind' in more) expect(list[0]).toMatchObject({ repeatCount: 2, ts: 9 });
});
