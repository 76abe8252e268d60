import { millisecondsOf } from '../../common/millisecondsOf';
import type { AccountTier } from '../../common/netDiag';
import type { TransferVipState } from '../../common/transferVip';
import type { Loose } from '../../common/wire/command';
import type { UserInfoAnswer } from '../../common/wire/harbelOrdiskClient';

type UserInfo = Loose<UserInfoAnswer>;

/** What the host knows of the account before the service has told more. */
export const tierOf = ({ isVip, isSuperVip }: TransferVipState): AccountTier =>
  isSuperVip ? 'svip' : isVip ? 'vip' : 'none';

export function tierOfUserInfo({ harbel_flag = 0, harbel_vip_info: vip }: UserInfo): AccountTier {
  if (harbel_flag >= 2 || vip?.super_vip) return 'svip';
  return harbel_flag === 1 || vip?.harbel_vip ? 'vip' : 'none';
}

/** In milliseconds; 0 when there is none. */
export const vipEndTimeOf = ({ harbel_vip_info: vip }: UserInfo, tier: AccountTier): number =>
  millisecondsOf(tier === 'svip' ? vip?.super_vip_end_time : tier === 'vip' ? vip?.harbel_end_time : 0);

/** How many connections a download gets. */
export function downloadConcurrency(tier: AccountTier, offered = 0): number {
  const usual = { none: 2, vip: 2, svip: 4 }[tier];
  const count = offered > 0 ? offered : usual;
  return Math.min(Math.max(tier === 'none' ? Math.min(count, 2) : count, 1), 6);
}

/** How many connections an upload gets. */
export const uploadChannelCount = (tier: AccountTier, offered = 0): number =>
  offered > 0 ? Math.trunc(offered) : tier === 'svip' ? 6 : 4;
