import type { IncomingMessage } from 'node:http';

export interface Answer {
  status?: number;
  headers?: Record<string, string>;
  body: string | Uint8Array;
}

/** One address that the cloud answers. */
export interface Route {
  /** Without the port. */
  host: string;
  method: 'GET';
  path: string;
  run(request: IncomingMessage): Answer | Promise<Answer>;
}
