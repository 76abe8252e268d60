import type { Readable, Writable } from 'node:stream';
import { Signal, type Stop } from '../signal';

type Params = Record<string, unknown>;

interface Message {
  id?: number;
  method?: string;
  params?: Params;
  result?: unknown;
  error?: { message: string; code: number };
  sessionId?: string;
}

/** A command that the browser refused, or whose target was gone. */
class ProtocolError extends Error {
  override readonly name = 'ProtocolError';
}

/**
 * The browser's debugging protocol over its pipe: JSON texts, each ended by a zero byte. Commands and events belong
 * to the browser itself or to one attached target; {@link Session} is the view of one of them.
 */
export class Protocol {
  readonly browser = new Session(this, undefined);
  /** The pipe has ended: the browser is gone. */
  readonly closed = new Signal();
  private readonly waiting = new Map<
    number,
    { resolve(result: unknown): void; reject(error: Error): void; method: string; sessionId?: string }
  >();
  private readonly sessions = new Map<string, Session>();
  private lastId = 0;
  private isClosed = false;

  constructor(
    private readonly commands: Writable,
    events: Readable,
  ) {
    let parts: Buffer[] = [];
    events.on('data', (data: Buffer) => {
      let start = 0;
      for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
        parts.push(data.subarray(start, end));
        const text = Buffer.concat(parts).toString('utf8');
        parts = [];
        start = end + 1;
        this.take(JSON.parse(text) as Message);
      }
      if (start < data.length) parts.push(data.subarray(start));
    });
    events.on('close', () => this.close());
    commands.on('error', () => this.close());
  }

  session(id: string): Session {
    let session = this.sessions.get(id);
    if (!session) this.sessions.set(id, (session = new Session(this, id)));
    return session;
  }

  send(method: string, params: Params = {}, sessionId?: string): Promise<unknown> {
    if (this.isClosed) return Promise.reject(new ProtocolError(`${method}: the browser is gone`));
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject, method, sessionId });
      this.gather();
      this.commands.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** All commands of a turn go together: each write costs more than a command in it. */
  private gather(): void {
    if (this.commands.writableCorked) return;
    this.commands.cork();
    setImmediate(() => this.commands.uncork());
  }

  private take(message: Message): void {
    if (message.id !== undefined) {
      const call = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if (message.error) call?.reject(new ProtocolError(`${call.method}: ${message.error.message}`));
      else call?.resolve(message.result);
      return;
    }
    if (!message.method) return;
    const session = message.sessionId === undefined ? this.browser : this.session(message.sessionId);
    if (message.method === 'Target.detachedFromTarget') this.forget(String(message.params?.sessionId));
    session.take(message.method, message.params ?? {});
  }

  /** A target that goes away leaves its commands unanswered. */
  private forget(sessionId: string): void {
    for (const [id, call] of this.waiting) {
      if (call.sessionId !== sessionId) continue;
      this.waiting.delete(id);
      call.reject(new ProtocolError(`${call.method}: the page is gone`));
    }
    const session = this.sessions.get(sessionId);
    this.sessions.delete(sessionId);
    session?.detached.emit();
  }

  private close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    for (const call of this.waiting.values())
      call.reject(new ProtocolError(`${call.method}: the browser is gone`));
    this.waiting.clear();
    this.closed.emit();
  }
}

/** The browser itself, or one attached target. */
export class Session {
  readonly detached = new Signal();
  private readonly events = new Map<string, Signal<[Params]>>();

  constructor(
    private readonly protocol: Protocol,
    readonly id: string | undefined,
  ) {}

  send<Result = unknown>(method: string, params?: Params): Promise<Result> {
    return this.protocol.send(method, params, this.id) as Promise<Result>;
  }

  on<Event = Params>(method: string, listener: (event: Event) => void): Stop {
    let signal = this.events.get(method);
    if (!signal) this.events.set(method, (signal = new Signal()));
    return signal.on(params => listener(params as Event));
  }

  take(method: string, params: Params): void {
    this.events.get(method)?.emit(params);
  }
}
