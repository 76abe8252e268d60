import { once } from 'node:events';
import { Agent, request as httpRequest, type IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { clientAppId } from '../../common/clientAppId';
import type { AnswerOf, Command, RequestOf } from '../../common/wire/command';
import { commandPath, makeRequest, readAnswer } from '../../common/wire/envelope';
import type { Filling } from '../control/fillFolder';

export interface Reply {
  status: number;
  headers: IncomingMessage['headers'];
  bytes: Buffer;
  /** The same as text. */
  body: string;
}

interface Ask {
  method?: string;
  headers?: Record<string, string>;
  /** A text is a form, bytes are sent as they are, anything else is JSON. */
  body?: unknown;
}

class RefusedError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(`${code} ${message}`);
  }
}

/** A client without pages, for tests, benchmarks and scripts. */
export class CloudClient {
  readonly cookies = new Map<string, string>();
  /** Drops idle connections long before the cloud does, which could otherwise close one that is just used again. */
  private readonly agent = new Agent({ keepAlive: true, timeout: 20_000 });

  constructor(readonly port: number) {}

  /** An address, or a path on the product's web site. Redirects are answered, not followed. */
  async ask(address: string, { method = 'GET', headers = {}, body }: Ask = {}): Promise<Reply> {
    const { host, pathname, search } = new URL(address, `http://www.harbel.localhost:${this.port}`);
    const isReady = typeof body === 'string' || body instanceof Uint8Array;
    const cookie = [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    const sent = httpRequest({
      agent: this.agent,
      host: '127.0.0.1',
      port: this.port,
      path: pathname + search,
      method,
      headers: {
        host,
        ...(cookie && { cookie }),
        ...(body !== undefined && {
          'content-type': typeof body === 'string' ? 'application/x-www-form-urlencoded' : 'application/json',
        }),
        ...headers,
      },
    });
    sent.end(body === undefined || isReady ? body : JSON.stringify(body));
    const [response] = (await once(sent, 'response')) as [IncomingMessage];
    for (const line of response.headers['set-cookie'] ?? []) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      this.cookies.set(name, value);
    }
    const bytes = await buffer(response);
    return {
      status: response.statusCode ?? 0,
      headers: response.headers,
      bytes,
      // A large file as a text takes longer than its way.
      get body() {
        return bytes.toString();
      },
    };
  }

  /** As Tolvo's sign-in page does it, by the account's number or "new". */
  async signIn(account: number | 'new'): Promise<void> {
    const port = this.port;
    const target = `http://user.harbel.localhost:${port}/login/verify_code?action=web_login`;
    const page = `http://open.tolvo.localhost:${port}/connect/qrconnect`;
    let address = `${page}?state=login&redirect_uri=${encodeURIComponent(target)}`;
    const chosen = await this.ask(address, { method: 'POST', body: `account=${account}` });
    address = (await this.ask(chosen.headers.location!)).headers.location!;
    for (const name of ['uid', 'uid_key']) this.cookies.set(name, new URL(address).searchParams.get(name)!);
  }

  async call<C extends Command>(command: C, data: RequestOf<C>): Promise<AnswerOf<C>> {
    const { protocol, name, cmd } = command;
    const body = makeRequest(name, { cmd, uin: '', appid: clientAppId(false) }, data);
    const reply = await this.ask(`${commandPath(protocol, name)}?g_tk=5381`, { method: 'POST', body });
    const answer = readAnswer(name, JSON.parse(reply.body));
    if (answer.state === 'done') return answer.data as AnswerOf<C>;
    if (answer.state === 'refused') throw new RefusedError(answer.code, String(answer.message));
    throw new Error(`${name} was answered with ${reply.body.slice(0, 200)}`);
  }

  async control(method: string, operation: string, body?: unknown): Promise<unknown> {
    const headers = { 'x-cloud-control': '1', host: `127.0.0.1:${this.port}` };
    const reply = await this.ask(`/control/${operation}`, { method, headers, body });
    if (reply.status !== 200) throw new Error(reply.body);
    return JSON.parse(reply.body);
  }

  /**
   * Makes a folder for tests in the main one of the account, or of the first one, with files 1.txt, 2.txt and so on.
   * Answers its key.
   */
  async fill(
    path: string,
    files = 0,
    more: Partial<Filling> & { uid?: number; safe_box?: true } = {},
  ): Promise<string> {
    const wish = { uid: this.cookies.get('uid'), path, files, ...more };
    return ((await this.control('POST', 'fill', wish)) as { dir_key: string }).dir_key;
  }

  close(): void {
    this.agent.destroy();
  }
}
