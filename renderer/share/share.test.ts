import { expect, test } from 'vitest';
import { formatDeadlineText, monthDayGrid } from './deadline';
import { appendQueryParam, randomShareCode } from './shareLinks';

test.each([
  ['http://s/a', 'x y', 'http://s/a?pwd=x%20y'],
  ['http://s/a?b=1#top?', 'x', 'http://s/a?b=1&pwd=x#top?'],
  ['http://s/a#top', '', 'http://s/a#top'],
])('the link %s with the code "%s" is %s', (address, code, link) => {
  expect(appendQueryParam(address, 'pwd', code)).toBe(link);
});

test('a calendar begins on the weekday of the first', () => {
  expect(monthDayGrid(2026, 1).slice(0, 2)).toEqual([1, 2]); // A Sunday.
  expect(monthDayGrid(2028, 1)).toEqual([
    undefined,
    undefined,
    ...Array.from({ length: 29 }, (_, at) => at + 1),
  ]);
  expect(formatDeadlineText(new Date(2026, 0, 5), 9, 7)).toBe('2026-01-05 09:07');
});

test('a code has the asked length and only letters and digits', () => {
  expect(randomShareCode()).toMatch(/^[0-9a-z]{6}$/);
  expect(randomShareCode(4)).toHaveLength(4);
});
