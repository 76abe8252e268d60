import { expect, test } from 'vitest';
import { dayBounds } from '../../fileList/kinds/listTime';
import { formatNoteListTime, noteDaysLeftLabel } from './noteTimes';

const now = new Date(2026, 2, 30, 9, 41).getTime();
const day = 86_400_000;

test.each([
  [new Date(2026, 2, 30, 0, 0), '今天 00:00'],
  [new Date(2026, 2, 30, 23, 59, 59, 999), '今天 23:59'],
  [new Date(2026, 2, 29, 23, 59), '03-29 23:59'],
  // A clock ahead of ours.
  [new Date(2026, 2, 31, 0, 5), '03-31 00:05'],
  [new Date(2024, 11, 1, 8, 5), '12-01 08:05'],
])('a note of %s shows "%s"', (time, text) =>
  expect(formatNoteListTime(time.getTime(), dayBounds(now))).toBe(text),
);

test.each([
  [undefined, ''],
  [0, ''],
  [now + 7 * day, '7天后自动删除'],
  [now + 6 * day + 1, '7天后自动删除'],
  [now + 1, '1天后自动删除'],
  [now, '0天后自动删除'],
  [now - 3 * day, '0天后自动删除'],
])('a deleted note that goes at %s says "%s"', (clearTime, label) =>
  expect(noteDaysLeftLabel(clearTime, now)).toBe(label),
);
