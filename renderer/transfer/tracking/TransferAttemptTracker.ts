import type { FailureDiag } from '../../../common/transferTask';
import type { TransferDirection } from '../model/records';
import type {
  AttemptListeners,
  RetryInheritance,
  TransferCancelReason,
  TransferMode,
  TransferScene,
  TransferTriggerType,
} from './records';

export interface AttemptStart {
  taskId: string;
  direction: TransferDirection;
  scene: TransferScene;
  batchId: string;
  batchSize?: number;
  fileName: string;
  fileSize?: number;
  transferMode?: TransferMode;
  channelCount?: number;
  startBytes?: number;
  triggerType?: TransferTriggerType;
  inheritance?: RetryInheritance;
}

export interface AttemptEnd {
  fileName?: string;
  fileSize?: number;
  transferMode?: TransferMode | 'unknown';
  ttfbMs?: number;
  channelCount?: number;
}

export interface AttemptFailure extends AttemptEnd {
  stage: string;
  errorCode?: number;
  errorReason?: string;
  errorMessage?: string;
  failureDiag?: FailureDiag;
}

/** Follows each try of each task, and the batches that they were asked for in. */
export declare class TransferAttemptTracker {
  constructor(listeners: AttemptListeners);
  nextBatchId(prefix?: string): string;
  ensureBatch(
    batchId: string,
    direction: TransferDirection,
    scene: TransferScene,
    expectedSize?: number,
  ): void;
  bindDirBatch(folderTaskId: string, batchId: string): void;
  getBatchIdForParent(parentId?: string): string | undefined;
  sealBatch(batchId: string, expectedSize?: number): void;
  hasBatch(batchId: string): boolean;
  abandonEmptyBatch(batchId: string): void;
  startAttempt(start: AttemptStart): void;
  restartSameTask(
    taskId: string,
    trigger: TransferTriggerType,
    changes?: { transferMode?: TransferMode; startBytes?: number },
  ): void;
  captureRetryInheritance(
    taskId: string,
    trigger: TransferTriggerType,
    fallback?: Partial<RetryInheritance>,
  ): RetryInheritance | undefined;
  consumeRetryInheritance(taskId: string): RetryInheritance | undefined;
  hasTask(taskId: string): boolean;
  getJourneyId(taskId: string): string | undefined;
  pause(taskId: string): void;
  markExecStarted(taskId: string): void;
  markTransferStarted(
    taskId: string,
    about?: { transferMode?: TransferMode; startBytes?: number; channelCount?: number; fileSize?: number },
  ): void;
  settleSuccess(taskId: string, end?: AttemptEnd): void;
  settleFailure(taskId: string, failure: AttemptFailure): void;
  settleCancelled(taskId: string, reason: TransferCancelReason): void;
  forgetTask(taskId: string): void;
  reset(): void;
}
