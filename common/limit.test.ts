import { access } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { giveUpAfter } from './limit';

test('what came while the machine stood still is not given up, what never comes is', async () => {
  const giveUp = vi.fn();
  const answer = access('/').then(giveUpAfter(200, giveUp));
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 600);
  await answer;
  expect(giveUp).not.toHaveBeenCalled();
  giveUpAfter(200, giveUp);
  await vi.waitFor(() => expect(giveUp).toHaveBeenCalledOnce());
});
