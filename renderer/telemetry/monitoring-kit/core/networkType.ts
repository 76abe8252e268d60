/**
 * Names the connection by the first of these found in the user agent's NetType or, without one, in
 * the browser's connection information.
 */
const types = ['4G', 'wifi', '5G', '6G', '3G', '2G'];

/** As far as the browser tells. */
export function readNetworkType(): string {
  const { connection } = navigator as { connection?: { effectiveType?: string; type?: string } };
  const named = /\bNetType\/(\w+)/.exec(navigator.userAgent)?.[1];
  const found = (named ?? connection?.effectiveType ?? connection?.type ?? '').toLowerCase();
  return types.find(type => found.includes(type.toLowerCase())) ?? 'unknown';
}
