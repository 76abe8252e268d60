import { describe, expect, test } from 'vitest';
import type { DiskItem } from '../../../common/diskItem';
import { itemComparison, type SortSpec } from '../kinds/itemOrder';
import { type TypeTab, typeTabFilter } from '../kinds/typeTabs';
import { followChange, orderAtOnce, orderFirstRows, orderInSteps, type RowChoice } from './rowOrder';

/** The same numbers in every run. */
function* randomNumbers(): Generator<number, never> {
  for (let seed = 7; ; ) yield (seed = (seed * 48_271) % 2_147_483_647);
}
const random = randomNumbers();
const below = (limit: number) => random.next().value % limit;

/** With many equal names, times and sizes. */
const newItem = (): DiskItem => ({
  key: `k${random.next().value}`,
  parentKey: 'p',
  name: `文件${below(300)}.${['txt', 'jpg', 'png', 'pdf'][below(4)]}`,
  isDir: below(10) === 0,
  size: below(50),
  modifyTime: below(200),
});
const newItems = (count: number) => Array.from({ length: count }, newItem);

const choices: (SortSpec & { tab?: TypeTab })[] = [
  { sortBy: 'name', sortDir: 'asc' },
  { sortBy: 'modifyTime', sortDir: 'desc' },
  { sortBy: 'size', sortDir: 'asc', tab: 'image' },
];

/** The plain way, which takes too long for long lists. */
const expected = (items: DiskItem[], { includes = () => true, compare }: RowChoice<DiskItem>) =>
  items.filter(includes).toSorted(compare);
const shown = (items: DiskItem[], order: Uint32Array) => Array.from(order, place => items[place]);

function finish<Result>(steps: Generator<void, Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

describe.each(choices)('by $sortBy, $sortDir', ({ tab, ...sort }) => {
  const choice = { includes: tab && typeTabFilter(tab, 'all'), compare: itemComparison(sort) };

  test.each([0, 1, 257, 3000])('%i items stand in order', count => {
    const items = newItems(count);
    expect(shown(items, orderAtOnce(items, choice))).toEqual(expected(items, choice));
    expect(shown(items, finish(orderInSteps(items, choice)))).toEqual(expected(items, choice));
    const first = shown(items, orderFirstRows(items, choice));
    expect(first.slice(0, 50)).toEqual(expected(items, choice).slice(0, 50));
    expect(new Set(first)).toEqual(new Set(expected(items, choice)));
  });

  const before = newItems(1000);
  const renamed = before.with(500, { ...before[500]!, name: '新.jpg', modifyTime: 100, isDir: false });
  test.each([
    ['nothing', before],
    ['a new name', renamed],
    ['new items in front', [...newItems(3), ...before]],
    ['the next page', [...before, ...newItems(500)]],
    ['items gone', before.filter(() => below(4) > 0)],
    ['all at once', [...newItems(2), ...renamed.filter(() => below(3) > 0), ...newItems(9)]],
    ['an empty folder', []],
  ])('the order follows %s', (_change, items) => {
    const order = followChange({ items: before, order: orderAtOnce(before, choice) }, items, choice);
    expect(shown(items, order!)).toEqual(expected(items, choice));
  });
});
