import type { DownloadProgress, DownloadTaskActivity, DownloadTaskParams } from '../types';
import type { Backlog } from './Backlog';
import type { Output } from './Output';
import { Pace } from './Pace';
import type { Placed } from './placing';
import { bytesOf } from './ranges';
import type { SessionRequests } from './SessionRequests';
import type { TaskSlots } from './TaskSlots';
import { Transfer } from './Transfer';

/** What the tasks of an engine know of each other. */
export interface Pool {
  mostConnections: number;
  /** When any of them got a new byte. */
  lastByteAt?: number;
}

interface Needs {
  params: DownloadTaskParams;
  requests: SessionRequests;
  slots: TaskSlots;
  pool: Pool;
  backlog: Backlog;
  openOutput: (onError: (error: unknown) => void) => Promise<Output>;
  onNote: (message: string) => void;
  /** Once, and not after `stop`. */
  onFinish: (code: number, message: string, placed?: Placed) => void;
}

/** The host looks again at the target, and may begin anew. */
const targetIsTaken = 30501;

/** One file on its way: from its start until it is at its target, or has failed, or was stopped. */
export class DownloadTask {
  private output?: Promise<Output>;
  private transfer?: Transfer;
  private isPlacing = false;
  private closing?: Promise<void>;
  private isStopped = false;
  private readonly pace?: Pace;
  private loaded = 0;
  private toldLoaded = 0;
  private speedFrom = { at: 0, loaded: 0 };
  private lastByteAt?: number;

  constructor(private readonly needs: Needs) {
    if (needs.params.speedLimit > 0) this.pace = new Pace(needs.params.speedLimit);
  }

  async start(): Promise<void> {
    this.output ??= this.needs.openOutput(error => this.fail(-1, textOf(error)));
    await this.output;
    if (!this.closing) this.needs.slots.enter(this);
  }

  async stop(): Promise<void> {
    this.isStopped = true;
    await (this.closing ??= this.close());
  }

  begin(): void {
    this.lastByteAt = performance.now();
    void this.output!.then(output => {
      if (!this.closing) this.receive(output);
    });
  }

  adjustConnections(): void {
    if (!this.closing) this.transfer?.adjust();
  }

  get activity(): DownloadTaskActivity {
    const now = performance.now();
    const constrained = !!this.pace;
    if (!this.output) return { enqueued: false, constrained };
    // A slow disk takes what it takes.
    if (this.isPlacing) return { enqueued: true, claimedIdleMs: 0, constrained };
    if (this.lastByteAt) return { enqueued: true, claimedIdleMs: now - this.lastByteAt, constrained };
    const { lastByteAt } = this.needs.pool;
    return { enqueued: true, poolIdleMs: lastByteAt && now - lastByteAt, constrained };
  }

  /** Nothing when there is no new byte, unless the speed is wanted all the same. */
  takeProgress(withoutBytes: boolean): Omit<DownloadProgress, 'taskId'> | undefined {
    if (!this.transfer || (this.loaded === this.toldLoaded && !withoutBytes)) return undefined;
    this.toldLoaded = this.loaded;
    const now = performance.now();
    const seconds = Math.max(0.1, (now - this.speedFrom.at) / 1000);
    const speed = Math.round((this.loaded - this.speedFrom.loaded) / seconds);
    if (seconds > 1) this.speedFrom = { at: now, loaded: this.loaded };
    return { downloadedSize: this.loaded, speed, exSpeed: 0, adSpeed: 0 };
  }

  /** Somebody may have taken the unfinished file away, or its folder. */
  async checkFile(): Promise<void> {
    if (!this.transfer || this.isPlacing || this.closing) return;
    try {
      await (await this.output!).check?.();
    } catch (error) {
      if (!this.isPlacing) this.fail(-1, textOf(error));
    }
  }

  private receive(output: Output): void {
    const { params, requests, pool, onNote } = this.needs;
    const size = params.fileSize || Number.POSITIVE_INFINITY;
    if (params.fileSize) this.loaded = this.toldLoaded = size - bytesOf(output.missing);
    this.speedFrom = { at: performance.now(), loaded: this.loaded };
    this.transfer = new Transfer({
      source: { url: params.url, directUrl: directUrl(params), cookie: params.header?.Cookie },
      requests,
      blockSize: output.blockSize,
      missing: output.missing,
      connectionLimit: () => Math.max(1, Math.min(params.channelCount, pool.mostConnections)),
      onData: (position, bytes) => {
        this.count(position, bytes.length);
        const room = output.write(position, bytes);
        return this.pace ? Promise.all([room, this.pace.take(bytes.length)]).then(() => {}) : room;
      },
      onNote,
      onDone: () => void this.place(output),
      onFailure: (code, message) => this.fail(code, message),
    });
    this.transfer.start();
  }

  /** What comes once more after a package has begun anew is nothing new. */
  private count(position: number, bytes: number): void {
    const loaded = this.needs.params.fileSize ? this.loaded + bytes : position + bytes;
    if (loaded <= this.loaded) return;
    this.loaded = loaded;
    this.lastByteAt = this.needs.pool.lastByteAt = performance.now();
  }

  private async place(output: Output): Promise<void> {
    this.isPlacing = true;
    try {
      const placing = output.place();
      // The next may come meanwhile, but not while too much waits for the disk.
      void Promise.resolve(this.needs.backlog.room).then(() => this.needs.slots.leave(this));
      const placed = await placing;
      if (!this.isStopped) this.needs.onFinish(0, '', placed);
    } catch (error) {
      const isTaken = (error as NodeJS.ErrnoException).code === 'EEXIST';
      this.fail(isTaken ? targetIsTaken : -1, textOf(error));
    }
  }

  private fail(code: number, message: string): void {
    if (this.closing) return;
    this.closing = this.close();
    const finish = () => {
      if (!this.isStopped) this.needs.onFinish(code, message);
    };
    this.closing.then(finish, finish);
  }

  private async close(): Promise<void> {
    this.transfer?.stop();
    this.needs.slots.leave(this);
    const output = await this.output?.catch(() => undefined);
    await output?.close();
  }
}

/** The system's words, without the path. */
function textOf(error: unknown): string {
  return (error as Error).message.replace(/ '.*$/s, '');
}

function directUrl({ url, ip }: DownloadTaskParams): string | undefined {
  if (!ip) return undefined;
  const address = new URL(url);
  address.hostname = ip.includes(':') ? `[${ip}]` : ip;
  return address.href;
}
