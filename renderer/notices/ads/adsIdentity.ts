import type { CredentialRecord } from '../../../common/credential';
import type { AdsAudience } from '../../../common/wire/ads';

/** How the ad platform knows somebody. */
export interface AdsIdentity {
  commonInfo: AdsAudience;
  uid: string | number;
}

interface Sources {
  /** Of the signed-in account. */
  uin: string | null;
  readCookie(name: string): string | undefined;
  getCredential(): Promise<CredentialRecord | null>;
}

/** By the account, else by what the sign-in provider calls the person. */
export async function adsIdentityOf({
  uin,
  readCookie,
  getCredential,
}: Sources): Promise<AdsIdentity | undefined> {
  const account = Number(uin || (readCookie('uid') || readCookie('uin') || '').replace(/^o0*/, ''));
  if (account) return { commonInfo: { lUin: account }, uid: account };
  const credential = await getCredential().catch(() => null);
  const openId = credential?.harbelZtOpenid || credential?.harbelYelkOpenid;
  return openId ? { commonInfo: { strOpenId: openId }, uid: openId } : undefined;
}
