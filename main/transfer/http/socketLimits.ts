export interface SocketLimits {
  perHost: number;
  total: number;
}

/** One server sees at most 64 connections of this client, and all of them 256; the three threads share them. */
export const threadSockets: SocketLimits = { perHost: 12, total: 48 };
export const hostSockets: SocketLimits = { perHost: 40, total: 160 };

/** A connection that has been idle for longer may be dead without a word. */
export const idleMs = 30_000;
