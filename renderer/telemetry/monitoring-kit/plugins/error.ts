/*
 * Turns three kinds of failure into published records: uncaught script errors on the window,
 * promise rejections without a handler, and elements whose file did not load, heard on the
 * document. Each listener drops what has no usable text or address before it publishes. Failed web
 * sockets join them only when the config asks for it.
 */
import { isPlainRecord } from '../../../../common/isRecord';
import type { KitPlugin } from '../core/KitPlugin';
import { socketError } from '../core/socketError';
import { stringifyError } from '../core/texts';
import { isUntoldError } from '../core/vocabulary';
import { watchWebSockets } from '../hooks/webSocketHook';

const levelsByTag: Record<string, string> = {
  script: 'script_error',
  link: 'css_error',
  img: 'image_error',
  audio: 'media_error',
  video: 'media_error',
};

/**
 * The ending of the address goes before the tag: a link that preloads a.js gives script_error, not
 * css_error. With a query, as in a.js?v=1, the ending does not match and the tag decides. Unlisted
 * tags give undefined, and nothing is told.
 */
const levelOf = (address: string, tag: string): string | undefined =>
  address.endsWith('.js')
    ? 'script_error'
    : address.endsWith('.css')
      ? 'css_error'
      : levelsByTag[tag.toLowerCase()];

/** What fails in the page and is caught by nobody. */
export const error: KitPlugin = {
  name: 'error',
  start({ kit, publish, listen }) {
    listen<ErrorEvent>(window, 'error', event => {
      const message = stringifyError(event.message);
      // The load of an element has no message.
      if (!(event instanceof ErrorEvent) || !message || isUntoldError(message)) return;
      const place = `${event.filename}:${event.lineno}:${event.colno}`;
      const trail = event.error === undefined || event.error === null ? '' : stringifyError(event.error);
      publish({
        level: 'error',
        errorMsg: message,
        originEvent: event,
        msg: `${message} @ (${place})\n          \n${trail}`,
      });
    });
    listen<PromiseRejectionEvent>(window, 'unhandledrejection', event => {
      const { reason } = event;
      const text = stringifyError(reason);
      if (!text) return;
      const told =
        reason instanceof Error || isPlainRecord(reason) ? (reason as Record<string, unknown>) : {};
      // A rejected record whose errMsg is "no net" is told as that, a bare string by its own text.
      // Only errorMsg is cut to 150 characters; msg keeps the whole text.
      const errorMsg = String(told.message || told.errMsg || text).slice(0, 150);
      publish({ level: 'promise_error', msg: `PROMISE_ERROR: ${text}`, errorMsg, originEvent: event });
    });
    listen(document, 'error', event => {
      const { target } = event;
      if (!(target instanceof Element)) return;
      const { src, href } = target as unknown as Record<string, unknown>;
      const address = src || href;
      // An empty address is dropped here too, since every string includes the empty one.
      if (typeof address !== 'string' || kit.ignores(address) || location.href.includes(address)) return;
      const level = levelOf(address, target.tagName);
      if (level) {
        const errorMsg = kit.profile.namesFailedFiles ? `${target.tagName} load fail ${address}` : undefined;
        publish({ level, msg: `${target.tagName} load fail: ${address}`, errorMsg, originEvent: event });
      }
    });
    if (!kit.config.websocketHack) return undefined;
    return watchWebSockets({
      failed: about => publish({ msg: socketError(about), level: 'websocket_error' }),
    });
  },
};
