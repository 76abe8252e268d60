import { expect, test } from 'vitest';
import { computeVirtualWindow } from './virtualWindow';

const grid = { scrollTop: 0, viewportHeight: 500, count: 101, columns: 4, rowHeight: 100 };

test.each([
  { when: 'the list is empty', count: 0, items: [0, 0], spacers: [0, 0] },
  { when: 'the list is short', count: 100, items: [0, 100], spacers: [0, 0] },
  { when: 'the columns are not known', columns: 0, items: [0, 101], spacers: [0, 0] },
  { when: 'the view is not measured', viewportHeight: 0, items: [0, 80], spacers: [0, 600] },
  { when: 'the list is at its top', items: [0, 52], spacers: [0, 1300] },
  { when: 'the list is pulled beyond its top', scrollTop: -80, items: [0, 52], spacers: [0, 1300] },
  { when: 'the list is scrolled', scrollTop: 1000, items: [8, 92], spacers: [200, 300] },
  { when: 'the list has become shorter', scrollTop: 9000, items: [52, 101], spacers: [1300, 0] },
])('items $items are drawn when $when', ({ when, items, spacers, ...changes }) => {
  const shown = computeVirtualWindow({ ...grid, ...changes });
  expect([shown.startIndex, shown.endIndex]).toEqual(items);
  expect([shown.topSpacer, shown.bottomSpacer]).toEqual(spacers);
});
