import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import { RequestProtocolError } from '../../foundation/errors';
import { causesOf } from './causesOf';

const codes = TransferErrorCode;

const stages = new Map<number, string>(
  Object.entries({
    verify: [
      codes.VERIFY_SHA_MISMATCH,
      codes.VERIFY_SIZE_MISMATCH,
      codes.VERIFY_TARGET_CHANGED,
      codes.VERIFY_NO_FILE,
    ],
    target_prepare: [
      codes.TARGET_UNMOUNTED,
      codes.TARGET_OCCUPIED,
      codes.TARGET_INVALID,
      codes.TARGET_UNAVAILABLE,
      codes.LOCAL_DISK_FULL,
      codes.LOCAL_IO_DENIED,
    ],
    start_ipc: [codes.ENGINE_CREATE_FAILED, codes.ENGINE_START_FAILED],
    fetch_link: [codes.PREFETCH_FAILED, codes.ONLINE_DOC_UNSUPPORTED],
    dir_expand: [codes.EXPAND_FAILED],
    empty_file: [codes.EMPTY_FILE_WRITE_FAILED],
  }).flatMap(([stage, ofStage]) => ofStage.map(code => [code, stage] as const)),
);

/** Where a transfer that ended with this code has failed. */
export const stageOfErrorCode = (code: number | undefined, fallback = 'transfer'): string =>
  stages.get(code ?? 0) ?? fallback;

/** The number of a failure: the service's, the engine's or a local one. */
export function extractTransferErrorCode(error: unknown, fallback: number): number {
  for (const level of causesOf(error)) {
    if (level instanceof RequestProtocolError && typeof level.ret === 'number') return level.ret;
    if (typeof level.errorCode === 'number') return level.errorCode;
    const local = mapOsErrorToTransferCode(level.code);
    if (local !== undefined) return local;
  }
  return fallback;
}
