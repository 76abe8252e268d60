import { expect, test } from 'vitest';
import { collapseBreadcrumb } from './collapseBreadcrumb';

test.each([
  ['a b c', 'a b c'],
  ['a b c d', 'a ... c d'],
  ['a b c d e f', 'a ... e f'],
])('the path "%s" is shown as "%s"', (path, shown) => {
  const items = path.split(' ').map(label => ({ key: label, label }));
  expect(
    collapseBreadcrumb(items)
      .map(({ label }) => label)
      .join(' '),
  ).toBe(shown);
});
