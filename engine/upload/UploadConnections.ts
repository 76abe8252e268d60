import http, { type ClientRequest, type IncomingMessage } from 'node:http';
import https from 'node:https';
import type { SecureContext } from 'node:tls';
import type { ProxyAgent } from 'proxy-agent';
import { isLocalHost } from '../../common/hosts';
import { trustedCertificates } from '../trustedCertificates';
import type { SendRate } from './SendRate';

export interface UploadRequest {
  host: string;
  port: number;
  method: string;
  path: string;
  headers: Record<string, string>;
  body: Buffer;
  signal: AbortSignal;
  rate?: SendRate;
  /** So many bytes of the body have been given to the socket. */
  onSent?: (bytes: number) => void;
  /** The server works on it: big blocks on slow lines and big files take their time. */
  onSign?: () => void;
}

/** The server hasn't answered, or only that it can't now: the same request may work later. */
export class ConnectionLostError extends Error {
  constructor(
    message: string,
    /** The server had closed an idle connection: nothing is wrong with a new one. */
    readonly wasIdle = false,
  ) {
    super(message);
  }
}

/** Runs twice when the system has taken a part of the last piece: that tells slow lines from dead ones. */
const longestSilenceMs = 25_000;
const isPassing = (status: number) => status === 408 || status === 429 || status >= 500;
const isLoopback = (host: string) => isLocalHost(host) || /^(127\.[\d.]+|::1)$/.test(host);

/** Keeps connections to upload servers, and gives each request one of them. */
export class UploadConnections {
  private readonly plain = new http.Agent({ keepAlive: true });
  private secure?: Promise<ProxyAgent>;
  private proxy = '';
  private trusted?: SecureContext;

  constructor(private readonly tls: { rejectUnauthorized: boolean }) {}

  /** For new connections. Without a host there is no proxy. */
  setProxy(host: string, port: number, user: string, password: string): void {
    const login = user || password ? `${encodeURIComponent(user)}:${encodeURIComponent(password)}@` : '';
    this.proxy = host && `http://${login}${host}:${port}`;
  }

  /** The text of the answer. */
  async send({ host, port, headers, body, rate, onSent, onSign, ...rest }: UploadRequest): Promise<string> {
    const secure = isLoopback(host) ? undefined : await (this.secure ??= this.openSecure());
    return new Promise((resolve, reject) => {
      const options = {
        // Systems often don't know the names below "localhost".
        host: isLocalHost(host) ? 'localhost' : host,
        port,
        headers: { ...headers, host: `${host}:${port}`, 'content-length': body.length },
        timeout: longestSilenceMs,
        ...rest,
      };
      const request = secure
        ? https.request({ ...options, ...this.trust, protocol: 'https:', agent: secure })
        : http.request({ ...options, agent: this.plain });
      request.on('information', () => onSign?.());
      request.on('timeout', () => request.destroy(new Error('silent')));
      request.on('error', (error: NodeJS.ErrnoException) =>
        reject(
          new ConnectionLostError(
            error.message,
            request.reusedSocket && /^(ECONNRESET|EPIPE)$/.test(error.code!),
          ),
        ),
      );
      request.on('response', response => {
        textOf(response).then(
          text => {
            if (isPassing(response.statusCode!))
              reject(new ConnectionLostError(`status ${response.statusCode}`));
            else resolve(text);
            // An early answer: the rest is not wanted.
            if (!request.writableFinished) request.destroy();
          },
          error => reject(new ConnectionLostError(String(error))),
        );
      });
      void pour(request, body, rate, onSent);
    });
  }

  private async openSecure(): Promise<ProxyAgent> {
    const { ProxyAgent } = await import('proxy-agent');
    return new ProxyAgent({ keepAlive: true, getProxyForUrl: () => this.proxy, ...this.tls });
  }

  /** Reading the certificates takes a while, and many never need them. */
  private get trust(): { secureContext: SecureContext } {
    this.trusted ??= trustedCertificates();
    return { secureContext: this.trusted };
  }

  end(): void {
    this.plain.destroy();
    void this.secure?.then(agent => agent.destroy());
  }
}

async function textOf(response: IncomingMessage): Promise<string> {
  let text = '';
  for await (const part of response.setEncoding('utf8')) text += part;
  return text;
}

const smallestPiece = 8 * 1024;
/** Most small files are no longer, and go in one write. */
const firstPiece = 16 * 1024;
const shortMs = 100;

/**
 * Piece by piece, so that the host sees slow ones move: the slower, the smaller. A request that breaks tells it by
 * itself.
 */
async function pour(request: ClientRequest, body: Buffer, rate?: SendRate, onSent?: (bytes: number) => void) {
  let most = firstPiece;
  for (let at = 0; at < body.length && !request.destroyed; ) {
    const piece = body.subarray(at, at + Math.min(most, rate?.piece ?? most));
    await rate?.admit(piece.length);
    const began = performance.now();
    const failed = await new Promise(written => request.write(piece, written));
    if (failed || request.destroyed) return;
    at += piece.length;
    onSent?.(at);
    const isSlow = performance.now() - began > shortMs;
    most = isSlow ? Math.max(smallestPiece, most / 2) : most + smallestPiece;
  }
  request.end();
}
