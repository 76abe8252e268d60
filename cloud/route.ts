import type { Readable } from 'node:stream';
import type { CloudRequest } from './CloudRequest';

export interface Answer {
  /** 0 for none: the connection breaks. */
  status?: number;
  headers?: Record<string, string | string[]>;
  body?: string | Uint8Array | Readable;
  /** For the log: the return code of a command, and whether the cloud has no such command. */
  code?: number;
  unknown?: boolean;
}

/** One address that the cloud answers, or all that begin with it when the path ends with "/*". */
export interface Route {
  /** Without the port. */
  host: string;
  /** GET stands for HEAD, too. */
  method: 'GET' | 'POST' | 'PUT' | 'OPTIONS';
  path: string;
  /** Changes something, although browsers ask for it like for a page. */
  isAction?: true;
  /** Any page may send here, and nobody needs to hear of it. */
  isOpen?: true;
  run(request: CloudRequest): Answer | Promise<Answer>;
}

export const html = (body: string, headers: Answer['headers'] = {}): Answer => ({
  headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-store', ...headers },
  body,
});

export const json = (value: unknown, headers: Answer['headers'] = {}): Answer => ({
  headers: { 'content-type': 'application/json; charset=utf-8', 'cache-control': 'no-store', ...headers },
  body: JSON.stringify(value),
});

export const redirect = (location: string, headers: Answer['headers'] = {}): Answer => ({
  status: 302,
  headers: { location, 'cache-control': 'no-store', ...headers },
});

export const refuse = (status: number, body: string): Answer => ({
  status,
  headers: { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' },
  body,
});
