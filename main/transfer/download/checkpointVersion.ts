import { hash } from 'node:crypto';
import type { DownloadOwner, FullDownloadInfo } from './DownloadRecord';
import { pathComparisonKey } from './pathComparisonKey';

/** The content's SHA-1 in lower case, or nothing when the cloud gave none. */
export function sha1Of({ fileSha1 }: Pick<FullDownloadInfo, 'fileSha1'>): string | undefined {
  const sha = fileSha1.trim().toLowerCase();
  return /^[\da-f]{40}$/.test(sha) ? sha : undefined;
}

/** Names a download of this content to this place: only that one may go on from its checkpoint. */
export function checkpointVersionOf(
  { fileId, uin }: DownloadOwner,
  targetPath: string,
  fileSize: number,
  sha: string,
): string {
  return hash('sha256', JSON.stringify([fileId, uin, pathComparisonKey(targetPath), fileSize, sha]));
}
