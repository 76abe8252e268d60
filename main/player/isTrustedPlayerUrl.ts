import type { Config } from '../../common/config';
import { isWithinDomain } from '../../common/hosts';

/** The player may only lead people to the product's own sites. */
export function isTrustedPlayerUrl(url: string, { webDomain, makerDomain }: Config): boolean {
  if (!URL.canParse(url)) return false;
  const { protocol, hostname } = new URL(url);
  return protocol === 'https:' && [webDomain, makerDomain].some(domain => isWithinDomain(hostname, domain));
}
