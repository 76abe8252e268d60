import '../../bridge/page/globals';
import { buildDesktopAid } from '../foundation/helpers/desktopAid';
import { sendUsageBeacon } from '../telemetry/usageBeacon';

/** Where in the client somebody came to the membership page from. */
export const safeBoxMoveAid = 'list_safebox_pop_move';
export const safeBoxPageAid = 'safeboxpage_safebox_btn_blank';

export const vipPromptTexts = {
  open: { title: '开会员提示', text: '开通会员，专享保险箱所有功能' },
  renew: { title: '会员到期提示', text: '续费会员，继续专享保险箱所有功能' },
} as const;

export const safeBoxVipPageUrl = (from = safeBoxMoveAid): string =>
  `${vdBuild.siteAddress}/vip/privilege?isShowWebpayBox=1&aid=${buildDesktopAid(from)}`;

interface VipPromptFields {
  position: string;
  function: string;
  vipType: { isVip: boolean; isSuperVip: boolean };
  aid: string;
}

/** Tells that a membership was offered, or that the offer was taken up. */
export function beaconVipUpgradePrompt(
  event: 'harbel-vip_upgrade_pop-show' | 'harbel-vip_upgrade_pop-click',
  { position, function: used, vipType: { isVip, isSuperVip }, aid }: VipPromptFields,
): void {
  const is_vip = isVip ? (isSuperVip ? 1 : 2) : 0;
  sendUsageBeacon(event, { common_ext: { position, function: used, is_vip, aid: buildDesktopAid(aid) } });
}
