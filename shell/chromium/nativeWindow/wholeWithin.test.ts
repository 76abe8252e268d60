import { expect, test } from 'vitest';
import { wholeWithin } from './wholeWithin';

const screen = { x: 0, y: 30, width: 1920, height: 1050 };
const frame = { left: 1, right: 1, top: 20, bottom: 5 };
const minimum = { width: 960, height: 600 };

test.each([
  { when: 'fits', wanted: [300, 200, 1280, 800], given: [300, 200, 1280, 800] },
  { when: 'hangs out at the bottom right', wanted: [1800, 900, 1280, 800], given: [639, 275, 1280, 800] },
  { when: 'has its title under a bar', wanted: [-40, 0, 1280, 800], given: [1, 50, 1280, 800] },
  { when: 'is larger than the screen', wanted: [0, 0, 4000, 4000], given: [1, 50, 1918, 1025] },
  {
    when: 'fits nowhere',
    area: { ...screen, width: 800, height: 500 },
    wanted: [100, 100, 1280, 800],
    given: [1, 50, 960, 600],
  },
])('a window that $when', ({ area = screen, wanted, given }) => {
  const [x, y, width, height] = wanted as [number, number, number, number];
  expect(Object.values(wholeWithin(area, { x, y, width, height }, frame, minimum))).toEqual(given);
});
