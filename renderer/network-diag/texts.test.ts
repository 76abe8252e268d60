import { expect, test } from 'vitest';
import { formatDuration, formatLineSpeed, formatRate } from './texts';
import { addLine, emptyLog } from './useLog';

test.each([
  { text: formatRate(0), expected: '-' },
  { text: formatRate(1024 * 700), expected: '700 KB/s' },
  { text: formatLineSpeed(1_000_000), expected: '8.0 Mbps' },
  { text: formatDuration(0), expected: '-' },
  { text: formatDuration(59_900), expected: '1 分 0 秒' },
  { text: formatDuration(3_725_000), expected: '1 小时 2 分' },
])('$expected', ({ text, expected }) => expect(text).toBe(expected));

test('each diagnosis keeps the last lines of its own log', () => {
  let log = emptyLog;
  for (let ts = 1; ts <= 302; ts++) log = addLine(log, { ts, level: 'info', text: '', scope: 'upload' });
  log = addLine(log, { ts: 303, level: 'info', text: '', scope: 'download' });
  expect([log.upload.length, log.upload[0]!.ts, log.download.length]).toEqual([301, 2, 1]);
});
