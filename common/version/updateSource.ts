/*
 * Checks where an update may come from and derives the feed's folder and channel from its
 * addresses. assertTrustedUpdateSource tests the protocol, private hosts, bare IP addresses and
 * the host list in that order, and the first failure throws UntrustedUpdateSourceError. The two
 * feed functions don't run that check themselves and return a fallback for an address they can't
 * parse.
 */
import { isSecureAddress, isWithinDomain } from '../hosts';
import { UntrustedUpdateSourceError } from './errors';

/**
 * Matched against a URL's hostname, which keeps the brackets round an IPv6 address; hence the
 * optional ones here.
 */
const privateHostPatterns = [
  /^localhost$/,
  /^(127|10|0)\./,
  /^192\.168\./,
  /^169\.254\./,
  /^172\.(1[6-9]|2\d|3[01])\./,
  /^\[?::1\]?$/,
  /^\[?f[cd][\da-f]{2}:/,
];

/** Updates come from these hosts and those below them, and from nowhere else. */
export function assertTrustedUpdateSource(address: string, trustedHosts: string[]): void {
  const url = parse(address);
  if (!isSecureAddress(url)) {
    throw new UntrustedUpdateSourceError(`更新源必须使用 HTTPS，实际为 ${url.protocol}`);
  }
  const host = url.hostname.toLowerCase();
  if (privateHostPatterns.some(pattern => pattern.test(host))) {
    throw new UntrustedUpdateSourceError(`更新源指向内网或回环地址，已拒绝：${host}`);
  }
  if (/^\d{1,3}(\.\d{1,3}){3}$/.test(host)) {
    throw new UntrustedUpdateSourceError(`更新源不允许使用 IP 直连：${host}`);
  }
  // Blank entries and the placeholder are dropped. If nothing is left, every host is refused.
  const hosts = trustedHosts
    .map(each => each.trim().toLowerCase())
    .filter(each => each && each !== 'placeholder');
  if (!hosts.some(each => isWithinDomain(host, each))) {
    const list = hosts.join(', ') || '空';
    throw new UntrustedUpdateSourceError(`更新源域名不在白名单内，已拒绝：${host}（白名单：${list}）`);
  }
}

function parse(address: string): URL {
  try {
    return new URL(address);
  } catch (error) {
    throw new UntrustedUpdateSourceError(`更新源 URL 非法：${address}`, error);
  }
}

const packageFile = /\.(zip|exe|dmg|pkg|blockmap|appimage|snap|deb|rpm|nupkg|yml)$/i;

/** The folder in which manifest and package lie. */
export function feedBaseUrl(
  manifestAddress: string | undefined,
  downloadAddress: string | undefined,
): string {
  // An empty manifest address falls through to the download as well, which ?? wouldn't do.
  const address = manifestAddress || downloadAddress || '';
  try {
    const { origin, pathname } = new URL(address);
    // Slashes at the end must go first, or the ending of a file name wouldn't be found.
    const path = pathname.replace(/\/+$/, '');
    // /release/mac/latest-mac.yml is cut back to /release/mac, while a path without a known file
    // ending is taken to be the folder already. The query is left out in both cases.
    return origin + (packageFile.test(path) ? path.slice(0, path.lastIndexOf('/')) : path);
  } catch {
    return address;
  }
}

/** What stands before the manifest's ending, which systems other than these two don't have. */
export function feedChannel(manifestAddress: string | undefined, platform: string): string | undefined {
  const ending = { darwin: '-mac.yml', win32: '.yml' }[platform];
  if (!manifestAddress || !ending) return undefined;
  try {
    const name = new URL(manifestAddress).pathname.split('/').at(-1) ?? '';
    const channel = name.endsWith(ending) ? name.slice(0, -ending.length) : '';
    // A file named just like the ending leaves an empty channel, which fails this pattern and
    // gives undefined.
    return /^[\w-]+$/.test(channel) ? channel : undefined;
  } catch {
    return undefined;
  }
}
