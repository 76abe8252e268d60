import { startTransition } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import type { SelectedFiles } from '../../drive/SelectedFiles';
import type { FileFeature } from '../../fileList/fileMenus';
import { itemCategoryOf } from '../../fileList/kinds/itemCategory';
import { useUser } from '../../foundation/account/useUser';
import { isOnlineDoc } from '../../foundation/helpers/fileTypes';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { Tag } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { useOpenAddress } from '../../kit/message/useOpenAddress';
import { beaconDownloadResult, beaconMultiselect } from '../../telemetry/usageBeacon';
import { downloadInputsOf } from '../download/downloadInputsOf';
import { chooseDownloadFolder } from '../downloadPath/chooseDownloadFolder';
import { useTransfer } from '../useTransfer';

/** From this size on, in bytes, members are told that they download faster, and others that they could. */
const turboFrom = 100 * 1024 * 1024;

/** Brings the selected files and folders to this machine. */
export function useDownloading({
  selected,
  clearSelection,
  downloadsAtOnce,
  announcesTransfers,
}: SelectedFiles): FileFeature {
  const { ipc, env } = usePlatform();
  const { userInfo } = useUser();
  const { signedIn } = useOpenAddress();
  const { scheduleDownload } = useTransfer({ subscribeTasks: false });
  if (selected.every(isOnlineDoc)) return { actions: {} };

  const start = async (items: DiskItem[], savePath: string) => {
    const isStarted = await attempt(
      () => scheduleDownload.runOrThrow(downloadInputsOf(items, savePath)),
      translate('下载失败'),
    );
    beaconDownloadResult(isStarted, itemCategoryOf(items));
    if (!isStarted) return;
    if (announcesTransfers) showToast(translate('已加入下载列表'));
    startTransition(clearSelection);
  };

  const download = async () => {
    beaconMultiselect('download');
    const items = selected.filter(item => !isOnlineDoc(item));
    const folder = await chooseDownloadFolder(items, ipc, { atOnce: downloadsAtOnce });
    if (folder) await start(items, folder);
  };

  const isLarge =
    selected.some(({ isDir }) => isDir) || selected.reduce((sum, { size }) => sum + size, 0) >= turboFrom;
  const isMember = (userInfo?.vipType ?? 0) > 0;
  const membershipPage = `${env.get().apiBaseUrl}/vip/privilege?isShowWebpayBox=1&aid=desktop_turbo_download`;
  return {
    actions: {
      turboDownload: isLarge
        ? {
            label: translate('极速下载'),
            icon: 'turbo',
            title: isMember ? undefined : translate('开通超级会员'),
            extra: !isMember && <Tag theme="lamp" text={translate('开通超级会员')} />,
            onClick: () => void (isMember ? download() : signedIn(membershipPage)),
          }
        : undefined,
      download:
        isLarge && isMember
          ? undefined
          : { label: translate('下载'), icon: 'download', onClick: () => void download() },
    },
  };
}
