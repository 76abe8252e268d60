import { expect, test } from 'vitest';
import { placesUnder } from './marqueeGeometry';

/** Ten cards, three in a row, with 10 px between them. */
const cards = {
  count: 10,
  columns: 3,
  left: 20,
  top: 50,
  width: 90,
  height: 90,
  columnPitch: 100,
  rowPitch: 100,
};

test.each([
  ['beside them', [0, 0, 20, 900], []],
  ['between two rows', [0, 140, 900, 150], []],
  ['over a corner', [109, 139, 111, 141], [0]],
  ['over four', [109, 139, 121, 151], [0, 1, 3, 4]],
  ['over the last column', [250, 0, 900, 900], [2, 5, 8]],
  ['beyond the last card', [0, 340, 900, 900], [9]],
  ['over all', [0, 0, 900, 900], [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
] as const)('a band %s', (_where, [left, top, right, bottom], places) =>
  expect(placesUnder({ left, top, right, bottom }, cards)).toEqual(places),
);
