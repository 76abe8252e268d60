import type { FailureReason } from './hostFailure';

/** Statuses that a task's later reports can't lead back out of. "done" shows for a moment before "completed". */
export const terminalTransferStatuses = ['done', 'completed', 'failed', 'canceled'] as const;

export type TransferTaskStatus =
  'queued' | 'preparing' | 'running' | 'paused' | (typeof terminalTransferStatuses)[number];

export function isTerminalTransferStatus(status: TransferTaskStatus): boolean {
  return (terminalTransferStatuses as readonly string[]).includes(status);
}

/** What is known about a failed transfer; a field without a value is absent. */
export interface FailureDiag {
  xTraceId?: string;
  downloadHost?: string;
  uploadHost?: string;
  downloadIp?: string;
  httpStatus?: number;
  engineCode?: number;
  /** Such as "ENOSPC" or "0x80070070". */
  osErrno?: string;
}

/** What a file holds. */
export interface ShaResult {
  fileSha: string;
  /** The SHA-1 of the file from its beginning to the end of each block. */
  fileShaList: string[];
  fileSize: number;
  /** What told the file from its other contents before it was read. */
  fileMark?: string;
}

/** All that is known of an upload, download or offline download at one moment. */
export interface TransferTaskSnapshot {
  id: string;
  kind: 'normal' | 'offline_bt' | 'offline_url';
  direction: 'upload' | 'download';
  name: string;
  /** 0 while unknown. */
  totalBytes: number;
  loadedBytes: number;
  status: TransferTaskStatus;
  /** In the language of the moment when it failed: for reports, and for versions that know no `failure`. */
  errorMessage: string | null;
  /** What people read; nothing where only `errorMessage` says it. */
  failure?: FailureReason;
  errorCode?: number;
  errorReason?: string;
  failureDiag?: FailureDiag;
  /** Of a file that the host was only to read. */
  sha?: ShaResult;
  createdAt: number;
  completedAt?: number;
  /** An upload's source or a download's target. */
  localFilePath?: string;
  targetPath?: string;
  targetDirKey?: string;
  /** The cloud file that an upload makes or replaces. */
  targetFileId?: string;
  /** The folder task that this one belongs to. */
  parentId?: string;
  isDir?: boolean;
  /** The host has fixed the local file that the download writes. */
  downloadTargetAssigned?: boolean;
  downloadOverwriteIdentity?: string;
  downloadCheckpointVersion?: string;
  /** The cloud file whose local edit this upload sends back. */
  nativeEditFileId?: string;
  nativeEditLocalCopyId?: string;
  ttfbMs?: number;
  retainedInvalidOutputPath?: string;
  bytesPerSec?: number;
}
