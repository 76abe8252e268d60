import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type PoolProgress, type StallActivity, StallWatchdog } from './StallWatchdog';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const seconds = (count: number) => count * 1000;
const untilEnd = 900;

interface Story {
  task: string;
  /** What happens each second. */
  each?(second: number, watchdog: StallWatchdog, pool: PoolProgress): void;
  activity?(second: number): StallActivity | undefined;
  hasRecentActivity?(second: number): boolean;
  ends?: { at: number; as: 'idle' | 'start_timeout' };
}

const waiting: StallActivity = { enqueued: true, allowExtendedWait: false };

test.for<Story>([
  { task: 'never moves', ends: { at: 120, as: 'idle' } },
  { task: 'gets a byte every 119 s', each: (at, dog) => at % 119 === 0 && dog.advance(at) },
  { task: 'tells the same count again', each: (_, dog) => dog.advance(5), ends: { at: 121, as: 'idle' } },
  {
    task: 'waits while others get on',
    each: (_, __, pool) => (pool.lastAdvanceAt = performance.now()),
    ends: { at: 600, as: 'start_timeout' },
  },
  {
    task: 'waits until the others stop, too',
    each: (at, _, pool) => at < 200 && (pool.lastAdvanceAt = performance.now()),
    ends: { at: 319, as: 'idle' },
  },
  {
    task: 'sends bytes that no progress tells of',
    hasRecentActivity: at => at < 300,
    ends: { at: 300, as: 'idle' },
  },
  { task: 'is unknown to its engine', activity: () => undefined, ends: { at: 120, as: 'idle' } },
  {
    task: 'got its last byte at 50 s, as its engine says',
    activity: at => ({ ...waiting, claimedIdleMs: seconds(at - 50) }),
    ends: { at: 170, as: 'idle' },
  },
  {
    task: 'waits for a slot while the engine is busy',
    activity: () => ({ ...waiting, poolIdleMs: 0 }),
    ends: { at: 600, as: 'start_timeout' },
  },
  {
    task: 'waits for a slot while all are held back',
    activity: () => ({ ...waiting, poolIdleMs: 0, allowExtendedWait: true }),
  },
])('a task that $task', ({ each, activity, hasRecentActivity, ends }) => {
  let second = 0;
  const ended: unknown[] = [];
  const poolProgress: PoolProgress = {};
  const watchdog = new StallWatchdog({
    onTimeout: as => ended.push({ at: second, as }),
    poolProgress,
    hasRecentActivity: hasRecentActivity && (() => hasRecentActivity(second)),
    readActivity: activity && (() => activity(second)),
  });
  while (++second <= untilEnd) {
    vi.advanceTimersByTime(seconds(1));
    each?.(second, watchdog, poolProgress);
  }
  expect(ended).toEqual(ends ? [ends] : []);
  watchdog.dispose();
  vi.advanceTimersByTime(seconds(untilEnd));
  expect(ended).toHaveLength(ends ? 1 : 0);
});
