import type { Headers } from '../../types';

/** One request on its way, and not yet where it may be sent on to. */
export interface Exchange {
  url: string;
  method: string;
  headers: Headers;
  cookie: string | null;
  body?: string | Uint8Array;
  signal?: AbortSignal;
  isOnce?: boolean;
  isAnonymous?: boolean;
  onlyHead?: boolean;
  mostBytes?: number;
}

/** A redirect. The same body goes to the new address, unless the method has changed. */
export interface Moved {
  movedTo: string;
  method: string;
}

export type Reply = { status: number; headers: Headers; body: Uint8Array } | Moved;
