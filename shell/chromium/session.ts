import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';
import type { Stop } from '../signal';
import type {
  Cookie,
  ProxyLogin,
  ProxyRule,
  SessionHook,
  SessionRequest,
  SessionResponse,
  ShellSession,
} from '../types';
import { evaluate } from './evaluate';
import type { Extension } from './extension';
import { type FetchDispatcher, lowerCased, type PausedRequest, toEntries } from './fetch';
import type { Session } from './protocol';
import { isLoopback, systemProxy } from './systemProxy';

const unpack = promisify(gunzip);
const idHeader = 'x-host-request';
/** The browser opens no connection to this port. */
const nowhere = 'http://127.0.0.1:1/';
const mostTries = 20;
const proxyWords = { http: 'PROXY', https: 'HTTPS', socks4: 'SOCKS', socks5: 'SOCKS5' };

interface RunningRequest extends SessionRequest {
  refused?: string;
}

interface BrowserCookie extends Omit<Cookie, 'sameSite' | 'expires'> {
  sameSite: string;
  expirationDate?: number;
}

export class BrowserSession implements ShellSession {
  private readonly running = new Map<string, RunningRequest>();
  private readonly watching: Promise<void>;
  private lastId = 0;
  private proxy: ProxyRule = { kind: 'system' };
  private loginFor: (proxy: { host: string; port: number }) => ProxyLogin | undefined = () => undefined;

  constructor(private readonly needs: { extension: Extension; fetch: FetchDispatcher }) {
    const { extension } = needs;
    this.watching = extension.worker.then(worker => this.watch(worker));
    this.watching.catch(() => {}); // told by the first request
    extension.told.on((name, value) => {
      if (name !== 'proxyLogin') return;
      const { requestId, host, port } = value as { requestId: string; host: string; port: number };
      void extension.call('answerLogin', requestId, this.loginFor({ host, port }) ?? null);
    });
  }

  hook(hook: SessionHook): Stop {
    return this.needs.fetch.hook(hook);
  }

  async request(request: SessionRequest): Promise<SessionResponse> {
    const { url, method, headers, body, signal } = request;
    await this.watching;
    signal?.throwIfAborted();
    const { extension } = this.needs;
    const id = String(++this.lastId);
    const running: RunningRequest = { ...request };
    this.running.set(id, running);
    const abort = () => void extension.call('abortRequest', id).catch(() => {});
    signal?.addEventListener('abort', abort);
    try {
      const answer = await extension.call<Omit<SessionResponse, 'body'> & { body: string }>('sendRequest', {
        id,
        url,
        method,
        headers,
        body: body === undefined ? null : Buffer.from(body as string).toString('base64'),
      });
      return { ...answer, body: await unpack(Buffer.from(answer.body, 'base64')) };
    } catch (error) {
      signal?.throwIfAborted();
      if (running.refused) throw new Error(`The redirect to ${running.refused} was refused`);
      throw error;
    } finally {
      signal?.removeEventListener('abort', abort);
      this.running.delete(id);
    }
  }

  async cookiesFor(url: string): Promise<Cookie[]> {
    const cookies = await this.needs.extension.call<BrowserCookie[]>('cookiesFor', url);
    return cookies.map(({ name, value, domain, path, secure, httpOnly, sameSite, expirationDate }) => ({
      name,
      value,
      domain,
      path,
      secure,
      httpOnly,
      sameSite: ({ strict: 'Strict', lax: 'Lax', no_restriction: 'None' } as const)[sameSite],
      expires: expirationDate,
    }));
  }

  async setCookie(cookie: Cookie): Promise<void> {
    await this.send('Storage.setCookies', { cookies: [cookie] });
  }

  async clearCookies(): Promise<void> {
    await this.send('Storage.clearCookies');
  }

  async clearLocalStorage(): Promise<void> {
    await this.send('Storage.clearDataForOrigin', { origin: 'file://', storageTypes: 'local_storage' });
  }

  async setProxy(rule: ProxyRule): Promise<void> {
    const applied = this.needs.extension.call(
      'setProxy',
      rule.kind === 'fixed'
        ? {
            mode: 'fixed_servers',
            rules: { singleProxy: { scheme: rule.scheme, host: rule.host, port: rule.port } },
          }
        : { mode: rule.kind },
    );
    // That is how the browser begins: the first window needn't wait for the extension.
    if (rule.kind === 'system' && this.proxy.kind === 'system') {
      applied.catch(() => {}); // told by the first request
      return;
    }
    await applied;
    this.proxy = rule;
  }

  answerProxyLogin(answer: (proxy: { host: string; port: number }) => ProxyLogin | undefined): void {
    this.loginFor = answer;
  }

  async resolveProxy(url: string): Promise<string> {
    const { proxy } = this;
    if (proxy.kind === 'direct' || isLoopback(new URL(url).hostname)) return 'DIRECT';
    if (proxy.kind === 'system') return systemProxy(url);
    return `${proxyWords[proxy.scheme]} ${proxy.host}:${proxy.port}`;
  }

  private async send(method: string, params?: Record<string, unknown>): Promise<void> {
    const worker = await this.needs.extension.worker;
    await worker.send(method, params);
  }

  /** Requests of the worker pass here, because a script can't set their cookies and origin itself. */
  private async watch(worker: Session): Promise<void> {
    worker.on<PausedRequest>('Fetch.requestPaused', async paused => {
      const { requestId } = paused;
      const headers = await this.headersFor(paused).catch(() => undefined);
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

  private async headersFor({
    request,
    redirectedRequestId,
  }: PausedRequest): Promise<Record<string, string> | undefined> {
    const { [idHeader]: id = '', origin: _extension, ...headers } = lowerCased(request.headers);
    const running = this.running.get(id);
    if (!running) return undefined;
    const own = lowerCased(running.headers);
    if (!redirectedRequestId) return { ...headers, ...own, cookie: await running.cookie };
    const verdict = running.redirect
      ? await running.redirect(request.url)
      : await unjudged(running, request.url);
    if (verdict === 'refuse') {
      running.refused = new URL(request.url).host;
      return undefined;
    }
    return { ...headers, ...(own.origin && { origin: own.origin }), cookie: verdict.cookie };
  }
}

/** Cookies given for one host are not for another. */
async function unjudged({ url, cookie }: SessionRequest, target: string): Promise<{ cookie: string }> {
  return { cookie: new URL(url).host === new URL(target).host ? await cookie : '' };
}
