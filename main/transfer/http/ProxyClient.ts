import { request as httpRequest, type IncomingHttpHeaders, type IncomingMessage } from 'node:http';
import { request as httpsRequest } from 'node:https';
import type { Readable } from 'node:stream';
import type { SecureContext } from 'node:tls';
import type { ProxyAgent } from 'proxy-agent';
import { isSecureAddress, isWithinDomain } from '../../../common/hosts';
import { trustedCertificates } from '../../../engine';
import { isLoopback, lookupAsBrowsers } from '../../../shell/loopback';
import { canDecode, encodingOf, openDecodedBody } from './decodedBody';
import { mergeRequestHeaders } from './httpHeaders';
import { idleMs } from './socketLimits';

interface FixedProxy {
  host: string;
  port: number;
  username: string;
  password: string;
}

interface ClientAnswer {
  status: number;
  headers: IncomingHttpHeaders;
  /** Has to be read or destroyed. */
  body: Readable;
}

interface ClientOrder {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
  signal: AbortSignal;
}

const mostRedirects = 20;
const redirects = [301, 302, 303, 307, 308];
/** The words of a proxy rule, as addresses begin. */
const schemes: Record<string, string> = { PROXY: 'http', HTTPS: 'https', SOCKS: 'socks4', SOCKS5: 'socks5' };

/** The way of transfers that knows every proxy and the system's certificates, and follows redirects. */
export class ProxyClient {
  readonly userAgent: string;
  private proxy: FixedProxy | undefined;
  private agent: Promise<ProxyAgent> | undefined;
  /** Reading them takes a moment, so it is done once, and only for those who need them. */
  private trusted: SecureContext | undefined;

  constructor(
    private readonly needs: {
      version: string;
      /** Of the service: what one of its hosts is told, the others may know. */
      domains?: readonly string[];
      /** "DIRECT" or "PROXY host:port", as the system has it set; fails where that can't be told. */
      systemProxy(url: string): Promise<string>;
    },
  ) {
    this.userAgent = `HarbelDesktop/${needs.version}`;
  }

  /** None for the system's. */
  setProxy(proxy: FixedProxy | undefined): void {
    this.proxy = proxy;
    // What is under way comes to its end.
    this.agent = undefined;
  }

  /** "DIRECT" or "PROXY host:port". */
  async resolveProxy(url: string): Promise<string> {
    if (isLoopback(new URL(url).hostname)) return 'DIRECT';
    const { proxy } = this;
    if (proxy) return `PROXY ${proxy.host}:${proxy.port}`;
    // A proxy that only the browser could find is not found.
    return this.needs.systemProxy(url).catch(() => 'DIRECT');
  }

  async request({ signal, ...first }: ClientOrder): Promise<ClientAnswer> {
    let order = first;
    for (let steps = 0; steps <= mostRedirects; steps++) {
      const response = await this.send(order, signal);
      const { statusCode: status = 0, headers } = response;
      if (!headers.location || !redirects.includes(status)) {
        const encoding = encodingOf(headers);
        if (!canDecode(encoding)) throw new Error(`unsupported content-encoding ${encoding}`);
        return { status, headers, body: openDecodedBody(response) };
      }
      response.resume();
      order = redirected(order, status, headers.location, this.needs.domains);
    }
    throw new Error('too many redirects');
  }

  private async send({ method, url, headers, body }: Omit<ClientOrder, 'signal'>, signal: AbortSignal) {
    const agent = await (this.agent ??= this.newAgent());
    const isSecure = url.startsWith('https:');
    if (isSecure) this.trusted ??= trustedCertificates();
    const request = (isSecure ? httpsRequest : httpRequest)(url, {
      method,
      headers: mergeRequestHeaders(headers, { 'User-Agent': this.userAgent }),
      agent,
      lookup: lookupAsBrowsers,
      signal,
      ...(isSecure && { secureContext: this.trusted }),
    });
    // A proxy wants another first line than a server: until there is a connection, it must not be written.
    request.once('socket', () => request.end(body));
    return new Promise<IncomingMessage>((resolve, reject) => {
      request.once('response', resolve);
      request.on('error', reject);
    });
  }

  private async newAgent(): Promise<ProxyAgent> {
    const { ProxyAgent } = await import('proxy-agent');
    return new ProxyAgent({
      keepAlive: true,
      timeout: idleMs,
      getProxyForUrl: async url => addressOf(await this.resolveProxy(url), this.proxy),
    });
  }
}

/** As `ProxyAgent` takes it; empty for none. */
function addressOf(rule: string, login: FixedProxy | undefined): string {
  const [word = '', place] = rule.split(' ');
  if (!place) return '';
  const user = login?.username || login?.password ? `${part(login.username)}:${part(login.password)}@` : '';
  return `${schemes[word]}://${user}${place}`;
}

const part = encodeURIComponent;

/** The request that a redirect asks for. What is meant for one server isn't told to a stranger. */
function redirected<Order extends Omit<ClientOrder, 'signal'>>(
  order: Order,
  status: number,
  location: string,
  domains: readonly string[] = [],
): Order {
  const from = new URL(order.url);
  const url = new URL(Buffer.from(location, 'latin1').toString(), from);
  const isOfService = (address: URL) =>
    isSecureAddress(address) && domains.some(domain => isWithinDomain(address.hostname, domain));
  const isKnown = url.host === from.host || (isOfService(from) && isOfService(url));
  const headers = Object.entries(order.headers).filter(
    ([name]) => isKnown || !/^(cookie|authorization)$/i.test(name),
  );
  const becomesGet = order.method === 'POST' && status < 307;
  return {
    ...order,
    url: url.href,
    headers: Object.fromEntries(headers),
    ...(becomesGet && { method: 'GET', body: undefined }),
  };
}
