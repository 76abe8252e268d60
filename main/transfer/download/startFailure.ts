import type { HostFailureCode } from '../../../common/hostFailure';
import { localFailureOf } from '../../../common/localFailureOf';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import { DownloadTargetError } from '../failures';

interface StartFailure {
  errorCode: number;
  /** For people. */
  failure: HostFailureCode;
  osErrno?: string;
}

/** Why a download could not be created. */
export function startFailure(error: unknown): StartFailure {
  const refusal = error instanceof DownloadTargetError ? error : undefined;
  const { errorCode, osErrno, code } = Object(error);
  const osCode = [osErrno, refusal ? undefined : code].find(
    value => typeof value === 'string' && value !== '',
  );
  return {
    errorCode:
      typeof errorCode === 'number'
        ? errorCode
        : (mapOsErrorToTransferCode(osCode) ?? TransferErrorCode.ENGINE_CREATE_FAILED),
    failure: refusal?.code ?? localFailureOf(osCode) ?? 'download/not-created-there',
    osErrno: osCode,
  };
}
