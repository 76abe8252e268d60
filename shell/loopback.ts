import { type LookupAddress, lookup } from 'node:dns';
import type { LookupFunction } from 'node:net';

/** Addresses of this machine never take a proxy, and need no network. */
export function isLoopback(host: string): boolean {
  return /^(localhost|.*\.localhost|127\.[\d.]+|\[::1\])$/i.test(host);
}

const ofThisMachine: LookupAddress[] = [
  { address: '127.0.0.1', family: 4 },
  { address: '::1', family: 6 },
];

/**
 * For connections of the host's own. Browsers ask nobody for the names below "localhost", which systems often don't
 * know; and whoever asks the system does it for each connection.
 */
export const lookupAsBrowsers: LookupFunction = (host, options, callback) => {
  if (!isLoopback(host)) {
    lookup(host, options, callback);
    return;
  }
  const found = ofThisMachine.filter(({ family }) => !options.family || options.family === family);
  process.nextTick(() => {
    if (options.all) callback(null, found);
    else callback(null, found[0]!.address, found[0]!.family);
  });
};
