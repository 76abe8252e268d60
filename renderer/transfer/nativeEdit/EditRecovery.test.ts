import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { NativeEditChange } from '../../../common/nativeOpen';
import { EditRecovery } from './EditRecovery';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

test.each<{ what: string; failures: number; triedAt: number[]; isTold: boolean }>([
  { what: 'fails twice', failures: 2, triedAt: [0, 30, 150], isTold: false },
  { what: 'always fails', failures: 9, triedAt: [0, 30, 150, 750], isTold: true },
])('a recovery that $what', async ({ failures, triedAt, isTold }) => {
  const tries: number[] = [];
  const onGivenUp = vi.fn();
  const recovery = new EditRecovery({
    list: async () => [{ fileId: 'good' }, { fileId: 'bad' }] as NativeEditChange[],
    async restore({ fileId }) {
      if (fileId === 'good') return;
      tries.push(Date.now() / 1000);
      if (tries.length <= failures) throw new Error('offline');
    },
    onGivenUp,
  });
  void recovery.recover();
  void recovery.recover();
  await vi.advanceTimersByTimeAsync(3600_000);
  expect([tries, onGivenUp.mock.calls.length > 0]).toEqual([triedAt, isTold]);
});
