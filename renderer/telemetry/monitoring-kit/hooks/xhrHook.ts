import { Observers } from './Observers';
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
  const { open, send, setRequestHeader } = prototype;

  prototype.open = function (this: XMLHttpRequest, ...given: unknown[]) {
    const sent = requestChanges.length ? given.with(1, changedAddress(absolute(given[1]))) : given;
    Reflect.apply(open, this, sent);
    opened.get(this)?.stop?.();
    opened.set(this, { method: String(sent[0]), address: absolute(sent[1]), headers: {} });
  } as typeof open;

  prototype.setRequestHeader = function (this: XMLHttpRequest, ...given) {
    Reflect.apply(setRequestHeader, this, given);
    const about = opened.get(this);
    if (about) about.headers[given[0]] = String(given[1]);
  };

  prototype.send = function (this: XMLHttpRequest, ...given) {
    const about = opened.get(this);
    if (about && requestChanges.length) {
      const named = Object.keys(about.headers).map(name => name.toLowerCase());
      for (const { name, value } of addedHeaders(about.address)) {
        if (!named.includes(name)) this.setRequestHeader(name, value);
      }
    }
    if (observers.isEmpty || !about) return Reflect.apply(send, this, given);
    const watched = watch(this, about, given[0]);
    try {
      return Reflect.apply(send, this, given);
    } catch (error) {
      // It stood still for its answer, and there is none.
      watched('error');
      throw error;
    }
  };
}

function watch(request: XMLHttpRequest, about: Opened, body: unknown): (failure?: XhrFailure) => void {
  const { address, method, headers } = about;
  const call: XhrCall = { request, address, method, headers, body, startedAt: performance.now() };
  let failure: XhrFailure | undefined;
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
  const stop = () => {
    for (const [name, listener] of listeners) request.removeEventListener(name, listener);
    about.stop = undefined;
  };
  about.stop?.();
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
