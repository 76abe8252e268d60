import { lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';

/** Addresses of this machine never take a proxy, and need no network. */
export function isLoopback(host: string): boolean {
  return /^(localhost|.*\.localhost|127\.[\d.]+|\[::1\])$/i.test(host);
}

/** For connections of the host's own: browsers know the names below "localhost", systems often don't. */
export const lookupAsBrowsers: LookupFunction = (host, options, callback) =>
  lookup(isLoopback(host) ? 'localhost' : host, options, callback);
