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
  errorMessage: string | null;
  errorCode?: number;
  errorReason?: string;
  failureDiag?: FailureDiag;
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
