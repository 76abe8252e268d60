import { expect, test } from 'vitest';
import { nearestFirst } from './nearestFirst';

test.each([
  { index: 2, order: [3, 1, 4, 0, 5] },
  { index: 0, order: [1, 2, 3, 4, 5] },
  { index: 5, order: [4, 3, 2, 1, 0] },
])('the neighbours of $index are $order', ({ index, order }) => {
  expect(nearestFirst([0, 1, 2, 3, 4, 5], index)).toEqual(order);
});
