import { expect, test } from 'vitest';
import { treeRows } from './treeRows';

const folder = (key: string, subDirCount?: number) => ({ key, name: key, subDirCount });
const tree = {
  root: folder('root'),
  children: new Map([
    ['root', [folder('a'), folder('b', 0), folder('c')]],
    ['a', [folder('a1', 2)]],
    ['c', []],
  ]),
  expanded: new Set(['root', 'a', 'c']),
};

test('the tree shows what is open, and the new folder below the others of its parent', () =>
  expect(treeRows({ ...tree, newFolderIn: 'a' }).map(({ key, depth }) => `${depth} ${key}`)).toEqual([
    '0 root',
    '1 a',
    '2 a1',
    '2 newFolder',
    '1 b',
    '1 c',
  ]));

test.each([
  ['nothing', {}, ''],
  ['a folder with all below it', { disabledKeys: ['a'] }, 'a a1'],
  ['a folder alone', { selfDisabledKeys: ['a'] }, 'a'],
  ['the root with everything', { disabledKeys: ['root'] }, 'root a a1 b c'],
])('%s can be kept from being chosen', (_what, disabled, keys) => {
  const rows = treeRows({ ...tree, ...disabled });
  expect(rows.flatMap(row => (row.type === 'folder' && row.isDisabled ? [row.key] : [])).join(' ')).toBe(
    keys,
  );
});

test('only a folder that surely has no sub-folders has no arrow', () =>
  expect(treeRows(tree).flatMap(row => (row.type === 'folder' && !row.canExpand ? [row.key] : []))).toEqual([
    'b',
  ]));
