import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { Stop } from '../../signal';
import type { CountedRequest, Headers } from '../../types';
import { evaluate } from '../evaluate';
import type { Extension } from '../extension';
import type { Session } from '../protocol';
import type { Exchange, Moved, Reply } from './exchange';
import { lowerCased, type PausedRequest, toEntries } from './fetch';

const unpack = promisify(gunzip);
const idHeader = 'x-host-request';
/** The browser opens no connection to this port. */
const nowhere = 'http://127.0.0.1:1/';
const mostTries = 20;

interface RunningExchange extends Exchange {
  counter?: Counter;
  stopExplaining?: Stop;
  moved?: Moved;
  /** The browser's own name of the request, and why it has failed. */
  networkId?: string;
  reason?: string;
}

interface PackedAnswer {
  status: number;
  headers: Headers;
  body: string;
}

/** Hears of an answer that nobody keeps. */
export type Counter = Pick<CountedRequest, 'onHead' | 'onBytes'>;

/** Requests that the browser sends, from the worker of the extension. */
export class BrowserRequests {
  private readonly running = new Map<string, RunningExchange>();
  private readonly watched = new WeakMap<Session, Promise<void>>();
  private lastId = 0;
  /** So many requests want to know why they fail. */
  private explained = 0;

  constructor(private readonly extension: Extension) {
    extension.told.on((name, value) => {
      if (name !== 'counted') return;
      const { id, head, bytes } = value as { id: string; head?: Omit<PackedAnswer, 'body'>; bytes?: number };
      const { counter, stopExplaining } = this.running.get(id) ?? {};
      if (head) {
        stopExplaining?.();
        counter?.onHead?.(head.status, head.headers);
      }
      if (bytes) counter?.onBytes?.(bytes);
    });
  }

  async exchange(exchange: Exchange): Promise<Reply> {
    const answer = await this.run<PackedAnswer>('sendRequest', exchange);
    if ('movedTo' in answer) return answer;
    return { ...answer, body: await unpack(Buffer.from(answer.body, 'base64')) };
  }

  /** Ends with the last byte, or where the address has moved. */
  count(exchange: Exchange, counter: Counter): Promise<Moved | undefined> {
    return this.run<undefined>('countRequest', { ...exchange, counter });
  }

  private async run<Answer>(name: string, exchange: RunningExchange): Promise<Answer | Moved> {
    const { extension } = this;
    const worker = await extension.worker;
    if (!this.watched.has(worker)) this.watched.set(worker, this.watch(worker));
    await this.watched.get(worker);
    const { url, method, headers, body, signal, onlyHead, mostBytes } = exchange;
    signal?.throwIfAborted();
    const id = String(++this.lastId);
    const running: RunningExchange = { ...exchange, stopExplaining: this.explain(worker) };
    this.running.set(id, running);
    const abort = () => {
      running.counter = undefined;
      extension.call('abortRequest', id).catch(() => {});
    };
    signal?.addEventListener('abort', abort);
    try {
      return await extension.call<Answer>(name, {
        id,
        url,
        method,
        headers,
        onlyHead,
        mostBytes,
        credentials: exchange.cookie === null ? 'omit' : 'include',
        body: body === undefined ? null : Buffer.from(body as string).toString('base64'),
      });
    } catch (error) {
      if (running.moved) return running.moved;
      throw running.reason ? new Error(running.reason) : error;
    } finally {
      signal?.removeEventListener('abort', abort);
      running.stopExplaining?.();
      this.running.delete(id);
    }
  }

  /** The worker's script isn't told why a request fails. The browser tells it, at the price of slower downloads. */
  private explain(worker: Session): Stop {
    if (this.explained++ === 0) {
      void worker.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }).catch(() => {});
    }
    let isOver = false;
    return () => {
      if (isOver) return;
      isOver = true;
      if (--this.explained === 0) void worker.send('Network.disable').catch(() => {});
    };
  }

  /** Requests of the worker pass here, because a script can't set their cookies and origin itself. */
  private async watch(worker: Session): Promise<void> {
    worker.on<PausedRequest>('Fetch.requestPaused', paused => {
      const { requestId } = paused;
      const headers = this.headersFor(paused);
      void worker
        .send(
          headers ? 'Fetch.continueRequest' : 'Fetch.failRequest',
          headers
            ? { requestId, headers: toEntries(headers) }
            : { requestId, errorReason: 'BlockedByClient' },
        )
        .catch(() => {}); // aborted meanwhile
    });
    worker.on<{ requestId: string; errorText: string }>('Network.loadingFailed', failure => {
      const failed = [...this.running.values()].find(({ networkId }) => networkId === failure.requestId);
      if (failed) failed.reason = failure.errorText;
    });
    let passes = false;
    const stop = worker.on<PausedRequest>('Fetch.requestPaused', ({ request }) => {
      passes ||= request.url === nowhere;
    });
    await worker.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
    // A running worker may send its next request past us, and a real one would go without its cookies.
    for (let tries = 0; !passes; tries++) {
      if (tries === mostTries) throw new Error("The extension's requests can't be watched");
      await evaluate(worker, `fetch('${nowhere}').catch(() => {}).then(() => 0)`);
    }
    stop();
  }

  /** None for a request that ends here. */
  private headersFor({ request, redirectedRequestId, networkId }: PausedRequest): Headers | undefined {
    const {
      [idHeader]: id = '',
      origin: _extension,
      cookie: _stored,
      ...headers
    } = lowerCased(request.headers);
    const running = this.running.get(id);
    if (!running) return undefined;
    running.networkId = networkId;
    if (redirectedRequestId) {
      running.moved = { movedTo: request.url, method: request.method };
      return undefined;
    }
    const { cookie } = running;
    // The browser would add its own to a request without the header.
    return { ...headers, ...running.headers, ...(cookie !== null && { cookie }) };
  }
}
