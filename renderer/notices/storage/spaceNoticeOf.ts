import { transferVipStateOf } from '../../foundation/account/membership';
import type { UserInfo } from '../../foundation/account/records';

/** What an account is told of its storage. */
export type SpaceNotice =
  | { kind: 'expired' }
  | { kind: 'warning' | 'danger'; daysUntilFrozen: number }
  | { kind: 'full'; isSuperMember: boolean }
  | { kind: 'overQuota'; leftDays: number }
  | { kind: 'frozen'; leftDays: number };

const day = 24 * 60 * 60 * 1000;
const [normal, cleaning, frozen] = [0, 1, 2];

export function spaceNoticeOf(info: UserInfo, now: number): SpaceNotice | undefined {
  const { userStatus, leftCleaningDays, leftFrozenDays } = info.spaceCleanInfo;
  switch (userStatus) {
    case normal:
      return hasNoRoom(info)
        ? { kind: 'full', isSuperMember: transferVipStateOf(info).isSuperVip }
        : undefined;
    case cleaning: {
      const days = daysSinceMembership(info, now);
      if (days < 0 || days > 180) return { kind: 'overQuota', leftDays: leftCleaningDays };
      if (days <= 60) return { kind: 'expired' };
      return days <= 120
        ? { kind: 'warning', daysUntilFrozen: 120 - days }
        : { kind: 'danger', daysUntilFrozen: 180 - days };
    }
    case frozen:
      return { kind: 'frozen', leftDays: leftFrozenDays };
    default:
      return undefined;
  }
}

/** Nothing can be added while files are to be cleaned up. */
export const isUploadRefused = (info: UserInfo | null): boolean =>
  info !== null && info.spaceCleanInfo.userStatus === cleaning && hasNoRoom(info);

const hasNoRoom = ({ usedSpace, totalSpace }: UserInfo) => totalSpace > 0 && usedSpace >= totalSpace;

/** -1 while there is one, or if there has never been any. */
function daysSinceMembership({ vipDetail }: UserInfo, now: number): number {
  const end = Math.max(vipDetail.vipEndTime, vipDetail.superVipEndTime);
  return end > 0 && end < now ? Math.floor((now - end) / day) : -1;
}
