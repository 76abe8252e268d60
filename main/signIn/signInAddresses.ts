import type { Config } from '../../common/config';
import { isSecureAddress } from '../../common/hosts';

/** Where a Yelk sign-in ends: the product's site sets its cookies there. */
export const isYelkConnectAddress = (address: string, config: Config): boolean =>
  isSiteAddress(address, config) && new URL(address).pathname.startsWith('/yelk_connect');

export const isSiteAddress = (address: string, { siteAddress }: Config): boolean =>
  isOnHostOf(siteAddress, address);

/** Of the two hosts on which a sign-in may end. Either hands a credential on in an address. */
export const isSignInAddress = (address: string, config: Config): boolean =>
  isSiteAddress(address, config) || isOnHostOf(config.userAddress, address);

function isOnHostOf(known: string, address: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  return isSecureAddress(url) && url.hostname === new URL(known).hostname;
}
