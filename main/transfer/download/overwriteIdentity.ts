import { hash } from 'node:crypto';
import type { BigIntStats } from 'node:fs';
import type { DownloadRecord } from './DownloadRecord';
import { pathComparisonKey } from './pathComparisonKey';

/** Names the file, as it is now, that the user has agreed to replace. */
export function overwriteIdentityOf(
  fileId: string,
  uin: number,
  targetPath: string,
  { dev, ino, size, mtimeNs, ctimeNs }: BigIntStats,
): string {
  const file = [dev, ino, size, mtimeNs, ctimeNs].map(String);
  return hash('sha256', JSON.stringify([fileId, uin, pathComparisonKey(targetPath), ...file]));
}

/** It is the very file that the download may replace, and nobody has touched it since. */
export const matchesOriginal = (record: DownloadRecord, version: BigIntStats): boolean =>
  version.isFile() &&
  record.downloadOverwriteIdentity !== undefined &&
  overwriteIdentityOf(record.fileId, record.uin, record.targetPath, version) ===
    record.downloadOverwriteIdentity;
