import type { UserInfo } from '../../foundation/account/records';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, NoticeBar } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';

interface TransferVipBannerProps {
  /** Members see it only while something is to be done. */
  hasActiveTasks: boolean;
  onClose: () => void;
}

/** What a membership would add to transfers. */
export function TransferVipBanner({ hasActiveTasks, onClose }: TransferVipBannerProps) {
  const { userInfo } = useUser();
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  if (userInfo?.vipType && !hasActiveTasks) return null;
  const { text, action } = offerFor(userInfo);
  const membershipPage = `${env.get().apiBaseUrl}/vip/privilege?isShowWebpayBox=1&aid=desktop_transfer_banner`;
  return (
    <NoticeBar
      theme="lamp"
      text={text}
      action={
        action && (
          <Button theme="lamp" size="small" onClick={() => void signedIn(membershipPage)}>
            {action}
          </Button>
        )
      }
      onClose={onClose}
    />
  );
}

function offerFor(user: UserInfo | null): { text: string; action?: string } {
  const vipType = user?.vipType ?? 0;
  if (vipType <= 0)
    return { text: translate('开通超级会员尊享超大存储空间'), action: translate('开通超级会员') };
  const text = translate('极速传输中，超级会员尊享6T空间');
  if (vipType > 1) return { text };
  const { totalFlowSize, usedFlowSize } = user!.highSpeedFlowInfo;
  if (totalFlowSize > 0 && usedFlowSize >= totalFlowSize)
    return { text: translate('极速上传流量已用完，升级超级会员'), action: translate('升级超级会员') };
  return { text, action: translate('开通超级会员') };
}
