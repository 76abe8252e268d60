import type { Config } from '../../common/config';

export function tolvoQrSignInUrl({ tolvoAddress, tolvoAppId, userAddress }: Config): string {
  const target = `${userAddress}/login/verify_code?g_tk=5381&appid=${tolvoAppId}&action=web_login&callback=harbel`;
  return [
    `${tolvoAddress}/connect/qrconnect?appid=${tolvoAppId}`,
    `redirect_uri=${encodeURIComponent(target)}`,
    'response_type=code',
    'scope=snsapi_login',
    'self_redirect=true',
    'state=login',
    'stylelite=1',
  ].join('&');
}

export function buildYelkSignInUrl({ yelkAddress, yelkAppId, siteAddress }: Config, state: string): string {
  if (!state) throw new Error('Yelk 互联 state 不能为空');
  const target = `${siteAddress}/yelk_connect?callback=yelk_login_ok`;
  return [
    `${yelkAddress}/connect/?appid=${yelkAppId}`,
    'redirect_type=self',
    // Yelk's page decodes it once more than others do.
    `redirect_uri=${encodeURIComponent(encodeURIComponent(target))}`,
    `state=${encodeURIComponent(state)}`,
    'color_theme=light',
  ].join('&');
}

/** Tells the provider's answers to this page from those to others. */
export const makeSignInState = (): string => Math.random().toString(36).slice(2, 13);
