import { expect, test } from 'vitest';
import { type UploadCaseResult, uploadTestCases } from '../../common/netDiag';
import { formatDuration, formatLineSpeed, formatRate, remainingMs } from './texts';
import { addLine, emptyLog } from './useLog';

test.each([
  { text: formatRate(0), expected: '-' },
  { text: formatRate(1024 * 700), expected: '700 KB/s' },
  { text: formatLineSpeed(1_000_000), expected: '8.0 Mbps' },
  { text: formatDuration(0), expected: '-' },
  { text: formatDuration(59_900), expected: '1 分 0 秒' },
  { text: formatDuration(3_725_000), expected: '1 小时 2 分' },
])('$expected', ({ text, expected }) => expect(text).toBe(expected));

test('an upload test tells how long it takes once its first case has ended', () => {
  const left = (...results: Partial<UploadCaseResult>[]) =>
    remainingMs(
      uploadTestCases.slice(0, 4),
      new Map(results.map(result => [result.id!, result as UploadCaseResult])),
    );
  expect(left({ id: 'tp-up', state: 'running' })).toBeUndefined();
  const outside = { id: 'tp-up', state: 'ok', avgBps: 4 * 2 ** 20 } as const;
  expect(left(outside)).toBe((20 + 64 + 50) * 1000);
  expect(left({ ...outside, avgBps: 2 ** 17 })).toBe((20 + 120 + 120) * 1000);
  const large = { id: 'up-large', state: 'fail' } as const;
  expect(left(outside, large, { id: 'up-medium', state: 'running', etaMs: 5000 })).toBe((5 + 50) * 1000);
});

test('each diagnosis keeps the last lines of its own log', () => {
  let log = emptyLog;
  for (let ts = 1; ts <= 302; ts++) log = addLine(log, { ts, level: 'info', text: '', scope: 'upload' });
  log = addLine(log, { ts: 303, level: 'info', text: '', scope: 'download' });
  expect([log.upload.length, log.upload[0]!.ts, log.download.length]).toEqual([301, 2, 1]);
});
