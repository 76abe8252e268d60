import { expect, test } from 'vitest';
import { scaleAfterWheel } from './pictureScale';

test.each([
  { scale: 1, up: 1.1, down: 0.9 },
  { scale: 4, up: 4, down: 3.9 },
  { scale: 0.3, up: 0.4, down: 0.25 },
  { scale: 0.25, up: 0.3, down: 0.25 },
])('the wheel takes a picture from $scale to $up or $down', ({ scale, up, down }) => {
  expect([scaleAfterWheel(scale, -120), scaleAfterWheel(scale, 120)]).toEqual([up, down]);
});
