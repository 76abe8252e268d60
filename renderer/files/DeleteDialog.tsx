import type { DiskItem } from '../../common/diskItem';
import { transferVipStateOf } from '../foundation/account/membership';
import { useUser } from '../foundation/account/useUser';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { ConfirmDialog } from '../kit';
import { useOpenAddress } from '../kit/message/useOpenAddress';
import { beaconVipPayPage } from '../telemetry/usageBeacon';

export interface DeleteDialogProps {
  open: boolean;
  items: readonly DiskItem[];
  onConfirm: () => void;
  onCancel: () => void;
}

export function DeleteDialog({ open, items, onConfirm, onCancel }: DeleteDialogProps) {
  const { userInfo } = useUser();
  const { env } = usePlatform();
  const { signedIn } = useOpenAddress();
  const { isVip } = transferVipStateOf(userInfo);
  const openMembershipPage = () => {
    beaconVipPayPage();
    void signedIn(`${env.get().apiBaseUrl}/vip?isShowWebpayBox=1&aid=desktop`);
  };
  return (
    <ConfirmDialog
      open={open}
      title={translate('删除文件')}
      icon="info-circle"
      content={questionFor(items)}
      detail={
        <>
          {translate('删除后可在回收站保留{{days}}天', { days: isVip ? 90 : 7 })}
          {!isVip && (
            <button type="button" className="files-link" onClick={openMembershipPage}>
              {translate('延长至90天')}
            </button>
          )}
        </>
      }
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  );
}

function questionFor(items: readonly DiskItem[]): string {
  if (items.length !== 1) return translate('确定删除这 {{itemsCount}} 项吗？', { itemsCount: items.length });
  return items[0]!.isDir ? translate('确定删除这个文件夹吗？') : translate('确定删除这个文件吗？');
}
