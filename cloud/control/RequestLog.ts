import type { CloudRequest } from '../CloudRequest';
import type { Fault } from './Faults';

/** Never other cookies, bodies or a whole query: sign-in addresses carry secrets there. */
export interface LoggedRequest {
  time: number;
  method: string;
  host: string;
  path: string;
  /** "protocol/name". */
  command?: string;
  account?: string;
  g_tk?: string;
  env: CloudRequest['env'];
  /** Of a download: which part was asked for. */
  range?: string;
  /** Bytes of the two bodies. They grow while the request is under way. */
  received: number;
  sent: number;
  /** Nothing until there is an answer. */
  status?: number;
  code?: number;
  /** How long it took until the answer began. */
  ms?: number;
  fault?: Fault;
  /** The cloud has no such command. */
  unknown?: true;
}

const kept = 20_000;

export class RequestLog {
  private entries: LoggedRequest[] = [];
  private calls: Record<string, number> = {};

  /** Answers the entry, which tells more as the request goes on. One that nobody looks for isn't kept. */
  add(request: CloudRequest, fault?: Fault, isKept = true): LoggedRequest {
    const { method, host, path } = request;
    const command = /^\/webapp\/json\/(.+)$/.exec(path)?.[1];
    const entry: LoggedRequest = {
      time: Date.now(),
      method,
      host,
      path,
      command,
      account: request.cookies.get('uid'),
      g_tk: request.query.get('g_tk') ?? undefined,
      env: request.env,
      range: request.headers.range,
      received: 0,
      sent: 0,
      fault,
    };
    if (!isKept) return entry;
    this.entries.push(entry);
    // All at once: to drop the first of so many takes as long as to drop half of them.
    if (this.entries.length === 2 * kept) this.entries = this.entries.slice(kept);
    if (command) this.calls[command] = (this.calls[command] ?? 0) + 1;
    return entry;
  }

  list(): LoggedRequest[] {
    return this.entries.slice(-kept);
  }

  /** How often each command was called since the log was cleared. */
  counts(): Record<string, number> {
    return this.calls;
  }

  clear(): void {
    this.entries = [];
    this.calls = {};
  }
}
