import { expect, test } from 'vitest';
import { collapseBreadcrumb } from './collapseBreadcrumb';
import { photoWallLayout } from './photoWallLayout';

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

test.each([
  [300, 20, 3, 17],
  [0, 20, 7, 13],
  [0, 5, 5, 0],
  [10, 1, 1, 0],
  [10, 2, 0, 2],
  [2000, 8, 8, 0],
])('a wall of %i px for %i photos shows %i, and %i more as a number', (width, totalCount, shown, rest) =>
  expect(photoWallLayout({ width, totalCount, thumbSize: 64, gap: 8, maxVisible: 8 })).toEqual({
    shown,
    rest,
  }),
);
