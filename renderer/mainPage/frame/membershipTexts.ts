import { localDate } from '../../../common/localTime';
import type { UserInfo } from '../../foundation/account/records';
import { translate } from '../../foundation/i18n/i18n';

type Info = UserInfo | null;

/** The badge beside the name, such as "SVIP 3"; a former super member keeps the letters. */
export function memberBadgeOf(info: Info): string {
  if (!info) return 'VIP';
  const { isSuperVip, oldSuperVip, vipLevel } = info.vipDetail;
  const tier = info.vipType === 2 || isSuperVip || oldSuperVip ? 'SVIP' : 'VIP';
  return vipLevel > 0 ? `${tier} ${vipLevel}` : tier;
}

/** What the avatar shows of it. */
export const membershipOf = (info: Info) =>
  info?.vipType ? { isSuper: info.vipType === 2, level: info.vipDetail.vipLevel } : undefined;

export function membershipLine(info: Info): string {
  if (!info?.vipType) {
    const wasMember = info?.vipDetail.oldSuperVip || info?.vipDetail.oldVip;
    return translate(wasMember ? '会员已过期' : '未开通会员');
  }
  const { vipEndTime, superVipEndTime } = info.vipDetail;
  const end = (info.vipType === 2 && superVipEndTime) || vipEndTime;
  return translate('{{vipExpiry}}到期', { vipExpiry: localDate(end) });
}

const cardTitles = ['暂未开通', 'Harbel会员', 'Harbel超级会员'] as const;

export const membershipCardTitle = (info: Info): string =>
  translate(cardTitles[info?.vipType ?? 0] ?? '暂未开通');
