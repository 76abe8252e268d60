import type { SocketLimits } from './HttpGets';

/** One server sees at most 64 connections of this client, and all of them 256; the three threads share them. */
export const threadSockets: SocketLimits = { perHost: 12, total: 48 };
export const hostSockets: SocketLimits = { perHost: 40, total: 160 };
