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
    errorMessage: error instanceof DownloadTargetError ? error.message : messageOfSystem(osCode),
    osErrno: osCode,
  };
}

function messageOfSystem(code = ''): string {
  switch (code.trim().toUpperCase()) {
    case 'ENOSPC':
    case 'SQLITE_FULL':
      return '磁盘空间不足，请清理空间后重试';
    case 'EACCES':
    case 'EPERM':
    case 'ENOTDIR':
      return '无法写入保存目录，请检查权限或更换保存目录';
    default:
      return '无法创建下载任务，请检查保存目录后重试';
  }
}
