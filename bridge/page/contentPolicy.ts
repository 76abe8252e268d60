import type { Config } from '../../common/config';
import { isLocalHost } from '../../common/hosts';
import { collectorsOf } from '../../common/telemetry/collectorsOf';

/** What an own page may load, beside the application's own files. */
export function contentPolicy(page: string, config: Config): string {
  const { pictures, reached, framed } = page === 'network-diag.html' ? nothing : outside(page, config);
  // A real service still names some of its pictures with http. The providers' pages go their own ways.
  const isUpgraded = page !== 'login.html' && !isLocalHost(config.webDomain);
  return [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: ${pictures}`,
    `connect-src 'self' https://host.invalid ${reached}`,
    `frame-src ${framed}`,
    "object-src 'none'",
    "base-uri 'none'",
    ...(isUpgraded ? ['upgrade-insecure-requests'] : []),
  ].join('; ');
}

/** Where the host does all network work. */
const nothing = { pictures: '', reached: '', framed: "'none'" };

function outside(page: string, config: Config): typeof nothing {
  const { webDomain, makerDomain, storageHosts, tolvoAddress, yelkDomain } = config;
  const { previewPictureHosts, avatarHosts, thumbnailHosts } = config;
  const own = [webDomain, ...storageHosts];
  const pictures = new Set([...own, makerDomain, ...previewPictureHosts, ...avatarHosts, ...thumbnailHosts]);
  const isSignIn = page === 'login.html';
  const providers = isSignIn ? [new URL(tolvoAddress).hostname, yelkDomain] : [];
  const collectors = collectorsOf(config).map(address => new URL(address).hostname);
  const reached = [webDomain, ...collectors, ...(config.beaconHost ? [config.beaconHost] : [])];
  return {
    pictures: `${isSignIn ? 'https: ' : ''}${sources([...pictures])}`,
    reached: sources(reached),
    framed: sources([...own, ...providers]),
  };
}

const sources = (domains: string[]): string => domains.flatMap(sourcesOf).join(' ');

const sourcesOf = (domain: string): string[] =>
  isLocalHost(domain)
    ? [`http://${domain}:*`, `http://*.${domain}:*`]
    : [`https://${domain}:*`, `https://*.${domain}:*`];

/** Holds for all that the page's scripts do. The policy can't stand in the page's file: it names configured hosts. */
export function enforceContentPolicy(policy: string): void {
  const enforce = () => {
    const meta = document.createElement('meta');
    meta.httpEquiv = 'Content-Security-Policy';
    meta.content = policy;
    document.head.append(meta);
  };
  // The file has been read, and none of its scripts has run.
  document.addEventListener('readystatechange', enforce, { once: true });
}
