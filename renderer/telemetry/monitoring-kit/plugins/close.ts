import type { KitPlugin } from '../core/KitPlugin';

/** What still waits when the page goes leaves with it. */
export const close: KitPlugin = {
  name: 'close',
  start({ kit }) {
    const leaving = new AbortController();
    window.addEventListener('unload', () => kit.guard(() => kit.clearThrottleCache()), {
      signal: leaving.signal,
    });
    return () => leaving.abort();
  },
};
