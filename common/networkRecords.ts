export type NetworkStatus = 'online' | 'offline';

export interface NetworkState {
  status: NetworkStatus;
  type: 'unknown';
}

export interface NetworkEvent {
  type: 'status-change';
  state: NetworkState;
}

/** A web request that a page hands to the host. */
export interface WebRequest {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  /** Sent as JSON. */
  body?: unknown;
  timeoutMs?: number;
  /** A quit waits for its answer. */
  isChange?: boolean;
  /** It makes something: without an answer it isn't sent again behind the page's back. */
  isOnce?: boolean;
}

export interface WebAnswer {
  /** 0 when no answer arrived. */
  status: number;
  /** By lower-case name. */
  headers: Record<string, string>;
  /** The parsed JSON; `{error}` when there was none to parse. */
  body: unknown;
}

/** The beginning of a text that lies in the web. */
export interface WebText {
  status: number;
  content: string;
  /** There is more of it than is shown. */
  truncated: boolean;
}

/** A cookie that a page sets for a site which it is about to show. */
export interface SiteCookie {
  url: string;
  name: string;
  value: string;
  domain: string;
  secure?: boolean;
  sameSite?: 'unspecified' | 'no_restriction' | 'lax' | 'strict';
}
