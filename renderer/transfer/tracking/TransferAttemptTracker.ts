import type { FailureReason } from '../../../common/hostFailure';
import type {
  AttemptListeners,
  RetryInheritance,
  TransferCancelReason,
  TransferMode,
  TransferScene,
  TransferTriggerType,
} from '../../../common/transferAttempts';
import type { FailureDiag } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { TransferDirection } from '../model/records';
import { AttemptBatches } from './AttemptBatches';

const log = createLogger('TransferAttemptTracker');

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
  failure?: FailureReason;
  failureDiag?: FailureDiag;
}

/** The current attempt of a task. Times are readings of the page's clock. */
interface AttemptRecord {
  taskId: string;
  journeyId: string;
  batchId: string;
  attemptSeq: number;
  direction: TransferDirection;
  scene: TransferScene;
  triggerType: TransferTriggerType;
  fileName: string;
  fileSize?: number;
  transferMode?: TransferMode;
  channelCount?: number;
  /** Here already when the attempt began. */
  startBytes: number;
  startedAtMs: number;
  pausedTotalMs: number;
  pausedAtMs?: number;
  execStartedAtMs?: number;
  transferStartMs?: number;
  /** Something has failed on the way, in this attempt or an earlier one. */
  hadFailure: boolean;
  settled: boolean;
}

const now = () => performance.now();
const wholeMs = (ms: number) => Math.max(0, Math.round(ms));
const pausedMs = ({ pausedTotalMs, pausedAtMs }: AttemptRecord) =>
  pausedTotalMs + (pausedAtMs === undefined ? 0 : now() - pausedAtMs);

/** Follows each try of each task, and the batches that they were asked for in. */
export class TransferAttemptTracker {
  private readonly tasks = new Map<string, AttemptRecord>();
  private readonly taskToBatch = new Map<string, string>();
  private readonly dirBatchMap = new Map<string, string>();
  /** How many tasks and folders name each batch. */
  private readonly namesOf = new Map<string, number>();
  private readonly pendingRetries = new Map<string, RetryInheritance>();
  private readonly batches = new AttemptBatches(batch => this.tell('onBatchSettled', batch));
  private seqCounter = 0;
  private readonly listeners: Set<AttemptListeners>;

  constructor(listeners: AttemptListeners) {
    this.listeners = new Set([listeners]);
  }

  follow(listeners: AttemptListeners): () => void {
    this.listeners.add(listeners);
    return () => this.listeners.delete(listeners);
  }

  nextBatchId(prefix = 'batch'): string {
    return `${prefix}-${Date.now()}-${++this.seqCounter}`;
  }

  ensureBatch(batchId: string, direction: TransferDirection, scene: TransferScene, expectedSize = 1): void {
    this.batches.ensure(batchId, direction, scene, expectedSize);
  }

  bindDirBatch(folderTaskId: string, batchId: string): void {
    this.link(this.dirBatchMap, folderTaskId, batchId);
  }

  getBatchIdForParent(parentId?: string): string | undefined {
    return parentId === undefined
      ? undefined
      : (this.dirBatchMap.get(parentId) ?? this.taskToBatch.get(parentId));
  }

  sealBatch(batchId: string, expectedSize?: number): void {
    this.batches.seal(batchId, expectedSize);
  }

  hasBatch(batchId: string): boolean {
    return this.batches.get(batchId) !== undefined;
  }

  abandonEmptyBatch(batchId: string): void {
    this.batches.abandonEmpty(batchId);
  }

  startAttempt({ inheritance, triggerType = 'initial', batchSize, ...given }: AttemptStart): void {
    const record: AttemptRecord = {
      ...given,
      journeyId: inheritance?.journeyId ?? given.taskId,
      attemptSeq: (inheritance?.attemptSeq ?? 0) + 1,
      triggerType: inheritance?.triggerType ?? triggerType,
      batchId: inheritance?.batchId ?? given.batchId,
      scene: inheritance?.scene ?? given.scene,
      startBytes: Math.max(0, given.startBytes ?? 0),
      startedAtMs: now(),
      pausedTotalMs: inheritance?.pausedTotalMs ?? 0,
      hadFailure: inheritance?.hadFailure ?? false,
      settled: false,
    };
    const { batchId, direction, scene } = record;
    const batch = this.batches.ensure(batchId, direction, scene, batchSize ?? 1);
    batch.expectedSize = Math.max(batch.expectedSize, batch.startedCount + 1);
    this.begin(record);
  }

  restartSameTask(
    taskId: string,
    trigger: TransferTriggerType,
    { transferMode, startBytes }: { transferMode?: TransferMode; startBytes?: number } = {},
  ): void {
    const old = this.tasks.get(taskId);
    if (!old) return;
    const batch = this.batches.get(old.batchId);
    if (batch && old.settled) this.batches.reopen(batch, taskId);
    const isResume = trigger === 'resume_pause';
    this.begin({
      ...old,
      attemptSeq: old.attemptSeq + 1,
      triggerType: trigger,
      transferMode: transferMode ?? (isResume ? 'resume' : old.transferMode),
      startBytes: startBytes ?? old.startBytes,
      startedAtMs: now(),
      execStartedAtMs: undefined,
      transferStartMs: undefined,
      pausedAtMs: undefined,
      pausedTotalMs: isResume ? pausedMs(old) : 0,
      hadFailure: old.hadFailure || trigger === 'manual_retry',
      settled: false,
    });
  }

  /** What the next attempt takes over, under the same id or a new one. The caller then forgets the task. */
  captureRetryInheritance(
    taskId: string,
    triggerType: TransferTriggerType,
    fallback?: { journeyId: string; hadFailure?: boolean; scene?: TransferScene },
  ): RetryInheritance | undefined {
    const inheritance =
      this.inheritanceOf(taskId, triggerType) ??
      (fallback && {
        hadFailure: triggerType === 'manual_retry',
        ...fallback,
        attemptSeq: 1,
        triggerType,
      });
    if (inheritance) this.pendingRetries.set(taskId, inheritance);
    return inheritance;
  }

  consumeRetryInheritance(taskId: string): RetryInheritance | undefined {
    const inheritance = this.pendingRetries.get(taskId);
    if (!inheritance) return undefined;
    this.pendingRetries.delete(taskId);
    this.tasks.delete(taskId);
    this.unlink(this.taskToBatch, taskId);
    return inheritance;
  }

  hasTask(taskId: string): boolean {
    return this.tasks.has(taskId);
  }

  /** Stays the same when a task is tried again under another id. */
  journeyOf(taskId: string): string {
    return this.getJourneyId(taskId) ?? taskId;
  }

  getJourneyId(taskId: string): string | undefined {
    return this.tasks.get(taskId)?.journeyId;
  }

  pause(taskId: string): void {
    const record = this.running(taskId);
    if (record) record.pausedAtMs ??= now();
  }

  /** It has left the queue. */
  markExecStarted(taskId: string): void {
    const record = this.running(taskId);
    if (record) record.execStartedAtMs ??= now();
  }

  markTransferStarted(
    taskId: string,
    about: {
      transferMode?: TransferMode;
      startBytes?: number;
      channelCount?: number;
      fileSize?: number;
    } = {},
  ): void {
    const record = this.running(taskId);
    if (!record) return;
    record.execStartedAtMs ??= now();
    record.transferStartMs ??= now();
    const { transferMode, startBytes = -1, channelCount = 0, fileSize = -1 } = about;
    if (transferMode) record.transferMode = transferMode;
    if (startBytes >= 0) record.startBytes = startBytes;
    if (channelCount > 0) record.channelCount = channelCount;
    if (fileSize >= 0) record.fileSize = fileSize;
  }

  settleSuccess(taskId: string, end: AttemptEnd = {}): void {
    const record = this.settle(taskId);
    if (!record) return;
    const { direction, startBytes, transferStartMs } = record;
    const fileSize = end.fileSize ?? record.fileSize;
    const isEmptyDownload = direction === 'download' && fileSize === 0;
    const transferMode =
      end.transferMode ?? record.transferMode ?? (isEmptyDownload ? 'empty_file' : 'normal');
    const movesNothing = transferMode === 'instant' || transferMode === 'empty_file';
    const times = this.timesOf(record);
    this.tell('onAttemptResult', {
      ...this.identityOf(record),
      ...times,
      fileName: end.fileName || record.fileName,
      fileSize,
      result: 'success',
      stage: 'done',
      transferMode,
      hadFailure: record.hadFailure,
      ttfbMs: end.ttfbMs,
      channelCount: end.channelCount ?? record.channelCount,
      transferMs: movesNothing
        ? 0
        : transferStartMs === undefined
          ? undefined
          : wholeMs(now() - transferStartMs - pausedMs(record)),
      transferredBytes: movesNothing
        ? 0
        : fileSize === undefined
          ? undefined
          : Math.max(0, fileSize - startBytes),
    });
    this.batches.count(record.batchId, taskId, batch => {
      batch.successCount++;
      batch.bytesTotal += Math.max(0, fileSize ?? 0);
      batch.durationsMs.push(times.durationMs);
    });
  }

  settleFailure(taskId: string, failure: AttemptFailure): void {
    const record = this.settle(taskId);
    if (!record) return;
    record.hadFailure = true;
    this.tell('onAttemptResult', {
      ...this.identityOf(record),
      ...this.timesOf(record),
      ...failure,
      fileName: failure.fileName || record.fileName,
      fileSize: failure.fileSize ?? record.fileSize,
      result: 'failed',
      transferMode: failure.transferMode ?? record.transferMode ?? 'unknown',
      hadFailure: true,
      channelCount: record.channelCount,
    });
    this.batches.count(record.batchId, taskId, batch => {
      batch.failedCount++;
    });
  }

  settleCancelled(taskId: string, reason: TransferCancelReason): void {
    const record = this.settle(taskId);
    if (!record) return;
    const { hadFailure } = record;
    const { durationMs } = this.timesOf(record);
    this.tell('onAttemptCancelled', { ...this.identityOf(record), reason, hadFailure, durationMs });
    this.batches.count(record.batchId, taskId, batch => {
      batch.cancelledCount++;
    });
  }

  forgetTask(taskId: string): void {
    this.tasks.delete(taskId);
    this.pendingRetries.delete(taskId);
    for (const map of [this.taskToBatch, this.dirBatchMap]) {
      const batchId = this.unlink(map, taskId);
      if (batchId !== undefined && !this.namesOf.has(batchId)) this.batches.delete(batchId);
    }
  }

  reset(): void {
    const maps = [this.tasks, this.taskToBatch, this.dirBatchMap, this.namesOf, this.pendingRetries];
    for (const map of maps) map.clear();
    this.batches.clear();
  }

  private begin(record: AttemptRecord): void {
    const { taskId, batchId } = record;
    const batch = this.batches.get(batchId);
    if (batch) batch.startedCount++;
    this.tasks.set(taskId, record);
    this.link(this.taskToBatch, taskId, batchId);
    this.tell('onAttemptStarted', { ...this.identityOf(record), transferMode: record.transferMode });
  }

  private link(map: Map<string, string>, id: string, batchId: string): void {
    this.unlink(map, id);
    map.set(id, batchId);
    this.namesOf.set(batchId, (this.namesOf.get(batchId) ?? 0) + 1);
  }

  private unlink(map: Map<string, string>, id: string): string | undefined {
    const batchId = map.get(id);
    if (batchId === undefined) return undefined;
    map.delete(id);
    const left = this.namesOf.get(batchId)! - 1;
    if (left) this.namesOf.set(batchId, left);
    else this.namesOf.delete(batchId);
    return batchId;
  }

  private inheritanceOf(taskId: string, triggerType: TransferTriggerType): RetryInheritance | undefined {
    const record = this.tasks.get(taskId);
    if (!record) return undefined;
    const { journeyId, attemptSeq, batchId, scene, hadFailure } = record;
    const batch = this.batches.get(batchId);
    if (batch) {
      this.batches.reopen(batch, taskId);
      batch.startedCount = Math.max(0, batch.startedCount - 1);
    }
    return {
      journeyId,
      attemptSeq,
      hadFailure: hadFailure || triggerType === 'manual_retry',
      triggerType,
      batchId: batch && batchId,
      scene,
      pausedTotalMs: triggerType === 'resume_pause' ? pausedMs(record) : 0,
    };
  }

  private running(taskId: string): AttemptRecord | undefined {
    const record = this.tasks.get(taskId);
    return record?.settled ? undefined : record;
  }

  /** Each attempt ends once. */
  private settle(taskId: string): AttemptRecord | undefined {
    const record = this.running(taskId);
    if (record) record.settled = true;
    return record;
  }

  private identityOf(record: AttemptRecord) {
    const { taskId, attemptSeq, journeyId, batchId, direction, scene, triggerType, fileName, fileSize } =
      record;
    return {
      attemptId: `${taskId}#${attemptSeq}`,
      journeyId,
      batchId,
      taskId,
      direction,
      scene,
      triggerType,
      attemptSeq,
      batchSize: this.batches.get(batchId)?.expectedSize ?? 1,
      fileName,
      fileSize,
    };
  }

  private timesOf(record: AttemptRecord) {
    const { startedAtMs, execStartedAtMs } = record;
    return {
      durationMs: wholeMs(now() - startedAtMs - pausedMs(record)),
      queueWaitMs: execStartedAtMs === undefined ? undefined : wholeMs(execStartedAtMs - startedAtMs),
    };
  }

  private tell<Event extends keyof AttemptListeners>(
    event: Event,
    payload: Parameters<NonNullable<AttemptListeners[Event]>>[0],
  ): void {
    for (const listeners of this.listeners) {
      try {
        (listeners[event] as ((payload: unknown) => void) | undefined)?.(payload);
      } catch (error) {
        log.error('[TransferAttemptTracker] callback threw:', error);
      }
    }
  }
}
