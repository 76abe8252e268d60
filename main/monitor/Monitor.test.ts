import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Monitor } from './Monitor';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function monitorAndReports() {
  const reports: unknown[] = [];
  const monitor = new Monitor();
  const start = () =>
    monitor.startMonitor('1', () => ({
      error: text => reports.push(text),
      reportEvent: event => reports.push(event),
      setConfig() {},
    }));
  return { monitor, start, reports };
}

test('an error before there is a collector is told after the start, and the process goes on', async () => {
  const { monitor, start, reports } = monitorAndReports();
  const others = process.listeners('unhandledRejection');
  process.removeAllListeners('unhandledRejection');
  monitor.installEarlyErrorCapture();
  const isLost = new Promise(resolve => process.once('unhandledRejection', resolve));
  void Promise.reject(new Error('lost'));
  await isLost;
  process.removeAllListeners('unhandledRejection');
  for (const listener of others) process.on('unhandledRejection', listener);
  start();
  expect(reports).toEqual([expect.stringContaining('STARTUP_PROMISE_ERROR: Error: lost')]);
});

test('what transfers take is summed up every ten seconds in which something moves', () => {
  const { monitor, start, reports } = monitorAndReports();
  start();
  vi.advanceTimersByTime(60_000);
  monitor.ingestTransferPerf([
    {
      direction: 'download',
      metrics: [10, 20, 30, 40].map(ms => ({ name: 'ttfb', ms })),
      counts: [{ name: 'retry' }, { name: 'retry', value: -3 }, { name: '9', value: 1 }],
    },
    { direction: 'sync', counts: [{ name: 'retry' }] },
    null,
  ]);
  monitor.addTransferPerfBytes('download', 1_048_576);
  vi.advanceTimersByTime(30_000);
  expect(reports).toEqual([
    {
      name: 'download_perf_window',
      ...{ windowSec: '10.1', bytes: '1048576', bytesPerSec: '104336', retry_count: '1' },
      ...{ ttfb_n: '4', ttfb_p50: '20', ttfb_p95: '40', ttfb_max: '40' },
    },
  ]);
});
