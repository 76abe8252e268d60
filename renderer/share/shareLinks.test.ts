import { expect, test } from 'vitest';
import { appendQueryParam, randomShareCode } from './shareLinks';

test.each([
  ['http://s/a', 'x y', 'http://s/a?pwd=x%20y'],
  ['http://s/a?b=1#top?', 'x', 'http://s/a?b=1&pwd=x#top?'],
  ['http://s/a#top', '', 'http://s/a#top'],
])('the link %s with the code "%s" is %s', (address, code, link) => {
  expect(appendQueryParam(address, 'pwd', code)).toBe(link);
});

test('a code has the asked length and only letters and digits', () => {
  expect(randomShareCode()).toMatch(/^[0-9a-z]{6}$/);
  expect(randomShareCode(4)).toHaveLength(4);
});
