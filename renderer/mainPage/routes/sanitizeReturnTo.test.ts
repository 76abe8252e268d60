import { expect, test } from 'vitest';
import { sanitizeReturnTo } from './sanitizeReturnTo';

test.each([
  { when: 'a plain path', value: '/files/all', path: '/files/all' },
  { when: 'a secret in the query', value: '/files/all?Token=a&sort=name', path: '/files/all?sort=name' },
  { when: 'a secret in the fragment', value: '/files/all?a=1#b=2&access_token=x', path: '/files/all?a=1' },
  { when: 'a harmless fragment', value: '/files/all#top', path: '/files/all#top' },
  {
    when: 'an encoded name',
    value: `/files/${encodeURIComponent('文件')}`,
    path: '/files/%E6%96%87%E4%BB%B6',
  },
  { when: 'the password page', value: '/verify-pwd?returnTo=/', path: '/' },
  { when: 'the sign-in page in capitals', value: '/LOGIN/x', path: '/' },
  { when: 'the sign-in page behind dots', value: '/a/%2e%2e/login', path: '/' },
  { when: 'another host', value: '//host.test', path: '/' },
  { when: 'another host, encoded', value: '/%2Fhost.test', path: '/' },
  { when: 'another host behind a tab', value: '/\t/host.test', path: '/' },
  { when: 'a backslash', value: '/\\host.test', path: '/' },
  { when: 'a whole address', value: 'https://host.test/', path: '/' },
  { when: 'a blank', value: '/files/%20', path: '/' },
  { when: 'a letter that was encoded four times', value: '/%25252541', path: '/%25252541' },
  { when: 'a letter that was encoded five times', value: '/%2525252541', path: '/' },
  { when: 'a malformed escape', value: '/files/%zz', path: '/' },
  { when: 'the longest value', value: `/${'a'.repeat(2047)}`, path: `/${'a'.repeat(2047)}` },
  { when: 'a longer one', value: `/${'a'.repeat(2048)}`, path: '/' },
  { when: 'no text', value: null, path: '/' },
])('the way back from a password leads to $path for $when', ({ value, path }) => {
  expect(sanitizeReturnTo(value)).toBe(path);
});
