/** Every local reason why a transfer fails. Host and pages mean the same by a number; any other is the engine's own. */
export const TransferErrorCode = {
  VERIFY_SHA_MISMATCH: -10001,
  VERIFY_SIZE_MISMATCH: -10002,
  VERIFY_TARGET_CHANGED: -10003,
  VERIFY_NO_FILE: -10004,
  TARGET_UNMOUNTED: -10101,
  TARGET_OCCUPIED: -10102,
  TARGET_INVALID: -10103,
  TARGET_UNAVAILABLE: -10104,
  LOCAL_DISK_FULL: -10105,
  LOCAL_IO_DENIED: -10106,
  ENGINE_CREATE_FAILED: -10201,
  ENGINE_START_FAILED: -10202,
  ENGINE_RECREATE_LIMIT: -10203,
  ENGINE_IO_FAILED: -10204,
  WATCHDOG_IDLE: -10301,
  WATCHDOG_SHA_IDLE: -10302,
  WATCHDOG_START_TIMEOUT: -10303,
  PREFETCH_FAILED: -10401,
  EXPAND_FAILED: -10402,
  EMPTY_FILE_WRITE_FAILED: -10403,
  ONLINE_DOC_UNSUPPORTED: -10404,
  SOURCE_MISSING: -10501,
  SOURCE_READ_FAILED: -10502,
  DIR_CREATE_FAILED: -10503,
} as const;

export type TransferErrorCode = (typeof TransferErrorCode)[keyof typeof TransferErrorCode];

const refused = /^(EACCES|EPERM|ENOTDIR|EBUSY|EROFS|EIO|SQLITE_PERM)$/;
const refusedByDatabase = /^SQLITE_(IOERR|READONLY|BUSY|CORRUPT)(_|$)/;

/** What the `code` of a failure means for a transfer, if it is one of the operating system or the database. */
export function mapOsErrorToTransferCode(given: unknown, direction?: string): TransferErrorCode | undefined {
  const code = typeof given === 'string' ? given.trim().toUpperCase() : '';
  if (code === 'ENOSPC' || code === 'SQLITE_FULL') return TransferErrorCode.LOCAL_DISK_FULL;
  if (code === 'ENOENT' && direction === 'upload') return TransferErrorCode.SOURCE_MISSING;
  if (code === 'ENOENT' || refused.test(code) || refusedByDatabase.test(code))
    return TransferErrorCode.LOCAL_IO_DENIED;
  return undefined;
}
