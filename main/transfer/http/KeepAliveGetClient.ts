import type { GetHandlers, GetRequest, HttpGets } from './HttpGets';
import { mergeRequestHeaders } from './httpHeaders';
import { ReceiveThread } from './ReceiveThread';
import { hostSockets, threadSockets } from './socketLimits';

/** Sends plain GETs without a proxy, over connections that are kept. Threads receive the answers. */
export class KeepAliveGetClient {
  /** Sends from this thread. What it needs is loaded while the client starts; until then the threads take its part. */
  private own?: HttpGets;
  private readonly threads = [new ReceiveThread(), new ReceiveThread()];

  constructor(
    private readonly needs: {
      userAgent: string;
      /** Bytes are let through in small parts: then a thread would only get in their way. */
      isPaced(): boolean;
    },
  ) {
    void import('./HttpGets').then(({ HttpGets }) => {
      this.own = new HttpGets(hostSockets);
    });
  }

  /** Answers what ends the request without another word. */
  get(request: GetRequest, handlers: GetHandlers): () => void {
    const { url, pinnedIp } = request;
    const headers = mergeRequestHeaders(request.headers, { 'User-Agent': this.needs.userAgent });
    return this.freeReceiver('Range' in request.headers).get({ url, pinnedIp, headers }, handlers);
  }

  destroy(): void {
    this.own?.destroy();
    for (const thread of this.threads) thread.destroy();
  }

  private freeReceiver(isPart: boolean): HttpGets | ReceiveThread {
    if (this.own && this.needs.isPaced()) return this.own;
    const [first, second] = this.threads as [ReceiveThread, ReceiveThread];
    const thread = second.busy < first.busy ? second : first;
    // Nobody waits for a thread to start. A whole package would keep this one busy for long.
    if (this.own && isPart && !thread.isReady) {
      for (const each of this.threads) each.prepare();
      return this.own;
    }
    // In a full thread the request would wait for a connection.
    return this.own && thread.busy >= threadSockets.perHost ? this.own : thread;
  }
}
