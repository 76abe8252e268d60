import type { CredentialRecord } from '../../common/credential';

const cookieFields = [
  ['uid', 'uid'],
  ['uid_key', 'uidKey'],
  ['uin', 'uin'],
  ['harbel_yelk_access_token', 'harbelYelkAccessToken'],
  ['harbel_yelk_refresh_token', 'harbelYelkRefreshToken'],
  ['harbel_yelk_openid', 'harbelYelkOpenid'],
  ['harbel_zt_access_token', 'harbelZtAccessToken'],
  ['harbel_zt_refresh_token', 'harbelZtRefreshToken'],
  ['harbel_zt_openid', 'harbelZtOpenid'],
  ['hb_uf', 'hbUf'],
] as const;

/** Tells the service whose request it is, whoever is signed in now. */
export const cookieHeader = (credential: CredentialRecord): string =>
  cookieFields
    .filter(([, field]) => credential[field])
    .map(([name, field]) => `${name}=${credential[field]}`)
    .join('; ');
