import type { HostLine } from '../HostLine';
import type { SessionHooks } from '../types';

export interface Receiver {
  /** Until the answer settles, no more is wanted. */
  onData(bytes: Uint8Array): Promise<void> | undefined;
  /** 0 when the answer is whole, a status from 400 on, or −1 with a reason. Never after `close`. */
  onEnd(code: number, message: string): void;
}

interface OpenRequest {
  receiver: Receiver;
  /** When it was last known to be alive, or will be. */
  alive: number;
  /** Pieces that wait on our side. */
  held: number;
}

const longestSilenceMs = 30_000;

/** The requests that the host sends for the engine. One that falls silent ends like one that breaks. */
export class SessionRequests {
  private readonly open = new Map<number, OpenRequest>();
  private lastId = 0;

  constructor(
    private readonly hooks: SessionHooks,
    private readonly line: HostLine,
  ) {}

  get(url: string, header: Record<string, string>, receiver: Receiver): number {
    const requestId = ++this.lastId;
    this.open.set(requestId, { receiver, alive: performance.now(), held: 0 });
    this.line.tell(() => this.hooks.onGet({ requestId, url, header, timeoutSecs: 0 }));
    return requestId;
  }

  close(requestId: number): void {
    if (this.open.delete(requestId)) this.line.tell(() => this.hooks.onClose(requestId));
  }

  onData(requestId: number, bytes: Uint8Array): Promise<void> | undefined {
    const request = this.open.get(requestId);
    if (!request) return undefined;
    request.alive = performance.now();
    const room = request.receiver.onData(bytes);
    if (!room) return undefined;
    request.held++;
    return room.then(() => {
      request.held--;
      request.alive = performance.now();
    });
  }

  onResult(requestId: number, code: number, message: string): void {
    const request = this.open.get(requestId);
    if (!request) return;
    this.open.delete(requestId);
    request.receiver.onEnd(code, message);
  }

  onReadPause(requestId: number, milliseconds: number): void {
    const request = this.open.get(requestId);
    if (request) request.alive = performance.now() + milliseconds;
  }

  endSilent(): void {
    const oldest = performance.now() - longestSilenceMs;
    for (const [requestId, { receiver, alive, held }] of this.open)
      if (!held && alive < oldest) {
        this.close(requestId);
        receiver.onEnd(-1, 'request stalled');
      }
  }
}
