import type { KitPlugin } from '../core/KitPlugin';

/** What still waits when the page goes leaves with it. */
export const close: KitPlugin = {
  name: 'close',
  start({ kit, listen }) {
    listen(window, 'unload', () => kit.clearThrottleCache());
    return undefined;
  },
};
