import { expect, test } from 'vitest';
import { roomIn, wholeWithin } from './wholeWithin';

const screen = { x: 0, y: 30, width: 1920, height: 1050 };
const frame = { left: 1, right: 1, top: 20, bottom: 5 };

test.each([
  { when: 'fits', wanted: [300, 200, 1280, 800], given: [300, 200, 1280, 800] },
  { when: 'hangs out at the bottom right', wanted: [1800, 900, 1280, 800], given: [639, 275, 1280, 800] },
  { when: 'has its title under a bar', wanted: [-40, 0, 1280, 800], given: [1, 50, 1280, 800] },
  { when: 'is larger than the screen', wanted: [0, 0, 4000, 4000], given: [1, 50, 1918, 1025] },
])('a window that $when', ({ wanted, given }) => {
  const [x, y, width, height] = wanted as [number, number, number, number];
  expect(Object.values(wholeWithin(roomIn(screen, frame), { x, y, width, height }))).toEqual(given);
});
