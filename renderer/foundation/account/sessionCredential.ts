import type { CredentialRecord } from '../../../common/credential';
import { aesEcbEncryptBase64, md5Bytes } from '../crypto';
import type { LoginType } from './records';

/** The signed-in account as a page holds it: the host's record, or what a sign-in inside the page has brought. */
export interface SessionCredential extends Partial<CredentialRecord> {
  token?: string;
  /** In milliseconds since 1970. */
  expiresAt?: number;
  /** When the page got it. */
  refreshAt?: number;
}

export type LoginProvider = Exclude<LoginType, 'token'>;

/** With whom the person has signed in, for the screens. */
export function loginProviderOf(
  credential: SessionCredential | null,
  loginType: LoginType | null,
): LoginProvider | null {
  if (!credential) return null;
  if (credential.harbelZtOpenid) return 'tolvo';
  if (credential.harbelYelkOpenid || credential.uin) return 'yelk';
  return loginType === 'token' ? null : loginType;
}

/** Whose tokens the credential holds. */
export function accountKindOf(
  credential: SessionCredential | null,
  loginType: LoginType | null,
): LoginProvider | null {
  if (loginType === 'tolvo' || loginType === 'yelk') return loginType;
  if (credential?.harbelZtAccessToken || credential?.harbelZtOpenid) return 'tolvo';
  if (credential?.harbelYelkAccessToken || credential?.harbelYelkOpenid) return 'yelk';
  return null;
}

const ticketFields = {
  tolvo: [
    ['harbel_zt_access_token', 'harbelZtAccessToken'],
    ['harbel_zt_openid', 'harbelZtOpenid'],
    ['harbel_zt_refresh_token', 'harbelZtRefreshToken'],
  ],
  yelk: [
    ['harbel_yelk_access_token', 'harbelYelkAccessToken'],
    ['harbel_yelk_openid', 'harbelYelkOpenid'],
    ['harbel_yelk_refresh_token', 'harbelYelkRefreshToken'],
  ],
} as const;

/** The provider's tokens, with which the web site signs the person in there too. */
export function channelTicketJson(credential: SessionCredential, kind: LoginProvider | null): string | null {
  if (!kind) return null;
  const ticket = ticketFields[kind]
    .map(([name, field]) => [name, credential[field]] as const)
    .filter(([, value]) => value);
  return ticket.length ? JSON.stringify(Object.fromEntries(ticket)) : null;
}

/** Only the session's own key opens it again. */
export const sealTicket = (ticket: string, uidKey: string): string =>
  aesEcbEncryptBase64(new TextEncoder().encode(ticket), md5Bytes(uidKey));
