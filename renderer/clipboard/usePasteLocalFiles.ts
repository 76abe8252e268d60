import type { DirPathEntry } from '../drive/records';
import { useService } from '../foundation/container/useService';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { showToast } from '../kit/message/feedbackToast';
import { placeOfPath } from '../transfer/menus/uploadPlace';
import { useCheckedUpload } from '../transfer/menus/useCheckedUpload';
import { transferServiceToken } from '../transfer/service/TransferService';
import type { LocalFiles } from './ClipboardService';
import { CutFiles } from './CutFiles';

/** Uploads files and folders that were copied or cut in the file manager. */
export function usePasteLocalFiles() {
  const transfers = useService(transferServiceToken);
  const { ipc } = usePlatform();
  const upload = useCheckedUpload();

  const pasteLocalFiles = async ({ filePaths, isCut }: LocalFiles, path: readonly DirPathEntry[]) => {
    const cutFiles = isCut ? new CutFiles({ transfers, ipc }) : undefined;
    let filePathsCount = 0;
    await upload(filePaths, placeOfPath(path)!, (sent, tasks) => {
      filePathsCount += sent.length;
      cutFiles?.follow(sent, tasks);
    });
    cutFiles?.seal();
    if (filePathsCount) showToast(translate('开始上传 {{filePathsCount}} 个文件', { filePathsCount }));
  };
  return pasteLocalFiles;
}
