import { expect, test } from 'vitest';
import { formatDeadlineText, monthDayGrid } from './deadline';

test('a calendar begins on the weekday of the first', () => {
  expect(monthDayGrid(2026, 1).slice(0, 2)).toEqual([1, 2]); // A Sunday.
  expect(monthDayGrid(2028, 1)).toEqual([
    undefined,
    undefined,
    ...Array.from({ length: 29 }, (_, at) => at + 1),
  ]);
  expect(formatDeadlineText(new Date(2026, 0, 5), 9, 7)).toBe('2026-01-05 09:07');
});
