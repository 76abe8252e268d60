import { Agent as HttpAgent, request as httpRequest, type IncomingMessage } from 'node:http';
import { Agent as HttpsAgent, request as httpsRequest } from 'node:https';
import { pipeline, type Transform } from 'node:stream';
import { promisify } from 'node:util';
import {
  brotliDecompress,
  constants,
  createBrotliDecompress,
  createGunzip,
  createInflate,
  gunzip,
  inflate,
} from 'node:zlib';
import { giveUpAfter } from '../../../common/limit';
import { lookupAsBrowsers } from '../../loopback';
import type { Headers } from '../../types';
import type { Extension } from '../extension';
import type { BrowserCookies } from './browserCookies';
import type { Exchange, Reply } from './exchange';

/** Nothing of the request has left the machine: it may be sent another way. */
export class NotSentError extends Error {
  constructor(override readonly cause: NodeJS.ErrnoException) {
    super(cause.message);
  }
}

/** The server has closed a kept connection in the very moment in which it was used again. */
class ClosedConnectionError extends Error {}

/** A firewall that lets only a proxy out may answer nothing at all. */
const connectLimitMs = 3000;
const agentsOf = (options: { timeout: number; maxSockets?: number }) => {
  const all = { keepAlive: true, scheduling: 'lifo', ...options } as const;
  return { http: new HttpAgent(all), https: new HttpsAgent(all) };
};
/** As much as the browser takes; Node's own limit is 16 KiB. */
const maxHeaderSize = 256 * 1024;
/** So much of an unwanted body is let in, for the sake of its connection. */
const mostDropped = 16 * 1024;

const unpackers: Record<string, (bytes: Buffer) => Promise<Buffer>> = {
  gzip: promisify(gunzip),
  br: promisify(brotliDecompress),
  deflate: promisify(inflate),
};

/** For a body of which only the beginning is wanted. An empty one is no failure, either. */
const unpackingStreams: Record<string, () => Transform> = {
  gzip: () => createGunzip({ finishFlush: constants.Z_SYNC_FLUSH }),
  br: () => createBrotliDecompress({ finishFlush: constants.BROTLI_OPERATION_FLUSH }),
  deflate: () => createInflate({ finishFlush: constants.Z_SYNC_FLUSH }),
};

/** Requests that this process sends by itself, over connections that are kept. */
export class HostRequests {
  /** What lies idle for longer may be dead without a word. */
  private readonly kept = agentsOf({ timeout: 30_000, maxSockets: 6 });
  /** No server closes a connection so soon: for requests that nobody may send again. */
  private readonly justUsed = agentsOf({ timeout: 1000 });

  /** How the browser introduces itself to a server. */
  private introduction?: Headers;

  constructor(private readonly needs: { extension: Extension; cookies: BrowserCookies }) {}

  async exchange(exchange: Exchange): Promise<Reply> {
    const headers = await this.headersFor(exchange);
    const response = await this.send(exchange, headers).catch(error => {
      // Browsers do the same.
      if (error instanceof ClosedConnectionError) return this.send(exchange, headers, true);
      throw error;
    });
    const { 'set-cookie': setCookies, ...own } = response.headers;
    const [body] = await Promise.all([
      exchange.onlyHead ? dropBody(response) : bodyOf(response, exchange.mostBytes),
      exchange.cookie !== null && setCookies && this.needs.cookies.keep(exchange.url, setCookies),
    ]);
    const status = response.statusCode!;
    if (!own.location || ![301, 302, 303, 307, 308].includes(status))
      return { status, headers: own as Headers, body };
    const { method } = exchange;
    const becomesGet = status === 303 ? method !== 'HEAD' : status < 303 && method === 'POST';
    const target = Buffer.from(own.location, 'latin1').toString();
    return { movedTo: new URL(target, exchange.url).href, method: becomesGet ? 'GET' : method };
  }

  /** After a sleep and in another network the kept connections lead nowhere. */
  forgetConnections(): void {
    for (const { freeSockets } of [this.kept, this.justUsed].flatMap(each => Object.values(each)))
      for (const socket of Object.values(freeSockets).flat()) socket?.destroy();
  }

  private async headersFor({ headers, cookie, body, isAnonymous }: Exchange): Promise<Headers> {
    if (!isAnonymous)
      this.introduction ??= await this.needs.extension.evaluate<Headers>(
        `({ 'user-agent': navigator.userAgent, 'accept-language': navigator.languages.join(',') })`,
      );
    return {
      accept: '*/*',
      'accept-encoding': 'gzip, deflate, br',
      'cache-control': 'no-cache',
      ...(!isAnonymous && this.introduction),
      ...headers,
      ...(cookie && { cookie: Buffer.from(cookie).toString('latin1') }),
      // Node leaves it out with some methods, and the server would take the body for a second request.
      ...(body !== undefined && { 'content-length': String(Buffer.byteLength(body)) }),
    };
  }

  private send(
    { url, method, body, signal, isOnce }: Exchange,
    headers: Headers,
    overNewConnection = false,
  ): Promise<IncomingMessage> {
    const isSecure = url.startsWith('https:');
    const agents = isOnce ? this.justUsed : this.kept;
    const request = (isSecure ? httpsRequest : httpRequest)(url, {
      agent: overNewConnection ? false : isSecure ? agents.https : agents.http,
      method,
      headers,
      signal,
      lookup: lookupAsBrowsers,
      maxHeaderSize,
    });
    let isConnected = false;
    request.once('socket', socket => {
      isConnected = !socket.connecting;
      if (isConnected) return;
      const stopLimit = giveUpAfter(connectLimitMs, () => request.destroy(new Error('No connection')));
      request.once('close', stopLimit);
      socket.once(isSecure ? 'secureConnect' : 'connect', () => {
        isConnected = true;
        stopLimit();
      });
    });
    // A text would travel in one piece with the headers, and its encoding would spoil theirs.
    request.end(typeof body === 'string' ? Buffer.from(body) : body);
    return new Promise((resolve, reject) => {
      request.once('response', resolve);
      request.once('error', (error: NodeJS.ErrnoException) => {
        if (!isConnected) reject(new NotSentError(error));
        else if (!isOnce && request.reusedSocket && /^(ECONNRESET|EPIPE)$/.test(error.code ?? ''))
          reject(new ClosedConnectionError());
        else reject(error);
      });
    });
  }
}

function dropBody(response: IncomingMessage): Uint8Array {
  let bytes = 0;
  response.on('data', ({ length }: Buffer) => {
    bytes += length;
    if (bytes > mostDropped) response.destroy();
  });
  response.on('error', () => {}); // it wasn't wanted
  return new Uint8Array();
}

async function bodyOf(response: IncomingMessage, mostBytes?: number): Promise<Uint8Array> {
  const encoding = response.headers['content-encoding'] ?? '';
  if (mostBytes !== undefined) return beginningOf(response, encoding, mostBytes);
  const bytes = Buffer.concat(await response.toArray());
  const unpack = bytes.length ? unpackers[encoding] : undefined;
  return unpack ? unpack(bytes) : bytes;
}

/** Unpacked as it comes: few packed bytes may hold gigabytes. */
async function beginningOf(
  response: IncomingMessage,
  encoding: string,
  mostBytes: number,
): Promise<Uint8Array> {
  const unpacking = unpackingStreams[encoding]?.();
  const pieces: Buffer[] = [];
  let missing = mostBytes;
  for await (const piece of unpacking ? pipeline(response, unpacking, () => {}) : response) {
    pieces.push(piece);
    missing -= piece.length;
    if (missing <= 0) break;
  }
  return Buffer.concat(pieces).subarray(0, mostBytes);
}
