import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ByteRateLimiter } from './ByteRateLimiter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const rate = 100 * 1024;
const { signal } = new AbortController();

test('bytes pass in small parts at the given rate, in the order of the questions', async () => {
  const limiter = new ByteRateLimiter();
  limiter.setRate(rate);
  const grants: { who: string; bytes: number }[] = [];
  const ask = async (who: string) => {
    for (let left = 50 * 1024; left > 0; ) {
      const bytes = await limiter.take(left, signal);
      grants.push({ who, bytes });
      left -= bytes;
    }
  };
  void ask('first');
  void ask('second');
  await vi.advanceTimersByTimeAsync(500);
  const sum = grants.reduce((total, { bytes }) => total + bytes, 0);
  expect(sum).toBeGreaterThan(rate * 0.45);
  expect(sum).toBeLessThanOrEqual(rate * 0.6);
  expect(Math.max(...grants.map(({ bytes }) => bytes))).toBe(5120);
  expect(grants.slice(0, 4).map(({ who }) => who)).toEqual(['first', 'second', 'first', 'second']);
});

test('who gives up makes room, and without a limit everybody goes at once', async () => {
  const limiter = new ByteRateLimiter();
  limiter.setRate(1);
  const giveUp = new AbortController();
  const waits = [limiter.take(1000, giveUp.signal), limiter.take(2000, signal), limiter.take(3000, signal)];
  giveUp.abort();
  expect(await waits[0]).toBe(0);
  limiter.setRate(0);
  expect(await Promise.all(waits)).toEqual([0, 2000, 3000]);
  expect(await limiter.take(4000, giveUp.signal)).toBe(0);
});
