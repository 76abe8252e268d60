import type { AccountTier } from '../../common/netDiag';
import type { TransferVipState } from '../../common/transferVip';

/** What the host knows of the account before the service has told more. */
export const tierOf = ({ isVip, isSuperVip }: TransferVipState): AccountTier =>
  isSuperVip ? 'svip' : isVip ? 'vip' : 'none';
