import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { Headers } from '../../types';
import { evaluate } from '../evaluate';
import type { Extension } from '../extension';
import type { Session } from '../protocol';
import type { Exchange, Reply } from './exchange';
import { lowerCased, type PausedRequest, toEntries } from './fetch';

const unpack = promisify(gunzip);
const idHeader = 'x-host-request';
/** The browser opens no connection to this port. */
const nowhere = 'http://127.0.0.1:1/';
const mostTries = 20;

interface RunningExchange extends Exchange {
  moved?: Reply;
}

/** Requests that the browser sends, from the worker of the extension. */
export class BrowserRequests {
  private readonly running = new Map<string, RunningExchange>();
  private readonly watched = new WeakMap<Session, Promise<void>>();
  private lastId = 0;

  constructor(private readonly extension: Extension) {}

  async exchange(exchange: Exchange): Promise<Reply> {
    const { extension } = this;
    const worker = await extension.worker;
    if (!this.watched.has(worker)) this.watched.set(worker, this.watch(worker));
    await this.watched.get(worker);
    const { url, method, headers, body, signal } = exchange;
    signal?.throwIfAborted();
    const id = String(++this.lastId);
    const running: RunningExchange = { ...exchange };
    this.running.set(id, running);
    const abort = () => void extension.call('abortRequest', id).catch(() => {});
    signal?.addEventListener('abort', abort);
    try {
      const answer = await extension.call<{ status: number; headers: Headers; body: string }>('sendRequest', {
        id,
        url,
        method,
        headers,
        body: body === undefined ? null : Buffer.from(body as string).toString('base64'),
      });
      return { ...answer, body: await unpack(Buffer.from(answer.body, 'base64')) };
    } catch (error) {
      if (running.moved) return running.moved;
      throw error;
    } finally {
      signal?.removeEventListener('abort', abort);
      this.running.delete(id);
    }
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
  private headersFor({ request, redirectedRequestId }: PausedRequest): Headers | undefined {
    const { [idHeader]: id = '', origin: _extension, ...headers } = lowerCased(request.headers);
    const running = this.running.get(id);
    if (!running) return undefined;
    if (redirectedRequestId) {
      running.moved = { movedTo: request.url, method: request.method };
      return undefined;
    }
    return { ...headers, ...running.headers, cookie: running.cookie };
  }
}
