import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showFailure } from '../../kit/message/feedbackToast';
import { useTransfer } from '../useTransfer';
import type { UploadPlace } from './uploadPlace';

/** Hears which of the paths go up, without those that were skipped, and what has become of them. */
type OnSent = (filePaths: string[], tasks: TransferTaskSnapshot[]) => void;

/** Sends local files and folders to a cloud folder, once a person has said what becomes of names that are taken there. */
export function useCheckedUpload() {
  const { userInfo } = useUser();
  const { uploadChecked } = useTransfer({ subscribeTasks: false });

  return {
    /** Tells it when the account has no room left for anything. */
    refuseWhenFull(): boolean {
      if (userInfo?.spaceCleanInfo.userStatus !== 1 || !userInfo.totalSpace) return false;
      if (userInfo.usedSpace < userInfo.totalSpace) return false;
      showFailure(translate('存储空间不足'));
      return true;
    },
    upload: (filePaths: string[], place: UploadPlace, onSent?: OnSent) =>
      attempt(async () => {
        for (const sent of (await uploadChecked.runOrThrow({ ...place, filePaths }))!)
          onSent?.(sent.filePaths, sent.tasks);
      }, translate('上传失败')),
  };
}
