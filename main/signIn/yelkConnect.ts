import type { Config } from '../../common/config';
import { isSecureAddress } from '../../common/hosts';

/** Where a Yelk sign-in ends: the product's site sets its cookies there. */
export const isYelkConnectAddress = (address: string, config: Config): boolean =>
  isSiteAddress(address, config) && new URL(address).pathname.startsWith('/yelk_connect');

export function isSiteAddress(address: string, { siteAddress }: Config): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  return isSecureAddress(url) && url.hostname === new URL(siteAddress).hostname;
}
