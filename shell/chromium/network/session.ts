import { signalAfter } from '../../../common/limit';
import type { Stop } from '../../signal';
import type {
  Cookie,
  CountedRequest,
  Headers,
  ProxyLogin,
  ProxyRule,
  SessionHook,
  SessionRequest,
  SessionResponse,
  ShellSession,
} from '../../types';
import type { Extension } from '../extension';
import { unlessAborted } from '../limit';
import { BrowserCookies } from './browserCookies';
import { BrowserProxy } from './browserProxy';
import { BrowserRequests } from './browserRequests';
import { DirectRoutes } from './directRoutes';
import type { Exchange, Reply } from './exchange';
import { type FetchDispatcher, lowerCased } from './fetch';
import { HostRequests, NotSentError } from './hostRequests';
import { NetworkChange } from './networkChange';
import { ProxyFromLog } from './proxyFromLog';

const mostRedirects = 20;

/** With these a page could name another host, or hide a second request in the body of the first. */
const connectionHeaders =
  /^(host|connection|keep-alive|content-length|transfer-encoding|te|trailer|upgrade|expect|proxy-.*)$/;

export class BrowserSession implements ShellSession {
  private readonly cookies: BrowserCookies;
  private readonly proxy: BrowserProxy;
  private readonly routes: DirectRoutes;
  private readonly network = new NetworkChange();
  private readonly byHost: HostRequests;
  private readonly byBrowser: BrowserRequests;
  private readonly proxyFromLog: ProxyFromLog;

  constructor(private readonly needs: { extension: Extension; fetch: FetchDispatcher }) {
    const { extension } = needs;
    this.cookies = new BrowserCookies(extension);
    this.proxy = new BrowserProxy(extension);
    this.routes = new DirectRoutes(url => this.proxy.resolve(url));
    this.byHost = new HostRequests({ extension, cookies: this.cookies });
    this.byBrowser = new BrowserRequests(extension);
    this.proxyFromLog = new ProxyFromLog({
      extension,
      ask: url =>
        this.byBrowser.exchange({
          url,
          method: 'HEAD',
          headers: {},
          cookie: '',
          signal: signalAfter(3000),
        }),
    });
    extension.told.on(name => name === 'online' && this.forgetRoutes());
  }

  hook(hook: SessionHook): Stop {
    return this.needs.fetch.hook(hook);
  }

  request(request: SessionRequest): Promise<SessionResponse> {
    const first = { ...request, method: request.method.toUpperCase(), headers: headersOf(request) };
    return unlessAborted(
      this.follow(first, exchange => this.send(exchange)),
      request.signal,
    );
  }

  async count({ onHead, onBytes, ...request }: CountedRequest): Promise<void> {
    const first = { ...request, method: 'GET', headers: headersOf(request) };
    const nothing = { status: 0, headers: {}, body: new Uint8Array() };
    const work = this.follow(
      first,
      async exchange => (await this.byBrowser.count(exchange, { onHead, onBytes })) ?? nothing,
    );
    await unlessAborted(work, request.signal);
  }

  /** The machine was asleep, or is in another network. */
  forgetRoutes(): void {
    this.routes.forget();
    this.byHost.forgetConnections();
  }

  cookiesFor(url: string): Promise<Cookie[]> {
    return this.cookies.of(url);
  }

  setCookie(cookie: Cookie): Promise<void> {
    return this.cookies.set(cookie);
  }

  clearCookies(): Promise<void> {
    return this.cookies.clear();
  }

  async clearCache(): Promise<void> {
    await (await this.needs.extension.worker).send('Network.clearBrowserCache');
  }

  async clearLocalStorage(): Promise<void> {
    const worker = await this.needs.extension.worker;
    await worker.send('Storage.clearDataForOrigin', { origin: 'file://', storageTypes: 'local_storage' });
  }

  async setProxy(rule: ProxyRule): Promise<void> {
    await this.proxy.set(rule);
    this.forgetRoutes();
  }

  answerProxyLogin(answer: (proxy: { host: string; port: number }) => ProxyLogin | undefined): void {
    this.proxy.answerLogin(answer);
  }

  resolveProxy(url: string): Promise<string> {
    return this.proxy.resolve(url);
  }

  findProxy(url: string): Promise<string> {
    return this.proxy.resolve(url).catch(() => this.proxyFromLog.find(url));
  }

  private async follow(
    { cookie: gathered, redirect: judge, ...first }: SessionRequest,
    send: (exchange: Exchange) => Promise<Reply>,
  ): Promise<SessionResponse> {
    const ownCookie = await gathered;
    let exchange: Exchange = { ...first, cookie: ownCookie };
    for (let redirects = 0; redirects <= mostRedirects; redirects++) {
      const reply = await send(exchange);
      if (!('movedTo' in reply)) return { url: exchange.url, ...reply };
      const { movedTo: url, method } = reply;
      // Cookies given for one host are not for another.
      const cookie = ownCookie === null || new URL(url).host === new URL(first.url).host ? ownCookie : '';
      const verdict = judge ? await judge(url) : { cookie };
      if (verdict === 'refuse') throw new Error(`The redirect to ${new URL(url).host} was refused`);
      exchange = { ...exchange, url, method, cookie: verdict.cookie, ...contentFor(exchange, url, method) };
    }
    throw new Error('Too many redirects');
  }

  /**
   * By the host where no proxy is in the way: the browser takes ten times as long. It gets what did not leave the
   * host, since it knows all proxies, certificates and names that a system has set up.
   */
  private async send(exchange: Exchange): Promise<Reply> {
    if (this.network.happened()) this.forgetRoutes();
    const { url } = exchange;
    if (await this.routes.isOpen(url)) {
      try {
        return await this.byHost.exchange(exchange);
      } catch (error) {
        if (!(error instanceof NotSentError)) throw error;
        exchange.signal?.throwIfAborted();
        // A server that is only down will be back.
        if (error.cause.code !== 'ECONNREFUSED') this.routes.close(url);
      }
    }
    return this.byBrowser.exchange(exchange);
  }
}

const headersOf = ({ headers }: Pick<SessionRequest, 'headers'>): Headers =>
  Object.fromEntries(Object.entries(lowerCased(headers)).filter(([name]) => !connectionHeaders.test(name)));

/** What of a request goes along to another address. */
function contentFor(
  { url, method, headers, body }: Exchange,
  target: string,
  newMethod: string,
): Pick<Exchange, 'headers' | 'body'> {
  const isSameOrigin = new URL(target).origin === new URL(url).origin;
  const kept = Object.entries(headers).filter(
    ([name]) =>
      (isSameOrigin || name !== 'authorization') && (newMethod === method || !name.startsWith('content-')),
  );
  return { headers: Object.fromEntries(kept), body: newMethod === method ? body : undefined };
}
