import { localFailureText } from '../../../common/localFailureText';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';

/** Why a download could not be created, for the page and for people. */
export function startFailure(error: unknown): {
  errorCode: number;
  errorMessage: string;
  osErrno: string | undefined;
} {
  const { errorCode, osErrno, code } = Object(error);
  const osCode = [osErrno, code].find(value => typeof value === 'string' && value !== '');
  return {
    errorCode:
      typeof errorCode === 'number'
        ? errorCode
        : (mapOsErrorToTransferCode(osCode) ?? TransferErrorCode.ENGINE_CREATE_FAILED),
    errorMessage:
      error instanceof DownloadTargetError
        ? error.message
        : (localFailureText(osCode) ?? '无法创建下载任务，请检查保存目录后重试'),
    osErrno: osCode,
  };
}
