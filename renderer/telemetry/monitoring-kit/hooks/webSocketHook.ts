/*
 * Watches the page's WebSockets by wrapping the constructor and send. The constructor puts
 * listeners on each new socket, which report opening, errors and refusals; the wrapped send
 * reports messages that were lost. A socket made while nobody watches gets no listeners, even if
 * an observer comes later.
 */
import { Observers } from './Observers';
import { replace } from './replace';

export interface SocketObserver {
  opened?(about: { url: string; duration: number }): void;
  /** It never opened. */
  refused?(about: { url: string; code: number; reason: string; wasClean: boolean }): void;
  failed?(about: { connectUrl: string; readyState: number; msg: string }): void;
}

const observers = new Observers<SocketObserver>();
let isWrapped = false;

/**
 * Indexed by readyState, from 0 for connecting to 3 for closed, so the order matters.
 */
const lostMessages = [
  'Message sending failed, connecting...',
  '',
  'Message sending failed, connection is closing!',
  'Message sending failed, the connection is closed!',
];

export function watchWebSockets(observer: SocketObserver): () => void {
  wrap();
  return observers.add(observer);
}

/** Once for the page, and for good: a listener that leaves must not take the others' away. */
function wrap(): void {
  if (isWrapped) return;
  isWrapped = true;
  window.WebSocket = new Proxy(window.WebSocket, {
    construct(target, given, caller) {
      // Passing the caller on keeps the prototype of a class that extends WebSocket.
      const socket = Reflect.construct(target, given, caller) as WebSocket;
      if (!observers.isEmpty) watch(socket, String(given[0]));
      return socket;
    },
  });
  // Otherwise a socket's constructor would still be the unwrapped one, and no longer equal to
  // window.WebSocket.
  WebSocket.prototype.constructor = WebSocket;
  replace(WebSocket.prototype, 'send', (send, self, given) => {
    Reflect.apply(send, self, given);
    const { url: connectUrl, readyState } = self as WebSocket;
    const msg = lostMessages[readyState];
    if (msg) observers.tell(observer => observer.failed?.({ connectUrl, readyState, msg }));
  });
}

function watch(socket: WebSocket, url: string): void {
  const startedAt = performance.now();
  let hasOpened = false;
  socket.addEventListener('open', () => {
    hasOpened = true;
    const duration = performance.now() - startedAt;
    observers.tell(observer => observer.opened?.({ url, duration }));
  });
  socket.addEventListener('error', () => {
    const msg = 'Unable to retrieve specific error information, please check the browser console!';
    observers.tell(observer => observer.failed?.({ connectUrl: url, readyState: socket.readyState, msg }));
  });
  socket.addEventListener('close', ({ code, reason, wasClean }) => {
    // The end of a connection that had opened isn't told here, nor is a normal closure with code
    // 1000.
    if (!hasOpened && code !== 1000) {
      observers.tell(observer => observer.refused?.({ url, code, reason, wasClean }));
    }
  });
}
