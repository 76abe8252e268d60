import { access } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { settledWithin } from './settledWithin';

test('work that went on while the process stood still is done in time', async () => {
  const work = settledWithin(
    access('/').then(() => 'done'),
    200,
  );
  for (const end = performance.now() + 400; performance.now() < end; );
  expect(await work).toBe('done');
  expect(await settledWithin(new Promise(() => {}), 50)).toBeUndefined();
});
