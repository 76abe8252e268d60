import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { useUser } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { showFailure } from '../../kit/message/feedbackToast';
import { ConflictDialogHost } from '../conflicts/ConflictDialogHost';
import { uploadWithConflictCheck } from '../conflicts/uploadWithConflictCheck';
import { useConflictResolver } from '../conflicts/useConflictResolver';
import { useTransfer } from '../useTransfer';
import type { UploadPlace } from './uploadPlace';

/** Hears which of the paths go up, without those that were skipped, and what has become of them. */
type OnSent = (filePaths: string[], tasks: TransferTaskSnapshot[]) => void;

/** Sends local files and folders to a cloud folder, once a person has said what becomes of names that are taken there. */
export function useCheckedUpload() {
  const { fs } = usePlatform();
  const { userInfo } = useUser();
  const { uploadFiles, checkUploadConflicts } = useTransfer({ subscribeTasks: false });
  const { resolveConflicts, conflictState, handleReplace, handleSkip, handleCancel } = useConflictResolver();

  return {
    /** Tells it when the account has no room left for anything. */
    refuseWhenFull(): boolean {
      if (userInfo?.spaceCleanInfo.userStatus !== 1 || !userInfo.totalSpace) return false;
      if (userInfo.usedSpace < userInfo.totalSpace) return false;
      showFailure(translate('存储空间不足'));
      return true;
    },
    upload: (filePaths: string[], place: UploadPlace, onSent?: OnSent) =>
      attempt(
        () =>
          uploadWithConflictCheck({
            ...place,
            filePaths,
            // With a separator at its end, only a folder is there.
            isFolder: path => fs.existsSync(`${path}/`),
            checkConflicts: checkUploadConflicts.run,
            resolveConflicts,
            async addUpload(intent) {
              const tasks = await uploadFiles.runOrThrow(intent);
              onSent?.(intent.filePaths!, tasks!);
            },
          }),
        translate('上传失败'),
      ),
    conflictDialog: (
      <ConflictDialogHost
        conflictState={conflictState}
        onReplace={handleReplace}
        onSkip={handleSkip}
        onCancel={handleCancel}
      />
    ),
  };
}
