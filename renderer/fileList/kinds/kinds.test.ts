import { expect, test } from 'vitest';
import type { DiskItem } from '../../../common/diskItem';
import { safeBoxFileKindOf } from './fileKinds';
import { dayTextOf, toArchiveRow, toDiskRow } from './fileRow';
import { itemCategoryOf } from './itemCategory';
import { itemComparison, type SortSpec } from './itemOrder';
import { dayBounds, formatListDateTime, formatListTime } from './listTime';
import { typeTabFilter } from './typeTabs';

const item = (fields: Partial<DiskItem>): DiskItem => ({
  key: 'k',
  parentKey: 'p',
  name: 'a',
  isDir: false,
  size: 1,
  modifyTime: 0,
  ...fields,
});

test.each([
  [{ name: 'REPORT.PDF' }, 'pdf', 'pdf', '文档'],
  [{ name: 'budget.xlsx' }, 'spreadsheet', 'xlsx', '文档'],
  [{ name: 'budget.numbers' }, 'numbers', 'numbers', '表格'],
  [{ name: 'a.tar.gz' }, 'zip', 'gz', '压缩包'],
  [{ name: 'main.cpp' }, 'html', 'cpp', '网页'],
  [{ name: '.gitignore' }, 'unknown', undefined, '其他'],
  [{ name: 'name.' }, 'unknown', undefined, '其他'],
  [{ name: 'a.constructor' }, 'unknown', 'constructor', '其他'],
  [{ name: '报名', fileType: 'valdren_form' }, 'online-form', 'valdren_form', '在线收集表'],
  [{ name: 'pics.pdf', isDir: true, fileType: 'pdf' }, 'folder', undefined, '文件夹'],
] as const)('%o is shown as %s', (fields, fileTypeKind, ext, typeText) =>
  expect(toDiskRow(item(fields))).toMatchObject({ fileTypeKind, ext, typeText }),
);

test('the safe box knows fewer kinds', () => {
  expect(['html', 'zip', 'valdren_sheet'].map(safeBoxFileKindOf)).toEqual(['html', 'zip', 'online-sheet']);
  const others = ['ts', 'json', 'lnk', 'apk', 'ipa', 'ofd', 'swf', undefined];
  expect(new Set(others.map(safeBoxFileKindOf))).toEqual(new Set(['unknown']));
});

test('a folder tells its size when it has one, and whether it collects files', () => {
  expect(toDiskRow(item({ isDir: true, size: 0 }))).toMatchObject({ sizeText: '-', iconVariant: undefined });
  expect(toDiskRow(item({ isDir: true, size: 2048, inboxKey: 'i' }))).toMatchObject({
    sizeText: '2.00 KB',
    iconVariant: 'inbox',
  });
  expect(toDiskRow(item({ size: 0 })).sizeText).toBe('0 B');
});

test('a file that nobody knows the time of shows none', () => {
  const timeless = item({ modifyTime: 0 });
  expect([toDiskRow(timeless).timeText, dayTextOf(timeless)]).toEqual(['', '']);
});

test('an entry of an archive has a path and no time', () =>
  expect(toArchiveRow({ path: 'a/b.txt', name: 'b.txt', size: 3, isDir: false })).toMatchObject({
    id: 'a/b.txt',
    fileTypeKind: 'txt',
    timeText: '-',
  }));

// The hour that the clocks in Berlin jump over falls into the night before this day.
const now = new Date(2026, 2, 30, 9, 41);
test.each([
  [new Date(2026, 2, 30, 0, 0), '今天 00:00', '今天 00:00'],
  [new Date(2026, 2, 29, 23, 59, 59, 999), '昨天 23:59', '昨天 23:59'],
  [new Date(2026, 2, 29, 0, 0), '昨天 00:00', '昨天 00:00'],
  [new Date(2026, 2, 28, 23, 59), '03-28', '03-28 23:59'],
  [new Date(2026, 2, 31, 0, 0), '03-31', '03-31 00:00'],
  [new Date(2026, 0, 1, 0, 5), '01-01', '01-01 00:05'],
  [new Date(2025, 11, 31, 8, 5), '2025-12-31', '2025-12-31 08:05'],
])('%s is shown as "%s" or "%s"', (time, short, long) => {
  expect(formatListTime(time, dayBounds(now))).toBe(short);
  expect(formatListDateTime(time.getTime(), dayBounds(now))).toBe(long);
});

const online = (fileType: string) => item({ name: fileType, fileType });
const all = [
  item({ name: 'dir', isDir: true }),
  ...['a.pptx', 'b.pdf', 'c.jpg', 'd.mp3', 'e.zip'].map(name => item({ name })),
  online('valdren_slide'),
  online('valdren_mindmap'),
];
test.each([
  ['all', 'ppt', all.map(({ name }) => name)],
  ['doc', 'all', ['a.pptx', 'b.pdf', 'valdren_slide', 'valdren_mindmap']],
  ['doc', 'ppt', ['a.pptx', 'valdren_slide']],
  ['doc', 'valdrenDoc', ['valdren_mindmap']],
  ['music', 'ppt', ['d.mp3']],
  ['other', 'all', ['e.zip']],
  ['note', 'all', []],
] as const)('the tab %s with the sub-tab %s shows %j', (tab, docSubTab, names) =>
  expect(all.filter(typeTabFilter(tab, docSubTab)).map(({ name }) => name)).toEqual(names),
);

const mixed = [
  item({ name: 'b.txt', size: 2 }),
  item({ name: '张', isDir: true, size: 9 }),
  item({ name: 'file10', size: 2 }),
  item({ name: '李', isDir: true }),
  item({ name: 'file2', size: 1 }),
];
test.each([
  [null, 'asc', '张 李 b.txt file10 file2'],
  ['name', 'asc', '李 张 b.txt file10 file2'],
  ['name', 'desc', '张 李 file2 file10 b.txt'],
  ['size', 'desc', '张 李 b.txt file10 file2'],
  ['size', 'asc', '李 张 file2 b.txt file10'],
  ['type', 'desc', '张 李 b.txt file10 file2'],
] as const)('sorted by %s (%s): %s', (sortBy, sortDir, names) => {
  const sort: SortSpec = { sortBy, sortDir };
  expect(
    mixed
      .toSorted(itemComparison(sort))
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names);
});

test.each([
  ['', 'other'],
  ['a.jpg b.mp4', 'photo'],
  ['a.jpg dir/', 'folder'],
  ['a.cpp', 'document'],
  ['a.zip', 'other'],
])('a selection of "%s" counts as %s', (names, category) => {
  const items = names
    .split(' ')
    .filter(Boolean)
    .map(name => item({ name, isDir: name.endsWith('/') }));
  expect(itemCategoryOf(items)).toBe(category);
});
