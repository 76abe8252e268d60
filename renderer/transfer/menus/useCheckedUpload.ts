import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { useTransfer } from '../useTransfer';
import type { UploadPlace } from './uploadPlace';

/** Hears which of the paths go up, without those that were skipped, and what has become of them. */
type OnSent = (filePaths: string[], tasks: TransferTaskSnapshot[]) => void;

/** Sends local files and folders to a cloud folder, once a person has said what becomes of names that are taken there. */
export function useCheckedUpload() {
  const { uploadChecked } = useTransfer({ subscribeTasks: false });

  return (filePaths: string[], place: UploadPlace, onSent?: OnSent) =>
    attempt(async () => {
      for (const sent of (await uploadChecked.runOrThrow({ ...place, filePaths }))!)
        onSent?.(sent.filePaths, sent.tasks);
    }, translate('上传失败'));
}
