import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AttemptStart, TransferAttemptTracker } from './TransferAttemptTracker';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function trackerAndEvents() {
  const events: Record<string, unknown>[] = [];
  const tell = (event: string) => (payload: object) => void events.push({ event, ...payload });
  const tracker = new TransferAttemptTracker({
    onAttemptStarted: tell('started'),
    onAttemptResult: tell('result'),
    onAttemptCancelled: tell('cancelled'),
    onBatchSettled: tell('batch'),
  });
  const start = (taskId: string, more: Partial<AttemptStart> = {}) =>
    tracker.startAttempt({
      taskId,
      direction: 'download',
      scene: 'disk',
      batchId: 'b',
      fileName: taskId,
      fileSize: 100,
      ...more,
    });
  return { tracker, events, start, last: () => events.at(-1) };
}

test('a batch is told once, when each of its tasks has ended', () => {
  const { tracker, events, start } = trackerAndEvents();
  for (const id of ['a', 'b', 'c']) start(id, { batchSize: 3 });
  tracker.settleSuccess('a');
  tracker.settleFailure('b', { stage: 'transfer' });
  tracker.sealBatch('b', 3);
  // A retry takes its failure back.
  tracker.restartSameTask('b', 'manual_retry');
  tracker.settleCancelled('c', 'cancel');
  expect(events.filter(({ event }) => event === 'batch')).toEqual([]);
  tracker.settleSuccess('b');
  tracker.settleSuccess('b');
  expect(events.filter(({ event }) => event === 'batch')).toEqual([
    expect.objectContaining({ successCount: 2, failedCount: 0, cancelledCount: 1, bytesTotal: 200 }),
  ]);
});

test('a journey goes on under a new task, without the time of its pause', () => {
  const { tracker, last, start } = trackerAndEvents();
  start('a');
  tracker.markTransferStarted('a');
  vi.advanceTimersByTime(5000);
  tracker.pause('a');
  vi.advanceTimersByTime(10_000);
  const inheritance = tracker.captureRetryInheritance('a', 'resume_pause');
  tracker.forgetTask('a');
  start('b', { inheritance });
  expect(last()).toMatchObject({
    attemptId: 'b#2',
    journeyId: 'a',
    triggerType: 'resume_pause',
    batchId: 'b',
  });
  vi.advanceTimersByTime(25_000);
  tracker.settleSuccess('b', { transferMode: 'instant' });
  expect(last()).toMatchObject({ durationMs: 15_000, transferMs: 0, transferredBytes: 0, hadFailure: false });
});
