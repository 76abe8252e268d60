import type { IncomingMessage } from 'node:http';
import { Readable } from 'node:stream';
import { Refusal } from './refusal';

/** A torrent file of 10 MiB comes in hexadecimal digits. */
const longestBody = 24 * 1024 * 1024;

/** A request as the cloud's pages and commands read it. */
export class CloudRequest {
  /** Without the port; this machine's own address stands for the web site. */
  readonly host: string;
  readonly path: string;
  /** Path and query as they were sent. */
  readonly address: string;
  readonly query: URLSearchParams;
  readonly cookies: Map<string, string>;
  readonly method: string;
  readonly headers: IncomingMessage['headers'];
  /** The test environment that a developer's client asks for, by its cookie or by the header of a command. */
  readonly env: { env_name?: string; env_id?: string };
  /** As it comes in. */
  body: AsyncIterable<Buffer>;
  /** The message itself lets go of it once it is read. */
  private readonly socket: IncomingMessage['socket'];

  constructor(message: IncomingMessage) {
    const { method = 'GET', headers, url = '/', socket } = message;
    this.socket = socket;
    const [path = '/', query = ''] = url.split(/\?(.*)/s);
    const host = (headers.host ?? '').replace(/:\d+$/, '').toLowerCase();
    this.method = method;
    this.headers = headers;
    this.body = message;
    this.host = host === '127.0.0.1' ? 'www.harbel.localhost' : host;
    this.path = path;
    this.address = url;
    this.query = new URLSearchParams(query);
    this.cookies = new Map(
      (headers.cookie ?? '').split('; ').map(pair => {
        const at = pair.indexOf('=');
        return [pair.slice(0, at), pair.slice(at + 1)];
      }),
    );
    this.env = { env_name: this.cookies.get('env_name') };
  }

  /** For the log: without the signature, with which a reader could use the address. */
  get shown(): string {
    return `${this.method} ${this.host}${this.path.replace(/\.[\w-]{43}$/, '')}`;
  }

  /** Whoever asked can't be answered any more. */
  get isBroken(): boolean {
    return this.socket.destroyed;
  }

  /** All of the body is here before anybody asks for it, so that the sender may go. */
  async takeIn(): Promise<void> {
    const parts: Buffer[] = [];
    for await (const part of this.body) parts.push(part);
    this.body = Readable.from(parts);
  }

  /** The body, unless whoever sends it falls silent for a minute: that breaks the connection. */
  async *steadyBody(): AsyncGenerator<Buffer> {
    const silence = setTimeout(() => this.socket.destroy(), 60_000);
    try {
      for await (const part of this.body) {
        silence.refresh();
        yield part;
      }
    } finally {
      clearTimeout(silence);
    }
  }

  /** What follows the given beginning of the path. */
  after(beginning: string): string {
    return decodeURIComponent(this.path.slice(beginning.length));
  }

  /** Nothing when the body is no JSON. */
  async json(): Promise<unknown> {
    const text = await this.text();
    try {
      return JSON.parse(text);
    } catch {
      return undefined;
    }
  }

  async form(): Promise<URLSearchParams> {
    return new URLSearchParams(await this.text());
  }

  /** Nothing when there are more. */
  async bytes(most: number): Promise<Buffer | undefined> {
    const parts: Buffer[] = [];
    let length = 0;
    for await (const part of this.body) {
      length += part.length;
      if (length <= most) parts.push(part);
    }
    // Only now: whoever is still sending wouldn't hear the answer.
    return length > most ? undefined : Buffer.concat(parts);
  }

  private async text(): Promise<string> {
    const body = await this.bytes(longestBody);
    if (!body) throw new Refusal(1029);
    return body.toString();
  }
}
