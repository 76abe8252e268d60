import { expect, test } from 'vitest';
import { layOutLines, lineOfRow, linesBetween, shiftAfterChange } from './sectionLines';

/** Headings, of 30 pixels, are written in capitals; rows have 50. */
const layoutOf = (keys: string) =>
  layOutLines(
    [...keys].map(key => {
      const isHeading = key === key.toUpperCase();
      return { key, height: isHeading ? 30 : 50, rowCount: isHeading ? 0 : 1 };
    }),
  );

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

test.each([
  { change: 'nobody has scrolled', scrollTop: 0, now: 'AxbcDe', shift: 0 },
  { change: 'a row comes above', scrollTop: 85, now: 'AxbcDe', shift: 50 },
  { change: 'a row comes below', scrollTop: 85, now: 'AbcDxe', shift: 0 },
  { change: 'the topmost row goes', scrollTop: 85, now: 'AbDe', shift: -50 },
  { change: 'another list comes', scrollTop: 85, now: 'Xyz', shift: 0 },
])('what is on the screen stays there when $change', ({ scrollTop, now, shift }) => {
  expect(shiftAfterChange(layoutOf('AbcDe'), layoutOf(now), scrollTop)).toBe(shift);
});
