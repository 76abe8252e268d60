import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DownloadPerfWindow } from './DownloadPerfWindow';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a line tells how the requests of a busy time went', () => {
  const perf = new DownloadPerfWindow(10_000);
  perf.countRequest('keepalive');
  perf.countClose();
  perf.noteInflight(3);
  for (const ms of [5, 1, 9]) perf.record('headerWait', ms);
  perf.addBytes(15 * 1024 ** 2);
  expect(perf.takeSummary()).toBeUndefined();
  vi.advanceTimersByTime(10_000);
  expect(perf.takeSummary()).toBe(
    '[download-perf] window=10.0s req=keepalive:1/pagehost:0 fallback=0 timeout=0 close=1 inflightMax=3 ' +
      'throughput=1.50MB/s headerWait(n=3 p50/p95/max)=5/9/9ms',
  );
  vi.advanceTimersByTime(10_000);
  expect(perf.takeSummary()).toBeUndefined();
});
