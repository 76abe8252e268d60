import type { IncomingHttpHeaders } from 'node:http';
import type { LookupFunction } from 'node:net';
import type { Duplex } from 'node:stream';
import type { Dispatcher } from 'undici';
import Agent from 'undici/lib/dispatcher/agent.js';
import { lookupAsBrowsers } from '../../../shell/loopback';
import { canDecode, encodingOf, openDecoder } from './decodedBody';
import { idleMs, type SocketLimits } from './socketLimits';

export interface GetRequest {
  url: string;
  headers: Record<string, string>;
  /** Where to connect to; without it the name is looked up. */
  pinnedIp?: string;
}

/** An answer's body, as far as it can be held back. */
export interface HeldStream {
  pause(): void;
  resume(): void;
}

export interface GetHandlers {
  /** `length` is 0 while unknown. */
  onResponse(status: number, length: number, headers: IncomingHttpHeaders, body: HeldStream): void;
  onData(bytes: Uint8Array): void;
  onEnd(): void;
  onError(text: string): void;
  /** The request has to go another way, and with `sticky` all later ones to its server, too. */
  onFallback(reason: string, sticky: boolean): void;
}

const redirects = [301, 302, 303, 307, 308];
const untrusted =
  /^(UNABLE_TO_(VERIFY_LEAF_SIGNATURE|GET_ISSUER_CERT(_LOCALLY)?)|SELF_SIGNED_CERT_IN_CHAIN|DEPTH_ZERO_SELF_SIGNED_CERT|CERT_(HAS_EXPIRED|NOT_YET_VALID|UNTRUSTED|REJECTED|SIGNATURE_FAILURE)|EPROTO|ERR_(TLS|SSL)_.*)$/;

/** Sends plain GETs from this thread, over connections that it keeps. */
export class HttpGets {
  /** A server's name may stand for many machines: connections to one of them are kept apart. */
  private readonly agents = new Map<string, Agent>();
  private connections = 0;

  constructor(private readonly limits: SocketLimits) {}

  /** One of `onEnd`, `onError` and `onFallback` comes last, unless the answer is called before: then nothing does. */
  get({ url, pinnedIp = '', headers }: GetRequest, handlers: GetHandlers): () => void {
    const address = URL.canParse(url) ? new URL(url) : undefined;
    const isWeb = address?.protocol === 'http:' || address?.protocol === 'https:';
    const send = (agent: Agent) => {
      const { origin, pathname, search } = address!;
      agent.dispatch({ method: 'GET', origin, path: pathname + search, headers }, exchange);
    };
    const exchange = new Exchange(handlers, () => {
      // The other kept ones may be as dead.
      const agent = this.newAgent(pinnedIp);
      send(agent);
      void agent.close();
    });
    try {
      if (isWeb) send(this.agentFor(pinnedIp));
      else {
        const reason = address ? `unsupported protocol ${address.protocol}` : 'invalid url';
        queueMicrotask(() => exchange.fallBack(reason));
      }
    } catch (error) {
      queueMicrotask(() => exchange.fallBack(`request build failed: ${(error as Error).message}`));
    }
    return () => exchange.abort();
  }

  destroy(): void {
    for (const agent of this.agents.values()) void agent.destroy();
    this.agents.clear();
  }

  private agentFor(pinnedIp: string): Agent {
    let agent = this.agents.get(pinnedIp);
    if (!agent) this.agents.set(pinnedIp, (agent = this.newAgent(pinnedIp)));
    return agent;
  }

  private newAgent(pinnedIp: string): Agent {
    const { perHost, connectMs } = this.limits;
    const agent = new Agent({
      connections: perHost,
      keepAliveTimeout: idleMs,
      keepAliveMaxTimeout: idleMs,
      // Whoever asks watches over the time.
      headersTimeout: 0,
      bodyTimeout: 0,
      connect: { lookup: pinnedIp ? pinnedLookup(pinnedIp) : lookupAsBrowsers, timeout: connectMs },
    });
    agent.on('connect', () => {
      if (++this.connections > this.limits.total) this.closeIdle();
    });
    agent.on('disconnect', () => this.connections--);
    return agent;
  }

  /** What is under way comes to its end. */
  private closeIdle(): void {
    for (const agent of this.agents.values()) void agent.close();
    this.agents.clear();
  }
}

/** One request with its answer, told to the handlers once. */
class Exchange implements Dispatcher.DispatchHandler {
  private control?: Dispatcher.DispatchController;
  private hasResponse = false;
  private decoder?: Duplex;
  private isOver = false;

  constructor(
    private readonly handlers: GetHandlers,
    private sendAnew?: () => void,
  ) {}

  onRequestStart(control: Dispatcher.DispatchController): void {
    this.control = control;
    if (this.isOver) this.abort();
  }

  onResponseStart(
    control: Dispatcher.DispatchController,
    status: number,
    headers: IncomingHttpHeaders,
  ): void {
    if (status < 200) return;
    this.hasResponse = true;
    const encoding = encodingOf(headers);
    if (redirects.includes(status) && headers.location) this.fallBack(`redirect ${status}`);
    else if (!canDecode(encoding)) this.fallBack(`unsupported content-encoding ${encoding}`);
    if (this.isOver) return;
    this.decoder = openDecoder(encoding);
    const length = this.decoder ? 0 : Number(headers['content-length']) || 0;
    if (this.decoder) this.follow(this.decoder, control);
    this.handlers.onResponse(status, length, headers, this.decoder ?? control);
  }

  onResponseData(control: Dispatcher.DispatchController, bytes: Uint8Array): void {
    // Nothing comes each time when a body goes on before more of it is there.
    if (this.isOver || !bytes.length) return;
    if (!this.decoder) this.handlers.onData(bytes);
    else if (!this.decoder.write(bytes)) control.pause();
  }

  onResponseEnd(): void {
    if (this.decoder) this.decoder.end();
    else this.settle(() => this.handlers.onEnd());
  }

  onResponseError(_control: Dispatcher.DispatchController, error: NodeJS.ErrnoException): void {
    const { code = '', message } = error;
    const { sendAnew } = this;
    this.sendAnew = undefined;
    this.decoder?.destroy();
    if (this.hasResponse) this.fail();
    // The server has closed a kept connection in the very moment in which it was used again.
    else if (!this.isOver && sendAnew && /^(ECONNRESET|EPIPE|UND_ERR_SOCKET)$/.test(code)) sendAnew();
    else if (untrusted.test(code)) this.fallBack(`tls ${code}`, true);
    else this.fail(message || code);
  }

  fallBack(reason: string, sticky = false): void {
    this.settle(() => this.handlers.onFallback(reason, sticky));
  }

  abort(): void {
    this.isOver = true;
    this.control?.abort(new Error('no longer wanted'));
  }

  private follow(decoder: Duplex, control: Dispatcher.DispatchController): void {
    decoder.on('drain', () => control.resume());
    decoder.on('data', bytes => this.isOver || this.handlers.onData(bytes));
    decoder.once('end', () => this.settle(() => this.handlers.onEnd()));
    decoder.once('error', () => this.fail());
  }

  private fail(text = 'connection closed before response end'): void {
    this.settle(() => this.handlers.onError(text));
  }

  private settle(tell: () => void): void {
    if (this.isOver) return;
    this.isOver = true;
    tell();
  }
}

function pinnedLookup(ip: string): LookupFunction {
  const family = ip.includes(':') ? 6 : 4;
  return (_host, { all }, callback) =>
    all ? callback(null, [{ address: ip, family }]) : callback(null, ip, family);
}
