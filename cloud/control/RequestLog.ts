import type { CloudRequest } from '../CloudRequest';
import type { Answer } from '../route';
import type { Fault } from './Faults';

/** Never cookies, bodies or a whole query: sign-in addresses carry secrets there. */
export interface LoggedRequest {
  time: number;
  method: string;
  host: string;
  path: string;
  /** "protocol/name". */
  command?: string;
  account?: string;
  g_tk?: string;
  status?: number;
  code?: number;
  ms: number;
  fault?: Fault;
  /** The cloud has no such command. */
  unknown?: true;
}

const kept = 1000;

export class RequestLog {
  private entries: LoggedRequest[] = [];
  private calls: Record<string, number> = {};

  add(request: CloudRequest, started: number, { status = 200, code, unknown }: Answer, fault?: Fault): void {
    const { method, host, path } = request;
    const command = /^\/webapp\/json\/(.+)$/.exec(path)?.[1];
    this.entries.push({
      time: started,
      method,
      host,
      path,
      command,
      account: request.cookies.get('uid'),
      g_tk: request.query.get('g_tk') ?? undefined,
      status,
      code,
      ms: Date.now() - started,
      fault,
      ...(unknown && { unknown }),
    });
    if (this.entries.length > kept) this.entries.shift();
    if (command) this.calls[command] = (this.calls[command] ?? 0) + 1;
  }

  list(): LoggedRequest[] {
    return this.entries;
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
