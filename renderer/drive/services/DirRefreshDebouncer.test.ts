import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DirRefreshDebouncer } from './DirRefreshDebouncer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a row of uploads ends in one refresh, and one that comes during it in one more', async () => {
  const refreshes: string[] = [];
  const debouncer = new DirRefreshDebouncer(async dirKey => {
    refreshes.push(dirKey);
    await new Promise(resolve => setTimeout(resolve, 500));
    throw new Error('no answer');
  });
  for (let upload = 0; upload < 5; upload++) {
    debouncer.schedule('a');
    await vi.advanceTimersByTimeAsync(400);
  }
  debouncer.schedule('b');
  await vi.advanceTimersByTimeAsync(1700);
  expect(refreshes).toEqual(['a']);
  debouncer.schedule('a');
  debouncer.schedule('a');
  await vi.advanceTimersByTimeAsync(5000);
  expect(refreshes).toEqual(['a', 'b', 'a']);
});
