import { PageHeader } from '../fileList/controls/PageHeader';
import { transferVipStateOf } from '../foundation/account/membership';
import { useUser } from '../foundation/account/useUser';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { Button, NoticeBar } from '../kit';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { RecycleList } from './RecycleList';
import { useRecycleBin } from './useRecycleBin';
import './FilesRecyclePage.css';

/** The deleted files, until they are gone for good. */
export function FilesRecyclePage() {
  const bin = useRecycleBin();
  return (
    <RecycleList bin={bin}>
      <PageHeader
        titleSlot={<h1 className="recycle-page__title">{translate('回收站')}</h1>}
        actionsSlot={
          <Button icon="delete" onClick={bin.askToClear}>
            {translate('清空全部')}
          </Button>
        }
      />
      <div className="recycle-page__notice">
        <RetentionNotice />
      </div>
    </RecycleList>
  );
}

/** How long deleted files stay, by the account's membership. */
function RetentionNotice() {
  const { userInfo } = useUser();
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  if (transferVipStateOf(userInfo).isSuperVip) {
    return <NoticeBar theme="lamp" text={translate('尊贵的超级会员可还原 90 天内删除的文件')} />;
  }
  const membershipPage = `${env.get().apiBaseUrl}/vip/privilege?isShowWebpayBox=1&aid=desktop_recycle_retention`;
  return (
    <NoticeBar
      text={translate('回收站内文件过期后永久删除，非会员可最长保留 7 天，超级会员可保留 90 天')}
      action={
        <Button theme="lamp" size="small" onClick={() => void signedIn(membershipPage)}>
          {translate('开通超级会员')}
        </Button>
      }
    />
  );
}
