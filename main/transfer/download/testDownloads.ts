/*
 * Gives tests a download client with a real service and database, and a local HTTP server that can
 * stop a download at a chosen byte. `start` of the server must come before `add`, which puts the
 * port into the address that a test then hands to `TestClient.start`. Bodies go out through
 * `pieces` until `limit` is reached, and wait there for `letThrough`. Clients opened one after
 * another on the same `userData` find the same journal, which is how a restart is played through.
 */
import { hash, randomBytes } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { pipeline, Readable } from 'node:stream';
import { download, HashThreads } from '../../../engine';
import { Monitor } from '../../monitor/Monitor';
import { AppStorageDatabase } from '../../storage/AppStorageDatabase';
import { ProxyClient } from '../http/ProxyClient';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { DownloadService } from './DownloadService';
import {
  allDownloadTargets,
  forgetDownloadTargets,
  openDownloadTargetJournal,
} from './openDownloadTargetJournal';
import type { DownloadOrder } from './planDownload';
import type { DownloadTargetRecord } from './targetRecords';

export const blockSize = 2 * 1024 * 1024;
const pieceBytes = 64 * 1024;

export const sha1Of = (content: Buffer | string) => hash('sha1', content);

/** Serves files over HTTP, and no more bytes than a test lets through. */
export class FileServer {
  private readonly files = new Map<string, { content: Buffer; sha1: string }>();
  /** Bytes of bodies that have been sent. */
  sent = 0;
  /** Requests whose answer has not ended. */
  open = 0;
  /**
   * A total for all requests together, measured against `sent`. Without a call of `letThrough`
   * nothing is held back.
   */
  private limit = Number.POSITIVE_INFINITY;
  private readonly waiting = new Set<() => void>();
  private readonly server = createServer((request, response) => {
    const file = this.files.get(request.url!);
    if (!file) return void response.writeHead(404).end();
    const { content, sha1 } = file;
    // Counted only for files that exist. `close` also comes when the client breaks off, so the
    // count goes down then too.
    this.open += 1;
    response.once('close', () => {
      this.open -= 1;
    });
    // `bytes=100-199` gives 100 bytes with status 206, and `bytes=100-` runs to the end. Without a
    // range, or with one in another form, the whole file goes out with 200.
    const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
    const start = Number(first ?? 0);
    const end = last ? Number(last) : content.length - 1;
    response.writeHead(first ? 206 : 200, {
      'Content-Length': end - start + 1,
      ETag: `"${sha1}"`,
      ...(first && { 'Content-Range': `bytes ${start}-${end}/${content.length}` }),
    });
    // HEAD gets the same headers but no body, and so uses up nothing of the limit.
    const body = request.method === 'HEAD' ? [] : this.pieces(content.subarray(start, end + 1));
    pipeline(Readable.from(body), response, () => {}); // whoever asked may have gone
  });

  async start(): Promise<this> {
    // Port 0 lets the system choose a free one, so servers of several tests don't collide.
    await new Promise<void>(resolve => this.server.listen(0, '127.0.0.1', resolve));
    return this;
  }

  /** Answers the address of new random content. */
  add(name: string, size: number): { downloadUrl: string; fileSize: number; fileSha1: string } {
    const content = randomBytes(size);
    const sha1 = sha1Of(content);
    this.files.set(`/${name}`, { content, sha1 });
    const { port } = this.server.address() as AddressInfo;
    return { downloadUrl: `http://127.0.0.1:${port}/${name}`, fileSize: size, fileSha1: sha1 };
  }

  /** From now on so many bytes get through; whatever comes after them waits for the next call. */
  letThrough(bytes: number): void {
    // Counts from what has been sent, not from the old limit: after 300 bytes, `letThrough(100)`
    // sets it to 400, and what was left of an earlier allowance lapses.
    this.limit = this.sent + bytes;
    for (const goOn of this.waiting) goOn();
    this.waiting.clear();
  }

  stop(): void {
    this.server.close();
    // A body that is held back would otherwise keep its connection, and with it the server, open.
    this.server.closeAllConnections();
  }

  private async *pieces(body: Buffer): AsyncGenerator<Buffer> {
    for (let at = 0; at < body.length; ) {
      // With 100 KiB let through, a long body sends 64 KiB, then 36, then waits. Nothing is
      // awaited between this line and the count, so two bodies can't take the same bytes.
      const length = Math.min(pieceBytes, body.length - at, this.limit - this.sent);
      if (length > 0) {
        this.sent += length;
        yield body.subarray(at, at + length);
        at += length;
      } else await new Promise<void>(resolve => this.waiting.add(resolve));
    }
  }
}

type End = Exclude<TransferEngineEvent, { type: 'process' }>;

/** The downloads of one client, with all that is real about them. `userData` keeps its journal. */
export class TestClient {
  private readonly storage: AppStorageDatabase;
  private readonly hashThreads = new HashThreads();
  readonly service: DownloadService;

  constructor(userData: string) {
    this.storage = new AppStorageDatabase(path.join(userData, 'storage.db'));
    this.service = new DownloadService({
      engine: download(this.hashThreads),
      hashThreads: this.hashThreads,
      proxyClient: new ProxyClient({ version: '1.0.0', systemProxy: async () => 'DIRECT' }),
      monitor: new Monitor(),
      isOnline: () => true,
      version: '1.0.0',
      poolSize: 10,
    });
    this.service.setContext({ uin: '7' });
  }

  /** Creates and starts a task. `loaded` hears how many bytes there are. */
  start(
    taskId: string,
    savePath: string,
    info: { downloadUrl: string; fileSize: number; fileSha1: string; filename?: string },
    { loaded, ...order }: Partial<DownloadOrder> & { loaded?(bytes: number): void } = {},
  ) {
    // The promise sets `end` at once, before `createDownload` runs, so even an early event settles
    // `ended`.
    let end = (_event: End) => {};
    const ended = new Promise<End>(resolve => {
      end = resolve;
    });
    // `info` and `order` are spread after the defaults, so a test can replace each of them, the
    // journal too.
    const created = this.service.createDownload({
      taskId,
      savePath,
      downloadInfo: {
        filename: 'file.bin',
        downloadIp: '',
        speedLimit: 0,
        highPrority: 2,
        channelCount: 4,
        blockSize,
        cookie: '',
        ...info,
      },
      allowOverwrite: false,
      journal: openDownloadTargetJournal({ uid: '7', storage: this.storage }, taskId, taskId),
      ...order,
      // Whatever isn't progress counts as the end. Only the first such event settles `ended`.
      callback: event => (event.type === 'process' ? loaded?.(event.data.processed ?? 0) : end(event)),
    });
    this.service.startDownload(created.fileId);
    return { ...created, ended };
  }

  /** What its task has left goes. */
  forget(taskId: string): void {
    forgetDownloadTargets({ uid: '7', storage: this.storage }, [taskId], (id, target) =>
      this.service.discardLeftovers(id, target),
    );
  }

  /** Of all its tasks. */
  get targets(): DownloadTargetRecord[] {
    return allDownloadTargets(this.storage);
  }

  /**
   * The service goes first, since it works with the hash threads and the database that are closed
   * after it.
   */
  async quit(): Promise<boolean> {
    const isConfirmed = await this.service.shutdownForQuit();
    await this.hashThreads.end();
    this.storage.close();
    return isConfirmed;
  }
}
