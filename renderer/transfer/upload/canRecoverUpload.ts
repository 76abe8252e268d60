import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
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
  const errorMessage = translate('保险箱任务需重新验证密码');
  if (row && (row.status !== 'failed' || row.errorMessage !== errorMessage))
    core.dispatch(transferActions.taskUpserted({ ...row, status: 'failed', errorMessage }));
  return false;
}
