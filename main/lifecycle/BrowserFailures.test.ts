import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { Signal } from '../../shell/signal';
import { BrowserFailures } from './BrowserFailures';

afterEach(() => void vi.useRealTimers());

test('the client starts anew and says so once, but not a third time within ten minutes', () => {
  vi.useFakeTimers();
  const userData = mkdtempSync(path.join(tmpdir(), 'harbel-failures-'));
  onTestFinished(() => rmSync(userData, { recursive: true }));
  let isQuitting = false;
  /** A run of the client that ends with its browser: whether it spoke, and whether it starts anew. */
  const run = () => {
    const childProcessGone = new Signal<[string, string, number | undefined]>();
    const [relaunch, show] = [vi.fn(), vi.fn()];
    const failures = new BrowserFailures({
      app: { childProcessGone, relaunch },
      userData,
      notificationPopup: { show },
      quit: { isQuitting: () => isQuitting },
      language: () => 'zh-CN',
    });
    failures.watch();
    failures.tell();
    failures.tell();
    childProcessGone.emit('browser', 'SIGSEGV', undefined);
    return [show.mock.calls.length, relaunch.mock.calls.length];
  };
  expect(run()).toEqual([0, 1]);
  expect(run()).toEqual([1, 1]);
  expect(run()).toEqual([1, 0]);
  expect(run()).toEqual([0, 0]);
  vi.advanceTimersByTime(10 * 60_000);
  isQuitting = true;
  expect(run()).toEqual([0, 0]);
  isQuitting = false;
  expect(run()).toEqual([0, 1]);
});
