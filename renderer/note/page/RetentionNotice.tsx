import { transferVipStateOf } from '../../foundation/account/membership';
import { useUser } from '../../foundation/account/useUser';
import { buildDesktopAid } from '../../foundation/helpers/desktopAid';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Button, NoticeBar } from '../../kit';
import { useOpenAddress } from '../../kit/message/useOpenAddress';

/** How long deleted notes stay, by the account's membership. */
export function RetentionNotice() {
  const { userInfo } = useUser();
  const { env } = usePlatform();
  const { inBrowser } = useOpenAddress();
  const { isVip } = transferVipStateOf(userInfo);
  const aid = buildDesktopAid('note_recycle_extend');
  const membershipPage = `${env.get().apiBaseUrl}/vip?isShowWebpayBox=1&aid=${aid}`;
  return (
    <div className="note-retention">
      <NoticeBar
        text={translate(isVip ? '笔记保留 90 天后永久删除' : '笔记保留 7 天后永久删除')}
        action={
          <Button variant="text" theme="primary" size="small" onClick={() => void inBrowser(membershipPage)}>
            {translate('延长有效期')}
          </Button>
        }
      />
    </div>
  );
}
