export interface SocketLimits {
  perHost: number;
  total: number;
  /** Whoever gives up a request can't end a connection that is still being made, and the next ones would wait for it. */
  connectMs: number;
}

const connectMs = 10_000;

/** One server sees at most 64 connections of this client, and all of them 256; the three threads share them. */
export const threadSockets: SocketLimits = { perHost: 12, total: 48, connectMs };
export const hostSockets: SocketLimits = { perHost: 40, total: 160, connectMs };

/** A connection that has been idle for longer may be dead without a word. */
export const idleMs = 30_000;
