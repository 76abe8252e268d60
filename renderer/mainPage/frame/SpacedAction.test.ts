import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SpacedAction } from './SpacedAction';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('what is wanted too early is done once, when the time is over', () => {
  const action = vi.fn();
  const spaced = new SpacedAction(30_000, action);
  spaced.run();
  vi.advanceTimersByTime(10_000.4);
  spaced.run();
  spaced.run();
  expect(action).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(20_000);
  expect(action).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(60_000);
  expect(action).toHaveBeenCalledTimes(2);
});
