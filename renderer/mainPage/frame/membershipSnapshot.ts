import type { UserInfo } from '../../foundation/account/records';

export interface MembershipSnapshot {
  vipType: number;
  vipEndTime: number;
  superVipEndTime: number;
}

export const membershipSnapshotOf = ({ vipType, vipDetail }: UserInfo): MembershipSnapshot => ({
  vipType,
  vipEndTime: vipDetail.vipEndTime,
  superVipEndTime: vipDetail.superVipEndTime,
});

/** A higher tier or a later end has been paid for. */
export const hasPaid = (before: MembershipSnapshot, now: MembershipSnapshot): boolean =>
  now.vipType > before.vipType ||
  now.vipEndTime > before.vipEndTime ||
  now.superVipEndTime > before.superVipEndTime;
