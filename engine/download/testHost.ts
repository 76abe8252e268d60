import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { HashThreads } from '../hash/HashThreads';
import type {
  DownloadEngine,
  DownloadFinish,
  DownloadProgress,
  DownloadTaskParams,
  SessionHooks,
} from '../types';
import { Downloads } from './Downloads';

export interface ServedRequest {
  path: string;
  range?: string;
  sent: number;
}

/** Serves one content at every address, and tells what was asked of it. */
export class TestServer {
  readonly requests: ServedRequest[] = [];
  /** Answers in place of the server, or breaks its answer. */
  fault?: (response: http.ServerResponse, request: http.IncomingMessage) => boolean | undefined;
  /** For each connection. */
  bytesPerSecond = Number.POSITIVE_INFINITY;
  private readonly server = http.createServer((request, response) => void this.answer(request, response));

  private constructor(public content: Buffer) {}

  static async start(content: Buffer, port = 0): Promise<TestServer> {
    const server = new TestServer(content);
    server.server.listen(port, '127.0.0.1');
    await once(server.server, 'listening');
    return server;
  }

  get port(): number {
    return (this.server.address() as AddressInfo).port;
  }

  get url(): string {
    return `http://127.0.0.1:${this.port}/file`;
  }

  get sent(): number {
    return this.requests.reduce((bytes, { sent }) => bytes + sent, 0);
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    if (this.server.listening) await new Promise(resolve => this.server.close(resolve));
  }

  private async answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const served: ServedRequest = { path: request.url!, range: request.headers.range, sent: 0 };
    this.requests.push(served);
    if (this.fault?.(response, request)) return;
    const [, from, to] = /^bytes=(\d+)-(\d+)$/.exec(served.range ?? '') ?? [];
    const start = Number(from ?? 0);
    const end = Math.min(Number(to ?? Number.POSITIVE_INFINITY) + 1, this.content.length);
    const range = from && { 'Content-Range': `bytes ${start}-${end - 1}/${this.content.length}` };
    response.writeHead(from ? 206 : 200, { 'Content-Length': end - start, ...range });
    await pipeline(this.pieces(start, end, served), response).catch(() => {});
  }

  private async *pieces(
    start: number,
    end: number,
    served: ServedRequest,
    bytesPerSecond = this.bytesPerSecond,
  ): AsyncGenerator<Buffer> {
    const isSlow = bytesPerSecond !== Number.POSITIVE_INFINITY;
    const length = isSlow ? Math.ceil(bytesPerSecond / 20) : 64 * 1024;
    for (let at = start; at < end; at += length) {
      const bytes = this.content.subarray(at, Math.min(at + length, end));
      served.sent += bytes.length;
      yield bytes;
      if (isSlow) await new Promise(resolve => setTimeout(resolve, 50));
    }
  }
}

/** An engine with a host that only sends its requests. */
export class TestHost {
  readonly threads = new HashThreads();
  readonly engine: DownloadEngine = new Downloads(this.threads);
  readonly progress: DownloadProgress[] = [];
  /** What the host finds wrong with every answer. */
  rejection?: string;
  private readonly agent = new http.Agent({ keepAlive: true });
  private readonly requests = new Map<number, http.ClientRequest>();
  private readonly finishes = new Map<number, (finish: DownloadFinish) => void>();
  private readonly ownHooks: SessionHooks = {
    onGet: ({ requestId, url, header }) => this.get(requestId, url, header),
    onPost: () => {},
    onClose: requestId => {
      this.requests.get(requestId)?.destroy();
      this.requests.delete(requestId);
    },
  };

  async init(tasksAtOnce = 6, hooks = this.ownHooks): Promise<this> {
    await this.engine.init(
      {
        tempPath: '',
        osType: '',
        osVersion: '',
        appVersion: '',
        deviceName: '',
        vez: '',
        priority2ChannelCount: { 1: tasksAtOnce, 2: tasksAtOnce },
      },
      {
        onFinish: finish => this.finishes.get(finish.taskId)!(finish),
        onProgress: progress => this.progress.push(progress),
        onTraceLog: () => {},
        onCancelled: () => {},
      },
      hooks,
    );
    return this;
  }

  /** Creates and starts a task; `finish` settles at its end. */
  async start(
    params: Pick<DownloadTaskParams, 'url' | 'fileSize' | 'fileName' | 'filePath'> &
      Partial<DownloadTaskParams>,
    create = (all: DownloadTaskParams) => this.engine.createDownloadTask(all),
  ): Promise<{ taskId: number; finish: Promise<DownloadFinish> }> {
    const taskId = await create({
      uin: 1,
      key: params.fileName,
      ip: '',
      sha: '',
      speedLimit: 0,
      highPriority: false,
      channelCount: 4,
      blockSize: 2 ** 20,
      ...params,
    });
    const finish = new Promise<DownloadFinish>(resolve => this.finishes.set(taskId, resolve));
    await this.engine.startTask(taskId);
    return { taskId, finish };
  }

  private get(requestId: number, url: string, headers: Record<string, string>): void {
    const end = (code: number, message: string) => {
      if (this.requests.delete(requestId))
        this.engine.sessionResultCb(requestId, code, message, Buffer.alloc(0));
    };
    const request = http.get(url, { agent: this.agent, headers });
    this.requests.set(requestId, request);
    request.on('error', error => end(-1, error.message));
    request.on('response', response => {
      const status = response.statusCode!;
      if (this.rejection) {
        response.destroy();
        end(-1, this.rejection);
        return;
      }
      if (status >= 400) {
        response.resume();
        end(status, `HTTP ${status}`);
        return;
      }
      response.on('data', (bytes: Buffer) => {
        if (!this.requests.has(requestId)) return;
        const room = this.engine.sessionDataCb(requestId, bytes);
        if (!room) return;
        response.pause();
        void room.then(() => response.resume());
      });
      response.on('end', () => end(0, ''));
      response.on('error', error => end(-1, error.message));
    });
  }
}
