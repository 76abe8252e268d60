/*
 * Sorts whatever was thrown while a download was created into a number, a code for people and the
 * system's errno. What the error itself carries goes first, then what its errno maps to, then a
 * general fallback.
 */
import { HostFailure, type HostFailureCode } from '../../../common/hostFailure';
import { localFailureOf } from '../../../common/localFailureOf';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import { osErrnoOf } from '../failures';

interface StartFailure {
  errorCode: number;
  /** For people. */
  failure: HostFailureCode;
  osErrno?: string;
}

/** Why a download could not be created. */
export function startFailure(error: unknown): StartFailure {
  // `Object` turns even a thrown `null` into something that can be taken apart.
  const { errorCode } = Object(error);
  const osErrno = osErrnoOf(error) || undefined;
  return {
    errorCode:
      typeof errorCode === 'number'
        ? errorCode
        : (mapOsErrorToTransferCode(osErrno) ?? TransferErrorCode.ENGINE_CREATE_FAILED),
    failure:
      error instanceof HostFailure ? error.code : (localFailureOf(osErrno) ?? 'download/not-created-there'),
    osErrno,
  };
}
