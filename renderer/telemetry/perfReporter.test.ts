import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TransferPerfReporter } from './perfReporter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('samples travel together, after a second or when there are many', () => {
  const sent: unknown[] = [];
  const reporter = new TransferPerfReporter({ send: reports => sent.push(reports), maxBufferedSamples: 4 });
  reporter.record('upload', 'sha', 12.6);
  reporter.count('upload', 'done', 0);
  reporter.count('download', 'done');
  vi.advanceTimersByTime(1000);
  expect(sent).toEqual([
    [
      { direction: 'upload', metrics: [{ name: 'sha', ms: 13 }] },
      { direction: 'download', counts: [{ name: 'done', value: 1 }] },
    ],
  ]);
  for (let i = 0; i < 4; i++) reporter.count('upload', 'done');
  expect(sent[1]).toEqual([{ direction: 'upload', counts: [{ name: 'done', value: 4 }] }]);
  reporter.count('upload', 'done');
  reporter.dispose();
  reporter.flush();
  expect(sent).toHaveLength(2);
});
