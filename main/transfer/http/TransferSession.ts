import type { Readable } from 'node:stream';

export interface SessionAnswer {
  status: number;
  headers: Record<string, string>;
  body: Readable;
}

/** The way of transfers that knows every proxy and the system's certificates, and follows redirects. */
export class TransferSession {
  constructor(
    readonly needs: {
      version: string;
      /** "DIRECT" or "PROXY host:port", as the system has it set; fails where that can't be told. */
      systemProxy(url: string): Promise<string>;
    },
  ) {}

  /** None for the system's. */
  setProxy(_proxy: { host: string; port: number; username: string; password: string } | undefined): void {}

  async resolveProxy(_url: string): Promise<string> {
    return 'DIRECT';
  }

  /** The body has to be read or destroyed. */
  async request(_request: {
    method: string;
    url: string;
    headers: Record<string, string>;
    body?: string;
    signal: AbortSignal;
  }): Promise<SessionAnswer> {
    throw new Error('Not served yet');
  }
}
