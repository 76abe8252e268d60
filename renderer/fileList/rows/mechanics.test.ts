import { expect, test } from 'vitest';
import { DirectoryStack } from '../../files/walk/DirectoryStack';
import { readSort } from '../preferences';
import { edgeScrollStep } from './edgeScroll';
import { fileShortcutOf } from './fileShortcuts';

test('the path outlives the screen, but not its root', () => {
  const stack = new DirectoryStack();
  const entry = (key: string) => ({ key, name: key });
  const keys = () =>
    stack
      .getPath()
      .map(({ key }) => key)
      .join('/');
  stack.enter(entry('lost'));
  expect(stack.restoreOrReset(entry('root')).key).toBe('root');
  stack.enter(entry('a'));
  stack.enter(entry('b'));
  stack.jumpTo(2);
  stack.jumpTo(-1);
  stack.replacePath([]);
  expect(keys()).toBe('root/a/b');
  expect(stack.restoreOrReset(entry('root')).key).toBe('b');
  stack.jumpTo(1);
  expect(keys()).toBe('root/a');
  stack.restoreOrReset(entry('other'));
  expect(keys()).toBe('other');
});

test.each([
  [100, -12],
  [116, -6],
  [132, 0],
  [300, 0],
  [484, 6],
  [900, 12],
])('a drag at %i px scrolls a list from 100 to 500 px by %i px', (y, step) =>
  expect(edgeScrollStep(y, { top: 100, bottom: 500 })).toBeCloseTo(step),
);

test.each([
  ['F5', 'onRefresh'],
  ['Ctrl+r', 'onRefresh'],
  ['Ctrl+Shift+R', undefined],
  ['Ctrl+,', 'onOpenSettings'],
  ['Meta+W', 'onCloseWindow'],
  ['Ctrl+d', 'onDownload'],
  ['Meta+C', 'onCopy'],
  ['Ctrl+x', 'onCut'],
  ['Ctrl+v', 'onPaste'],
  ['Meta+Shift+A', undefined],
  ['a', undefined],
  ['F2', 'onRename'],
  ['Shift+F2', undefined],
  ['Enter', 'onPreview'],
  ['Alt+Enter', undefined],
  ['Delete', 'onDelete', undefined],
  ['Shift+Delete', 'onDelete', undefined],
  ['Meta+Backspace', undefined, 'onDelete'],
  ['Ctrl+Backspace', undefined, undefined],
  ['Backspace', undefined, undefined],
] as const)('%s: %s', (text, ...expected) => {
  const modifiers = text.split('+');
  const keys = {
    key: modifiers.pop()!,
    ctrlKey: modifiers.includes('Ctrl'),
    metaKey: modifiers.includes('Meta'),
    shiftKey: modifiers.includes('Shift'),
    altKey: modifiers.includes('Alt'),
  };
  expect(fileShortcutOf(keys, false)).toBe(expected[0]);
  expect(fileShortcutOf(keys, true)).toBe(expected.at(-1));
});

test.each([
  ['{"sortBy":"name","sortDir":"asc"}', { sortBy: 'name', sortDir: 'asc' }],
  ['{"sortBy":"name","sortDir":"up"}', { sortBy: 'name', sortDir: 'desc' }],
  ['{"sortBy":"type","sortDir":"asc"}', { sortBy: 'modifyTime', sortDir: 'desc' }],
  ['null', { sortBy: 'modifyTime', sortDir: 'desc' }],
  ['name', { sortBy: 'modifyTime', sortDir: 'desc' }],
  [undefined, { sortBy: 'modifyTime', sortDir: 'desc' }],
])('the stored order %s is read as %o', (text, sort) =>
  expect(readSort(text, ['name', 'size'])).toEqual(sort),
);
