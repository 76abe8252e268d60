import type { Config } from '../../common/config';

const completions = ['zt_login_ok', 'yelk_login_ok'];

/** What a frame says about the end of the sign-in, when it is one of the product's and says that. */
export function completionOf(
  { origin, data }: { origin: string; data: unknown },
  { siteAddress, userAddress }: Config,
): string | undefined {
  if (![siteAddress, userAddress].some(address => new URL(address).origin === origin)) return undefined;
  const action = typeof data === 'string' ? data : Object(data).action;
  return completions.find(completion => completion === action);
}
