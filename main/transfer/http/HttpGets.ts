import {
  type ClientRequest,
  Agent as HttpAgent,
  get as httpGet,
  type IncomingHttpHeaders,
  type IncomingMessage,
} from 'node:http';
import { Agent as HttpsAgent, get as httpsGet } from 'node:https';
import type { LookupFunction } from 'node:net';
import { lookupAsBrowsers } from '../../../shell/loopback';
import { canDecode, encodingOf, openDecodedBody } from './decodedBody';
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
  private readonly agents = new Map<string, HttpAgent>();

  constructor(private readonly limits: SocketLimits) {}

  /** One of `onEnd`, `onError` and `onFallback` comes last, unless the answer is called before: then nothing does. */
  get(request: GetRequest, handlers: GetHandlers): () => void {
    const exchange = new Exchange(handlers);
    const { url, pinnedIp, headers } = request;
    const address = URL.canParse(url) ? new URL(url) : undefined;
    const protocol = address?.protocol;
    if (!address || (protocol !== 'http:' && protocol !== 'https:')) {
      const reason = address ? `unsupported protocol ${protocol}` : 'invalid url';
      queueMicrotask(() => exchange.fallBack(reason));
      return () => exchange.abort();
    }
    const lookup = pinnedIp ? pinnedLookup(pinnedIp) : lookupAsBrowsers;
    const send = (agent: HttpAgent | false) =>
      (protocol === 'https:' ? httpsGet : httpGet)(address, { agent, headers, lookup });
    try {
      exchange.follow(send(this.agentFor(protocol, pinnedIp)), () => send(false));
    } catch (error) {
      queueMicrotask(() => exchange.fallBack(`request build failed: ${(error as Error).message}`));
    }
    return () => exchange.abort();
  }

  destroy(): void {
    for (const agent of this.agents.values()) agent.destroy();
    this.agents.clear();
  }

  /** A server's name may stand for many machines: connections to one of them are kept apart. */
  private agentFor(protocol: 'http:' | 'https:', pinnedIp = ''): HttpAgent {
    const key = `${protocol}${pinnedIp}`;
    let agent = this.agents.get(key);
    if (!agent) {
      agent = new (protocol === 'https:' ? HttpsAgent : HttpAgent)({
        keepAlive: true,
        maxSockets: this.limits.perHost,
        maxFreeSockets: this.limits.perHost,
        maxTotalSockets: this.limits.total,
        scheduling: 'lifo',
        timeout: idleMs,
      });
      this.agents.set(key, agent);
    }
    return agent;
  }
}

/** One request with its answer, told to the handlers once. */
class Exchange {
  private request: ClientRequest | undefined;
  private isOver = false;

  constructor(private readonly handlers: GetHandlers) {}

  follow(request: ClientRequest, sendAnew?: () => ClientRequest): void {
    this.request = request;
    let hasResponse = false;
    request.once('response', response => {
      hasResponse = true;
      this.read(response);
    });
    request.on('error', (error: NodeJS.ErrnoException) => {
      if (hasResponse) return this.fail('connection closed before response end');
      const code = error.code ?? '';
      // The server has closed a kept connection in the very moment in which it was used again.
      if (!this.isOver && sendAnew && request.reusedSocket && /^(ECONNRESET|EPIPE)$/.test(code))
        this.follow(sendAnew());
      else if (untrusted.test(code)) this.fallBack(`tls ${code}`, true);
      else this.fail(error.message || code);
    });
  }

  fallBack(reason: string, sticky = false): void {
    this.settle(() => this.handlers.onFallback(reason, sticky));
  }

  abort(): void {
    this.isOver = true;
    this.request?.destroy();
  }

  private read(response: IncomingMessage): void {
    const status = response.statusCode!;
    const encoding = encodingOf(response);
    const refusal =
      redirects.includes(status) && response.headers.location
        ? `redirect ${status}`
        : !canDecode(encoding) && `unsupported content-encoding ${encoding}`;
    if (refusal) {
      response.resume();
      this.fallBack(refusal);
      return;
    }
    const length = encoding === 'identity' ? Number(response.headers['content-length']) || 0 : 0;
    const body = openDecodedBody(response);
    body.on('data', bytes => this.isOver || this.handlers.onData(bytes));
    body.once('end', () => this.settle(() => this.handlers.onEnd()));
    body.once('error', () => this.fail('connection closed before response end'));
    body.once('close', () => this.fail('connection closed before response end'));
    if (!this.isOver) this.handlers.onResponse(status, length, response.headers, body);
  }

  private fail(text: string): void {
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
