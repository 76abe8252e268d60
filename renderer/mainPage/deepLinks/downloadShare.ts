import type { DiskDownloadService, ShareKeyResolution } from '../../drive/services/DiskDownloadService';
import { translate } from '../../foundation/i18n/i18n';
import { failureText } from '../../foundation/network/failureText';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { showFailure, showToast, tellWaiting } from '../../kit/message/feedbackToast';
import { sendUsageBeacon } from '../../telemetry/usageBeacon';
import { downloadInputsOf } from '../../transfer/download/downloadInputsOf';
import { chooseDownloadFolder } from '../../transfer/downloadPath/chooseDownloadFolder';
import type { TransferService } from '../../transfer/service/TransferService';

interface DownloadShareNeeds {
  downloads: DiskDownloadService;
  transfers: TransferService;
  ipc: PlatformAdapter['ipc'];
}

/** Downloads everything that a share shows. */
export async function downloadShare(shareKey: string | undefined, needs: DownloadShareNeeds): Promise<void> {
  const { downloads, transfers, ipc } = needs;
  if (!shareKey) return showFailure(translate('外链缺少 share_key 参数'));
  sendUsageBeacon('harbel_share_download_event');

  let share: ShareKeyResolution;
  try {
    share = await tellWaiting(downloads.resolveShareKey(shareKey));
  } catch (error) {
    const { cause } = error as Error;
    const causeMsg = cause instanceof Error && failureText(cause);
    const text = causeMsg
      ? translate('外链解析错误：{{causeMsg}}', { causeMsg })
      : translate('解析外链失败，请稍后重试');
    return showFailure(text);
  }
  const items = [...share.dirList, ...share.fileList];
  if (!items.length) return showFailure(translate('外链中没有可下载的文件'));

  const folder = await chooseDownloadFolder(items, ipc);
  if (!folder) return;
  const { isHarbelShare, fileOwner, pwd } = share;
  const context = { fileOwner: fileOwner || '0', pwd, shareKey: share.shareKey || shareKey };
  // What isn't shared by somebody lies in the user's own drive.
  const source = isHarbelShare ? ({ type: 'protocol', context } as const) : undefined;
  try {
    transfers.scheduleDownload(downloadInputsOf(items, folder, source));
  } catch {
    return showFailure(translate('加入下载队列失败，请稍后重试'));
  }
  showToast(translate('已加入下载队列：{{itemsCount}} 项', { itemsCount: items.length }));
}
