import { expect, test } from 'vitest';
import { getGlobalConfig } from './kitConfig';
import { completeMessageOptions } from './message/messageOptions';

test('overrides are laid over a copy of the configuration, and lists are replaced whole', () => {
  const changed = getGlobalConfig({ animation: { include: ['fade'] }, dialog: { closeOnEscKeydown: false } });
  expect(changed).toMatchObject({
    classPrefix: 'lu',
    animation: { include: ['fade'], exclude: [] },
    dialog: { closeOnEscKeydown: false, closeOnOverlayClick: true },
  });
  expect(getGlobalConfig().animation.include).toEqual(['ripple', 'expand', 'fade']);
});

test.each([
  [undefined, 3000],
  [-1, 3000],
  [Number.NaN, 3000],
  ['5000', 3000],
  [0, 0],
  [500, 500],
])('a message asked to last %s ms lasts %s', (duration, lasts) => {
  expect(completeMessageOptions({ duration: duration as number }).duration).toBe(lasts);
});
