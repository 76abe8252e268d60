/*
 * Watches XMLHttpRequest by wrapping three of its methods. open notes address and method,
 * setRequestHeader adds the headers, and send applies the header changes, attaches listeners and
 * tells observers of the start. The end is told once loadend comes, or when send throws. What is
 * known of a request between these calls sits in one record per request, and its stop function
 * exists only while the request is being watched.
 */
import { Observers } from './Observers';
import { replace } from './replace';
import { addedHeaders, changedAddress, requestChanges } from './requestChanges';

export type XhrFailure = 'abort' | 'error' | 'timeout';

export interface XhrCall {
  request: XMLHttpRequest;
  address: string;
  method: string;
  headers: Record<string, string>;
  body: unknown;
  startedAt: number;
}

export interface XhrObserver {
  started?(call: XhrCall): void;
  /** The request is in another state, or more of its answer has come. */
  moved?(call: XhrCall): void;
  ended?(call: XhrCall, failure?: XhrFailure): void;
}

interface Opened {
  address: string;
  method: string;
  headers: Record<string, string>;
  /** Takes the listeners of the last send away. */
  stop?(): void;
}

const observers = new Observers<XhrObserver>();
/**
 * Weak, so that the notes don't keep a finished request in memory.
 */
const opened = new WeakMap<XMLHttpRequest, Opened>();
let isWrapped = false;

export function watchXhr(observer: XhrObserver): () => void {
  wrap();
  return observers.add(observer);
}

/** Once for the page, and for good: somebody else may have wrapped it since. */
function wrap(): void {
  if (isWrapped) return;
  isWrapped = true;
  const { prototype } = XMLHttpRequest;

  replace(prototype, 'open', (open, self, given) => {
    const address = absolute(given[1]);
    // What is no address goes on as it is: the browser refuses it.
    const sent = requestChanges.length && address ? given.with(1, changedAddress(address)) : given;
    // If this throws, the notes on the earlier opening stay as they were.
    Reflect.apply(open, self, sent);
    const request = self as XMLHttpRequest;
    // Opening again drops the earlier send, so its listeners go, and observers aren't told of an
    // end.
    opened.get(request)?.stop?.();
    // Fresh headers, because open clears those set before.
    opened.set(request, { method: String(sent[0]), address: absolute(sent[1]), headers: {} });
  });

  replace(prototype, 'setRequestHeader', (setRequestHeader, self, given) => {
    // First the original: a header that the browser refuses with an exception is never noted.
    Reflect.apply(setRequestHeader, self, given);
    const about = opened.get(self as XMLHttpRequest);
    if (about) about.headers[String(given[0])] = String(given[1]);
  });

  replace(prototype, 'send', (send, self, given) => {
    const request = self as XMLHttpRequest;
    const about = opened.get(request);
    if (about && requestChanges.length) {
      const named = Object.keys(about.headers).map(name => name.toLowerCase());
      for (const { name, value } of addedHeaders(about.address)) {
        // This runs through the wrapper above, so the added header also shows in the call that
        // observers get. Only the page's names were lowered, so added names must be in lower case
        // to be recognised.
        if (!named.includes(name)) request.setRequestHeader(name, value);
      }
    }
    // One that is under way can't be sent again, and goes on.
    if (observers.isEmpty || !about || about.stop) return Reflect.apply(send, self, given);
    const watched = watch(request, about, given[0]);
    try {
      return Reflect.apply(send, self, given);
    } catch (error) {
      // A synchronous request fails here, and not by an event.
      watched('error');
      throw error;
    }
  });
}

function watch(request: XMLHttpRequest, about: Opened, body: unknown): (failure?: XhrFailure) => void {
  const { address, method, headers } = about;
  const call: XhrCall = { request, address, method, headers, body, startedAt: performance.now() };
  let failure: XhrFailure | undefined;
  // Abort, error and timeout come before loadend and only leave their name in failure; loadend
  // then tells it. Without one of them the end is told with undefined, meaning an answer came.
  const end = (failed = failure) => {
    stop();
    observers.tell(observer => observer.ended?.(call, failed));
  };
  const listeners: [string, () => void][] = [
    ['readystatechange', () => observers.tell(observer => observer.moved?.(call))],
    ...(['abort', 'error', 'timeout'] as const).map((name): [string, () => void] => [
      name,
      () => {
        failure = name;
      },
    ]),
    ['loadend', () => end()],
  ];
  // Clearing about.stop marks the request as free, so that its next send is watched again.
  const stop = () => {
    for (const [name, listener] of listeners) request.removeEventListener(name, listener);
    about.stop = undefined;
  };
  // The listeners are on before the request is sent, so no event is missed.
  for (const [name, listener] of listeners) request.addEventListener(name, listener);
  about.stop = stop;
  observers.tell(observer => observer.started?.(call));
  return end;
}

function absolute(address: unknown): string {
  try {
    return new URL(String(address), document.baseURI).href;
  } catch {
    return '';
  }
}
