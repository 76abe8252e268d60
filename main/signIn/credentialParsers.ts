import type { Config } from '../../common/config';
import type { CredentialRecord } from '../../common/credential';
import { isSignInAddress } from './signInAddresses';

export type CapturedCredential = Omit<CredentialRecord, 'savedAt'>;
type Fields = readonly (readonly [name: string, field: keyof CapturedCredential])[];

const addressFields: Fields = [
  ['uid', 'uid'],
  ['uid_key', 'uidKey'],
  ['harbel_zt_openid', 'harbelZtOpenid'],
  ['harbel_zt_access_token', 'harbelZtAccessToken'],
  ['harbel_zt_refresh_token', 'harbelZtRefreshToken'],
  ['harbel_yelk_openid', 'harbelYelkOpenid'],
  ['harbel_yelk_access_token', 'harbelYelkAccessToken'],
  ['harbel_yelk_refresh_token', 'harbelYelkRefreshToken'],
  ['hb_uf', 'hbUf'],
];

const cookieFields: Fields = [
  ['uid', 'uid'],
  ['uid_key', 'uidKey'],
  ['hb_uf', 'hbUf'],
  ['uin', 'uin'],
  ['harbel_yelk_access_token', 'harbelYelkAccessToken'],
  ['harbel_yelk_refresh_token', 'harbelYelkRefreshToken'],
  ['harbel_yelk_openid', 'harbelYelkOpenid'],
];

/** On any other host it would be a forgery. */
export function parseCredentialFromUrl(address: string, config: Config): CapturedCredential | undefined {
  if (!isSignInAddress(address, config)) return undefined;
  const { searchParams } = new URL(address);
  return collect(addressFields, name => searchParams.get(name));
}

/** From the values of Set-Cookie headers. */
export function parseCredentialCookies(setCookies: string[]): CapturedCredential | undefined {
  const cookies = setCookies.flatMap(header => {
    const [, name = '', value = ''] = /^([^=;]*)=([^;]*)/.exec(header) ?? [];
    return name.trim() ? [{ name: name.trim(), value: value.trim() }] : [];
  });
  return credentialOfCookies(cookies);
}

export function credentialOfCookies(
  cookies: { name: string; value: string }[],
): CapturedCredential | undefined {
  const values = new Map(cookies.map(({ name, value }) => [name, value]));
  return collect(cookieFields, name => values.get(name));
}

/** The other way round: what a sign-in at Yelk has set. */
export const cookiesOfCredential = (credential: CapturedCredential) =>
  cookieFields.flatMap(([name, field]) => {
    const value = credential[field];
    return value ? [{ name, value }] : [];
  });

function collect(
  fields: Fields,
  read: (name: string) => string | null | undefined,
): CapturedCredential | undefined {
  const found: Partial<CapturedCredential> = {};
  for (const [name, field] of fields) found[field] = read(name) || undefined;
  const { uid, uidKey } = found;
  return uid && uidKey ? { ...found, uid, uidKey } : undefined;
}
