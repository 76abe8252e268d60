import type { DiskItem } from '../../../../common/diskItem';
import { isOnlineDoc } from '../../../foundation/helpers/fileTypes';
import { translate } from '../../../foundation/i18n/i18n';
import { attempt } from '../../../kit/message/attempt';
import { showFailure } from '../../../kit/message/feedbackToast';
import { newTaskId } from '../../../transfer/model/taskIds';
import { useTransfer } from '../../../transfer/useTransfer';
import { useSafeBox } from '../../service/useSafeBox';

/** Brings files of the box to the download folder, and answers whether all are on their way. */
export function useBoxDownload(): (selected: readonly DiskItem[]) => Promise<boolean> {
  const { getLink } = useSafeBox();
  const { download } = useTransfer({ subscribeTasks: false });
  const start = async (item: DiskItem) => {
    const { fileName, ...link } = (await getLink.runOrThrow(item))!;
    await download.runOrThrow({
      taskId: newTaskId(),
      origin: 'safebox',
      downloadInfo: { ...link, filename: fileName || item.name, fileSize: link.fileSize || item.size },
    });
  };
  return async selected => {
    const items = selected.filter(item => !isOnlineDoc(item));
    if (items.some(({ isDir }) => isDir)) {
      showFailure(translate('暂不支持下载文件夹，请进入文件夹后选择文件下载'));
      return false;
    }
    return attempt(async () => {
      for (const item of items) await start(item);
    }, translate('下载失败'));
  };
}
