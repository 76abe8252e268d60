import type { KitPlugin } from '../core/KitPlugin';
import { socketError } from '../core/socketError';
import { watchWebSockets } from '../hooks/webSocketHook';

/** Which connections open, and which don't. */
export const websocket: KitPlugin = {
  name: 'websocket',
  start({ kit, publish }) {
    /** The last connection to these addresses was refused. */
    const refused = new Set<string>();
    return watchWebSockets({
      opened({ url, duration }) {
        const about = { url, duration, successFlag: true, retryFlag: refused.delete(url) };
        publish({ msg: 'WebSocket connection succeeded', type: 'websocket', ...about });
      },
      refused({ url, ...closing }) {
        const about = { ...closing, url, successFlag: false, retryFlag: refused.has(url) };
        publish({ msg: 'WebSocket connection failed', type: 'websocket', ...about });
        refused.add(url);
      },
      failed(about) {
        // Else the error plugin tells it.
        if (kit.config.websocketHack) return;
        publish({ msg: socketError(about), level: 'websocket_error', type: 'websocket' });
      },
    });
  },
};
