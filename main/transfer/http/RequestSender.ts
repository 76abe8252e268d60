import { createMainLogger } from '../../log/logger';
import type { GetHandlers } from './HttpGets';
import { KeepAliveGetClient } from './KeepAliveGetClient';
import type { ProxyClient } from './ProxyClient';
import type { SessionRequest } from './SessionRequest';
import { SessionRoutes } from './SessionRoutes';

const log = createMainLogger('download-service');

interface Needs {
  proxyClient: ProxyClient;
  isPaced(): boolean;
  isCurrent(request: SessionRequest): boolean;
  countFallback(): void;
}

/** Chooses the way of each request: straight to the server, or through the client that knows every proxy. */
export class RequestSender {
  private readonly routes: SessionRoutes;
  /** None while every request takes that client's way. */
  private readonly keepAlive: KeepAliveGetClient | undefined;

  constructor(private readonly needs: Needs) {
    const { proxyClient, isPaced } = needs;
    this.routes = new SessionRoutes(url => proxyClient.resolveProxy(url));
    const isForced = process.env.VD_DOWNLOAD_SESSION_TRANSPORT === 'chromium';
    if (!isForced) this.keepAlive = new KeepAliveGetClient({ userAgent: proxyClient.userAgent, isPaced });
    const way = isForced ? 'pagehost (forced)' : 'keepalive';
    log.info(`[download] session transport: GET=${way} POST=pagehost`);
  }

  /** The handlers of a settled request have to be deaf. */
  async send(request: SessionRequest, handlers: Omit<GetHandlers, 'onFallback'>): Promise<void> {
    const { method, url } = request.order;
    const direct = method === 'GET' ? this.keepAlive : undefined;
    const route = direct ? await this.routes.routeOf(url) : 'pagehost';
    if (!this.needs.isCurrent(request)) return;
    if (direct && route === 'keepalive') this.sendDirect(request, direct, handlers);
    else await this.sendByProxyClient(request, handlers);
  }

  /** Proxies have changed. */
  forgetRoutes(): void {
    this.routes.forget();
  }

  destroy(): void {
    this.keepAlive?.destroy();
  }

  private sendDirect(
    request: SessionRequest,
    client: KeepAliveGetClient,
    { onResponse, onData, onEnd, onError }: Omit<GetHandlers, 'onFallback'>,
  ): void {
    const { requestId, url, headers, pinnedIp, task } = request.order;
    request.route = 'keepalive';
    if (pinnedIp && task) task.lastDownloadIp = pinnedIp;
    const onFallback = (reason: string, isSticky: boolean) => {
      if (!this.needs.isCurrent(request)) return;
      log.debug(`[download-session] fallback requestId=${requestId}: ${reason}`);
      request.fellBackToPageHost = true;
      this.needs.countFallback();
      if (isSticky) this.routes.keepToPageHost(url);
      void this.sendByProxyClient(request, { onResponse, onData, onEnd, onError });
    };
    request.abort = client.get(
      { url, headers, pinnedIp },
      { onResponse, onData, onEnd, onError, onFallback },
    );
  }

  private async sendByProxyClient(
    request: SessionRequest,
    { onResponse, onData, onEnd, onError }: Omit<GetHandlers, 'onFallback'>,
  ): Promise<void> {
    const { method, url, headers, body: content } = request.order;
    const cancel = new AbortController();
    request.route = 'pagehost';
    request.abort = () => cancel.abort();
    try {
      const answer = await this.needs.proxyClient.request({
        method,
        url,
        headers,
        body: content,
        signal: cancel.signal,
      });
      const { status, headers: head, body } = answer;
      body.on('data', onData);
      body.once('end', onEnd);
      body.once('error', error => onError(error.message));
      onResponse(status, Number(head['content-length']) || 0, head, body);
    } catch (error) {
      onError((error as Error).message);
    }
  }
}
