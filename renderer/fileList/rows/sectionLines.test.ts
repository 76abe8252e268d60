import { expect, test } from 'vitest';
import { layOutLines, lineOfRow, linesBetween, placeOfRow, rowBelow, rowsBetween } from './sectionLines';
import { shiftAfterChange } from './shiftAfterChange';

/** Headings, of 30 pixels, are written in capitals; rows have 50. */
const layoutOf = (keys: string) => {
  const isHeading = (key: string) => key === key.toUpperCase();
  const rows = [...keys].filter(key => !isHeading(key));
  return layOutLines(
    [...keys].map(key => ({ key, height: isHeading(key) ? 30 : 50, rowCount: isHeading(key) ? 0 : 1 })),
    { count: rows.length, idAt: index => rows[index]! },
  );
};

/** Cards of 50 pixels, three side by side, under the headings before them. */
const gridOf = (...sections: string[]) => {
  const rows = sections.flatMap(cards => [...cards.slice(1)]);
  return layOutLines(
    sections.flatMap(([heading, ...cards]) => [
      { key: heading!, height: 30, rowCount: 0 },
      ...(cards.length ? [{ key: `${heading} cards`, height: 50, rowCount: cards.length }] : []),
    ]),
    { count: rows.length, idAt: index => rows[index]! },
    3,
  );
};

test('rows are found under their headings, by their number and by their place', () => {
  const layout = layoutOf('AbcDe');
  expect([0, 1, 2].map(row => layout.lines[lineOfRow(layout, row)]!.key).join('')).toBe('bce');
  for (const [top, bottom, keys] of [
    [0, 29, 'A'],
    [-100, 30, 'Ab'],
    [79, 80, 'bc'],
    [140, 900, 'De'],
    [900, 999, ''],
  ] as const) {
    const { start, end } = linesBetween(layout, top, bottom);
    expect(
      layout.lines
        .slice(start, end)
        .map(({ key }) => key)
        .join(''),
    ).toBe(keys);
  }
});

// A 0, abcd 30 to 130, B 130, ef 160 to 210, C 210, g 240 to 290
const grid = gridOf('Aabcd', 'Bef', 'Cg');

test.each([
  [0, 29, ''],
  [0, 30, 'abc'],
  [85, 135, 'd'],
  [79, 165, 'abcdef'],
  [-50, 9999, 'abcdefg'],
])('between %i and %i px lie the cards "%s"', (top, bottom, cards) => {
  const { start, end } = rowsBetween(grid, top, bottom);
  expect('abcdefg'.slice(start, end)).toBe(cards);
});

test.each([
  ['a', 1, 'd'],
  ['c', 1, 'd'],
  ['d', 1, 'e'],
  ['f', 1, 'g'],
  ['f', -2, 'b'],
  ['b', -1, 'a'],
  ['e', 9, 'g'],
])('from the card %s it is %i lines to %s', (from, by, to) => {
  const row = rowBelow(grid, 'abcdefg'.indexOf(from), by);
  expect('abcdefg'[row]).toBe(to);
});

test('a card lies where its line does', () => expect(placeOfRow(grid, 3)).toEqual({ top: 80, bottom: 130 }));

test.each([
  { change: 'nobody has scrolled', scrollTop: 0, now: 'AxbcDe', shift: 0 },
  { change: 'a row comes above', scrollTop: 85, now: 'AxbcDe', shift: 50 },
  { change: 'a row comes below', scrollTop: 85, now: 'AbcDxe', shift: 0 },
  { change: 'the topmost row goes', scrollTop: 85, now: 'AbDe', shift: -50 },
  { change: 'another list comes', scrollTop: 85, now: 'Xyz', shift: 0 },
])('what is on the screen stays there when $change', ({ scrollTop, now, shift }) => {
  const view = { scrollTop, clientHeight: 100 };
  expect(shiftAfterChange(layoutOf('AbcDe'), layoutOf(now), view)).toBe(shift);
});

test.each([
  { change: 'a card comes above', now: gridOf('Axyabcd', 'Bef', 'Cg'), shift: 0 },
  { change: 'a line of cards comes above', now: gridOf('Axyzabcd', 'Bef', 'Cg'), shift: 50 },
  { change: 'sections join', now: gridOf('Yabcdefg'), shift: -80 },
  { change: 'its section is folded away', now: gridOf('Aabcd', 'B', 'C'), shift: -35 },
])('so do cards when $change', ({ now, shift }) => {
  expect(shiftAfterChange(grid, now, { scrollTop: 165, clientHeight: 40 })).toBe(shift);
});
