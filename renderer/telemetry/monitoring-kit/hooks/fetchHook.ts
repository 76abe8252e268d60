import { isPlainRecord } from '../../../../common/isRecord';
import { Observers } from './Observers';
import { replace } from './replace';
import { addedHeaders, changedAddress, requestChanges } from './requestChanges';

export interface FetchCall {
  address: string;
  method: string;
  /** Only what is text. */
  body: unknown;
  /** Has the body, which can be copied until the call is sent. */
  request?: Request;
  headers(): Headers;
  startedAt: number;
}

export interface FetchObserver {
  started?(call: FetchCall): void;
  /** Before the page has it: its body can still be copied. */
  answered?(call: FetchCall, response: Response): void;
  failed?(call: FetchCall, failure: unknown): void;
}

/** The kit's own way out. Nobody watches it. */
export const untouchedFetch = globalThis.fetch;

type Given = Parameters<typeof fetch>;

const observers = new Observers<FetchObserver>();
let isWrapped = false;

export function watchFetch(observer: FetchObserver): () => void {
  wrap();
  return observers.add(observer);
}

/** Once for the page, and for good: somebody else may have wrapped it since. */
function wrap(): void {
  if (isWrapped) return;
  isWrapped = true;
  replace(globalThis, 'fetch', (original, self, given) => {
    if (observers.isEmpty && !requestChanges.length) return Reflect.apply(original, self, given);
    const send = (sent: Given) =>
      watched(sent, () => Reflect.apply(original, self, sent) as Promise<Response>);
    const sent = changed(given as Given);
    return sent instanceof Promise ? sent.then(send) : send(sent);
  });
}

function watched(sent: Given, send: () => Promise<Response>): Promise<Response> {
  const call = callOf(...sent);
  if (call) observers.tell(observer => observer.started?.(call));
  const answer = send();
  if (!call) return answer;
  // Not beside it: a failure that nobody handles must stay one.
  return answer.then(
    response => {
      observers.tell(observer => observer.answered?.(call, response));
      return response;
    },
    (failure: unknown) => {
      observers.tell(observer => observer.failed?.(call, failure));
      throw failure;
    },
  );
}

function changed(given: Given): Given | Promise<Given> {
  if (!requestChanges.length || !given.length) return given;
  const [input, init] = given;
  try {
    const request = input instanceof Request ? input : undefined;
    const address = request?.url ?? new URL(String(input), document.baseURI).href;
    const other = changedAddress(address);
    const headers = new Headers(init?.headers ?? request?.headers);
    for (const { name, value } of addedHeaders(address)) if (!headers.has(name)) headers.set(name, value);
    const how = { ...init, headers };
    if (request && other !== address) return elsewhere(request, other).then(moved => [moved, how]);
    return [other === address ? input : other, how];
  } catch {
    return given;
  }
}

/** The same request to another address. Its body goes whole: many servers take none piece by piece. */
async function elsewhere(request: Request, address: string): Promise<Request> {
  const { method, headers, mode, credentials, cache, redirect, referrer, signal } = request;
  const { referrerPolicy, integrity } = request;
  const how = {
    method,
    headers,
    mode,
    credentials,
    cache,
    redirect,
    referrer,
    signal,
    referrerPolicy,
    integrity,
  };
  const moved = new Request(address, how);
  return request.body ? new Request(moved, { body: await request.arrayBuffer() }) : moved;
}

/** Not an iterator: it would have nothing left for the request. */
const isReadable = (headers: unknown): boolean =>
  headers instanceof Headers || Array.isArray(headers) || isPlainRecord(headers);

/** Reads nothing that can be read only once. */
function callOf(input: RequestInfo | URL, init?: RequestInit): FetchCall | undefined {
  try {
    const request = input instanceof Request ? input : undefined;
    const address = request?.url ?? new URL(String(input), document.baseURI).href;
    const body = init?.body;
    return {
      address,
      method: init?.method ?? request?.method ?? 'get',
      body: typeof body === 'string' || body instanceof URLSearchParams ? String(body) : undefined,
      request: body ? undefined : request,
      headers: () => new Headers(isReadable(init?.headers) ? init?.headers : request?.headers),
      startedAt: performance.now(),
    };
  } catch {
    return undefined; // The request will fail for the same reason.
  }
}
