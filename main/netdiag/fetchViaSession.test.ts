import { expect, onTestFinished, test, vi } from 'vitest';
import type { CountedRequest } from '../../shell/types';
import { fetchViaSession } from './fetchViaSession';

test.each([
  { browser: 'quick', cookiesMs: 10, outcome: '请求超时' },
  { browser: 'slow', cookiesMs: 2000, outcome: 200 },
])('an answer after 15 seconds from a $browser browser: $outcome', async ({ cookiesMs, outcome }) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const session = {
    cookiesFor: () => new Promise<[]>(resolve => setTimeout(resolve, cookiesMs, [])),
    count: ({ signal, onHead }: CountedRequest) =>
      new Promise<void>((_resolve, reject) => {
        signal!.addEventListener('abort', () => reject(signal!.reason));
        setTimeout(() => onHead?.(200, {}), 15_000);
      }),
  };
  const answer = fetchViaSession(session, 'http://site.localhost/').catch(error => error.message);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await answer).toBe(outcome);
});
