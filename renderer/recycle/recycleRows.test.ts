import { expect, test } from 'vitest';
import { dayBounds } from '../fileList/kinds/listTime';
import { orderAtOnce } from '../fileList/rows/rowOrder';
import { recycleView, toRecycleRow } from './recycleRows';

test('the bin shows what stays longest first, and what never goes last', () => {
  const now = 1_800_000_000;
  const day = 86_400;
  const times = [undefined, now + day - 1, now + day, 0, now + 90 * day, now + 90 * day + 5, now - 9];
  const items = times.map((expireTime, index) => ({
    key: index ? `k${index}` : '',
    recycleKey: '',
    name: `${index}.jpg`,
    isDir: index === 3,
    size: index === 3 ? 0 : 1024,
    deleteTime: 0,
    expireTime,
  }));
  const order = [...orderAtOnce(items, recycleView(now))];
  const rows = order.map(place => toRecycleRow(items[place]!, now, dayBounds(now * 1000)));
  expect(rows.map(({ name, expireText }) => `${name} ${expireText}`)).toEqual([
    '4.jpg 90 天',
    '5.jpg 90 天',
    '2.jpg 1 天',
    '1.jpg 即将清理',
    '6.jpg 即将清理',
    '0.jpg -',
    '3.jpg -',
  ]);
  expect(rows.at(-1)).toMatchObject({ fileTypeKind: 'folder', sizeText: '-', ext: undefined });
  expect(rows.at(-2)).toMatchObject({ deleteTimeText: '', ext: 'jpg' });
});
