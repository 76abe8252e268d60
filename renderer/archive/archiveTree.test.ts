import { expect, test } from 'vitest';
import { mapArchiveList } from '../drive/api/archives';
import { type ArchiveEntry, buildCompressFileTree } from '../drive/services/archiveTree';
import { entriesAt, pathsToUnpack } from './archiveLevels';

/** Paths that end with "/" are those of folders. */
const treeOf = (...paths: string[]) =>
  buildCompressFileTree(
    mapArchiveList({ files: paths.map(name => ({ name, is_dir: name.endsWith('/'), length: 1 })) }),
  );

const outline = (entries: ArchiveEntry[]): string =>
  entries.map(({ name, children }) => (children ? `${name}[${outline(children)}]` : name)).join(' ');

test.each([
  { paths: ['a/', 'a/b'], tree: 'a[b]' },
  { paths: ['a/b/c', 'a/b/', 'a/', 'd'], tree: 'a[b[c]] d' },
  { paths: ['a/', 'a//b', '/a/c'], tree: 'a[b c]' },
  { paths: ['a/', 'a/b', 'c/d'], tree: 'a[b] d' },
  { paths: [], tree: '' },
])('$paths are shown as $tree', ({ paths, tree }) => {
  expect(outline(treeOf(...paths))).toBe(tree);
});

const tree = treeOf('a/', 'a/b/', 'a/b/c', 'a/d', 'e/', 'f');

test.each([
  { crumbs: [], shown: 'a[b[c] d] e[] f' },
  { crumbs: ['a/', 'a/b/'], shown: 'c' },
  { crumbs: ['a/', 'gone/'], shown: '' },
])('below $crumbs lies $shown', ({ crumbs, shown }) => {
  const path = ['', ...crumbs].map(path => ({ name: path, path }));
  expect(outline(entriesAt(tree, path))).toBe(shown);
});

test.each([
  { selected: [], unpacked: [] },
  { selected: ['f'], unpacked: ['f'] },
  { selected: ['a/', 'f'], unpacked: ['a/b/c', 'a/d', 'f'] },
  { selected: ['e/', 'f'], unpacked: ['f'] },
  { selected: ['e/'], unpacked: undefined },
])('with $selected selected, $unpacked are unpacked', ({ selected, unpacked }) => {
  expect(pathsToUnpack(tree.filter(({ path }) => selected.includes(path)))).toEqual(unpacked);
});
