import { expect, test, vi } from 'vitest';
import { PacedWork } from './PacedWork';

test('what somebody types on and on is taken in time, also where keys leave no room for a timer', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0);
  const work = vi.fn();
  const paced = new PacedWork(work);
  for (let at = 0; at <= 4000; at += 100) {
    now.mockReturnValue(at);
    paced.soon();
  }
  expect(work).toHaveBeenCalledTimes(1);
});
