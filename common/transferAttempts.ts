import type { FailureReason } from './hostFailure';
import type { FailureDiag, TransferTaskSnapshot } from './transferTask';

type TransferDirection = TransferTaskSnapshot['direction'];

export type TransferTriggerType = 'initial' | 'manual_retry' | 'resume_pause' | 'restart_rehydrate';
export type TransferScene =
  'safebox' | 'native_edit' | 'folder' | 'album_photo' | 'normal' | 'share_link' | 'share_dir' | 'disk';
export type TransferMode = 'normal' | 'resume' | 'empty_file' | 'instant';
export type TransferCancelReason = 'cancel' | 'cancel_upload' | 'cascade_parent' | 'remove';

/** What the next attempt of a task takes over from the last one. */
export interface RetryInheritance {
  journeyId: string;
  attemptSeq: number;
  hadFailure: boolean;
  triggerType: TransferTriggerType;
  /** As long as that batch is open. */
  batchId?: string;
  scene?: TransferScene;
  pausedTotalMs?: number;
}

interface AttemptIdentity {
  attemptId: string;
  journeyId: string;
  batchId: string;
  taskId: string;
  direction: TransferDirection;
  scene: TransferScene;
  triggerType: TransferTriggerType;
  attemptSeq: number;
  batchSize: number;
  fileName: string;
  fileSize?: number;
}

export interface TransferAttemptStarted extends AttemptIdentity {
  transferMode?: TransferMode;
}

export interface TransferAttemptResult extends AttemptIdentity {
  result: 'success' | 'failed';
  transferMode?: TransferMode | 'unknown';
  stage: string;
  hadFailure: boolean;
  queueWaitMs?: number;
  prepareMs?: number;
  ttfbMs?: number;
  durationMs?: number;
  channelCount?: number;
  transferredBytes?: number;
  transferMs?: number;
  errorCode?: number;
  errorReason?: string;
  errorMessage?: string;
  failure?: FailureReason;
  failureDiag?: FailureDiag;
}

export interface TransferAttemptCancelled extends AttemptIdentity {
  reason: TransferCancelReason;
  hadFailure: boolean;
  durationMs?: number;
}

export interface TransferBatchSettled {
  batchId: string;
  direction: TransferDirection;
  scene: TransferScene;
  batchSize: number;
  startedCount: number;
  successCount: number;
  failedCount: number;
  cancelledCount: number;
  bytesTotal: number;
  durationsMs: number[];
}

/** A transfer failed before there was a task of it. */
export interface TransferIntentFailure {
  direction: TransferDirection;
  scene: TransferScene;
  stage: 'safebox_token' | 'pick_files' | 'expand_folder' | 'empty_folder' | 'scheduler_init';
  errorCode?: number;
  errorMessage?: string;
  failure?: FailureReason;
}

/** Whoever wants to know how attempts go. */
export interface AttemptListeners {
  onAttemptStarted?(attempt: TransferAttemptStarted): void;
  onAttemptResult?(attempt: TransferAttemptResult): void;
  onAttemptCancelled?(attempt: TransferAttemptCancelled): void;
  onBatchSettled?(batch: TransferBatchSettled): void;
}
