/** Why something can't be kept on the disk, as far as a person can do something about it. */
export type StorageFailure = 'full' | 'denied' | 'other';

export function storageFailureOf(error: unknown): StorageFailure {
  const { code } = Object(error) as { code?: unknown };
  if (/^(ENOSPC|EDQUOT|SQLITE_FULL)/.test(String(code))) return 'full';
  if (/^(EACCES|EPERM|EROFS|SQLITE_(CANTOPEN|READONLY|PERM))/.test(String(code))) return 'denied';
  return 'other';
}
