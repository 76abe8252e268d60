import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { failedBy } from '../model/failures';
import type { UploadIntent } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import { transferActions } from '../transferSlice';

/** No token of the safe box is kept: without its password, the row says that it is needed. */
export function canRecoverUpload(
  core: TransferCore,
  { wasSafeBox, safeToken }: UploadIntent,
  row?: TransferTaskSnapshot,
): boolean {
  if (!wasSafeBox || safeToken) return true;
  const locked = failedBy('upload/box-locked');
  if (row && (row.status !== 'failed' || row.failure?.code !== locked.failure?.code))
    core.dispatch(transferActions.taskUpserted({ ...row, ...locked, status: 'failed' }));
  return false;
}
