import { once } from 'node:events';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { awakeLimit } from './awakeLimit';

test('an answer that came while the machine stood still is not too late, one that never comes is', async () => {
  const { signal } = awakeLimit(1100);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1200);
  // What has arrived is read in the first turn.
  for (let turn = 0; turn < 2; turn++) await nextTurn();
  expect(signal.aborted).toBe(false);
  await once(signal, 'abort');
});
