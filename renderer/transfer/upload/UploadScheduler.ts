import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { RequestProtocolError } from '../../foundation/errors';
import {
  ContentChangedError,
  isCanceledError,
  TransferError,
  transferErrorCodeOf,
  transferErrorReasonOf,
  transferErrorStageOf,
} from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import { failedWith, noFailure } from '../model/failures';
import { PrioritySemaphore } from '../model/PrioritySemaphore';
import type {
  NetworkPhaseGate,
  UploadFailedEvent,
  UploadPrepareResult,
  UploadTaskInput,
} from '../model/records';
import type { UploadSteps } from './UploadSteps';
import { uploadRow } from './uploadRow';

export type ScheduledUploadStatus =
  'waiting' | 'preparing' | 'ready' | 'uploading' | 'paused' | 'done' | 'failed';

export interface UploadSchedulerOptions {
  maxPrepare?: number;
  maxInstant?: number;
  maxUpload?: number;
}

export interface UploadSchedulerDeps {
  steps: Pick<UploadSteps, 'prepare' | 'send'>;
  onTaskStateChange(taskId: string, snapshot: TransferTaskSnapshot): void;
  onUploadFinished(snapshot: TransferTaskSnapshot): void;
  onTaskFailed(event: UploadFailedEvent): void;
  isPaused(taskId: string): boolean;
}

interface UploadTaskState {
  input: UploadTaskInput;
  status: ScheduledUploadStatus;
  canceled: boolean;
  totalBytes: number;
  /** A pause holds only what was there before it. */
  enqueuedWhilePaused: boolean;
  /** How often somebody has written to the file since it was hashed. */
  changes: number;
  prepareResult?: UploadPrepareResult;
  error?: unknown;
  /** What its row shows already. */
  lastNotifiedKey?: string;
}

const shownAs: Record<ScheduledUploadStatus, TransferTaskStatus> = {
  waiting: 'queued',
  ready: 'queued',
  preparing: 'preparing',
  uploading: 'running',
  paused: 'paused',
  done: 'completed',
  failed: 'failed',
};

/** In bytes. */
const largestAhead = 256 * 1024;

/** In seconds. Somebody may be copying the file, or saving it for long. */
const pausesAfterChange = [0, 1, 2, 4, 8, 15, 30, 60, 120];

/**
 * Leads each file through its steps: local work, the question whether the cloud has it already, and the upload. So many
 * files may be in each of them at a time.
 */
export class UploadScheduler {
  private readonly tasks = new Map<string, UploadTaskState>();
  private readonly prepareSlots: PrioritySemaphore;
  private readonly instantSlots: PrioritySemaphore;
  private readonly uploadSlots: PrioritySemaphore;
  private paused = false;

  constructor(
    { maxPrepare = 4, maxInstant = 8, maxUpload = 2 }: UploadSchedulerOptions,
    private readonly deps: UploadSchedulerDeps,
  ) {
    this.prepareSlots = new PrioritySemaphore(maxPrepare);
    this.instantSlots = new PrioritySemaphore(maxInstant);
    this.uploadSlots = new PrioritySemaphore(maxUpload);
  }

  get maxUpload(): number {
    return this.uploadSlots.limit;
  }

  get maxPrepare(): number {
    return this.prepareSlots.limit;
  }

  get maxInstant(): number {
    return this.instantSlots.limit;
  }

  setMaxUpload(limit: number): void {
    this.uploadSlots.resize(limit);
  }

  setMaxPrepare(limit: number): void {
    this.prepareSlots.resize(limit);
  }

  /** `isShown` when the task's row is there already. */
  addTask(input: UploadTaskInput, isShown = false): void {
    const task: UploadTaskState = {
      input,
      status: 'waiting',
      canceled: false,
      totalBytes: input.fileSize ?? 0,
      enqueuedWhilePaused: this.paused,
      changes: 0,
    };
    this.tasks.set(input.taskId, task);
    if (isShown) task.lastNotifiedKey = keyOf(this.snapshotOf(task));
    else this.show(task);
    void this.run(task);
  }

  addTasks(inputs: UploadTaskInput[]): void {
    for (const input of inputs) this.addTask(input, true);
  }

  pause(): void {
    this.paused = true;
  }

  resume(): void {
    this.paused = false;
    for (const task of this.tasks.values()) {
      if (task.status !== 'paused') continue;
      task.status = 'waiting';
      void this.run(task);
    }
  }

  cancel(taskId: string): void {
    const task = this.tasks.get(taskId);
    if (!task) return;
    task.canceled = true;
    task.status = 'failed';
    this.tasks.delete(taskId);
  }

  cancelAll(): void {
    for (const taskId of [...this.tasks.keys()]) this.cancel(taskId);
  }

  getTaskStatus(taskId: string): ScheduledUploadStatus | undefined {
    return this.tasks.get(taskId)?.status;
  }

  private async run(task: UploadTaskState): Promise<void> {
    if (this.isOver(task) || this.holds(task)) return;
    await this.prepare(task);
    if (this.isOver(task) || this.deps.isPaused(task.input.taskId)) return;
    await this.upload(task);
  }

  private async prepare(task: UploadTaskState): Promise<void> {
    await enter(this.prepareSlots, task.input);
    let instantSlot: Promise<void> | undefined;
    const gate: NetworkPhaseGate = {
      enterNetworkPhase: () => {
        if (!instantSlot) {
          this.prepareSlots.release();
          instantSlot = enter(this.instantSlots, task.input);
        }
        return instantSlot;
      },
    };
    try {
      if (this.isOver(task) || this.holds(task)) return;
      this.move(task, 'preparing');
      const result = await this.deps.steps.prepare(task.input, gate, () => task.status === 'preparing');
      // What is in the drive is shown, whatever was wanted meanwhile.
      if (!result.instantSuccess && (task.canceled || this.holds(task))) return;
      task.prepareResult = result;
      if (result.fileSize > 0) task.totalBytes = result.fileSize;
      this.move(task, result.instantSuccess ? 'done' : 'ready');
    } catch (error) {
      this.fail(task, error, 'sha');
    } finally {
      if (instantSlot) void instantSlot.then(() => this.instantSlots.release());
      else this.prepareSlots.release();
    }
  }

  private async upload(task: UploadTaskState): Promise<void> {
    const { input, prepareResult } = task;
    if (task.status !== 'ready' || !prepareResult) return;
    await enter(this.uploadSlots, input, this.filesAhead(prepareResult));
    try {
      if (task.canceled || this.holds(task)) return;
      this.move(task, 'uploading');
      const snapshot = await this.deps.steps.send(input, prepareResult, () => task.status === 'uploading');
      // Its row has got the end from the host already.
      task.status = 'done';
      this.deps.onUploadFinished(snapshot);
    } catch (error) {
      this.fail(task, error, 'transfer');
    } finally {
      this.uploadSlots.release();
    }
  }

  /** The host sends no more at once than it may. With some small files ahead, it never waits for this page between two. */
  private filesAhead({ fileSize }: UploadPrepareResult): number {
    return fileSize <= largestAhead ? (this.maxUpload - 1) * 2 : 0;
  }

  private isOver({ canceled, status }: UploadTaskState): boolean {
    return canceled || status === 'failed' || status === 'done';
  }

  private isHeldByPause({ enqueuedWhilePaused }: UploadTaskState): boolean {
    return this.paused && !enqueuedWhilePaused;
  }

  private holds(task: UploadTaskState): boolean {
    if (!this.isHeldByPause(task) && !this.deps.isPaused(task.input.taskId)) return false;
    this.move(task, 'paused');
    return true;
  }

  private move(task: UploadTaskState, status: ScheduledUploadStatus): void {
    task.status = status;
    this.show(task);
  }

  /** Others have its turn until somebody may be done with the file. */
  private isTriedAgain(task: UploadTaskState): boolean {
    const pause = pausesAfterChange[task.changes++];
    if (pause === undefined || task.canceled) return false;
    if (this.holds(task)) return true;
    this.move(task, 'waiting');
    setTimeout(() => void this.run(task), pause * 1000);
    return true;
  }

  private fail(task: UploadTaskState, error: unknown, stage: string): void {
    if (isCanceledError(error)) return;
    if (error instanceof ContentChangedError && this.isTriedAgain(task)) return;
    task.error = error;
    task.status = 'failed';
    if (task.canceled) return;
    this.show(task);
    const { taskId, pdirKey, ppdirKey, fileName } = task.input;
    const failedStage = transferErrorStageOf(error) ?? stage;
    try {
      this.deps.onTaskFailed({
        taskId,
        pdirKey,
        ppdirKey,
        fileName,
        fileSize: task.totalBytes,
        stage: failedStage,
        errorCode: codeOf(error) ?? codeOf(Object(error).cause) ?? stageCodes[failedStage],
        errorReason: transferErrorReasonOf(error),
        ...failedWith(error, 'upload/failed'),
        failureDiag: collectFailureDiag(error),
      });
    } catch {
      // Whoever listens badly stops no other upload.
    }
  }

  private show(task: UploadTaskState): void {
    const completed = task.status === 'done' ? task.prepareResult?.completedSnapshot : undefined;
    const snapshot = completed ?? this.snapshotOf(task);
    const key = completed ? undefined : keyOf(snapshot);
    if (key !== undefined && key === task.lastNotifiedKey) return;
    task.lastNotifiedKey = key;
    this.deps.onTaskStateChange(task.input.taskId, snapshot);
  }

  private snapshotOf({ input, status, totalBytes, error }: UploadTaskState): TransferTaskSnapshot {
    return uploadRow(input, input.filePath, {
      id: input.taskId,
      name: input.displayName,
      totalBytes,
      status: shownAs[status],
      ...(error === undefined ? noFailure : failedWith(error, 'upload/failed')),
      errorCode: transferErrorCodeOf(error),
      errorReason: transferErrorReasonOf(error),
      createdAt: input.createdAt,
    });
  }
}

/** What somebody has just saved in a local program goes before all others, and needn't wait until one of them ends. */
const enter = (slots: PrioritySemaphore, { nativeEditFileId }: UploadTaskInput, ahead?: number) =>
  nativeEditFileId ? slots.acquire(1, 2 * slots.limit) : slots.acquire(undefined, ahead);

const keyOf = ({ status, totalBytes, errorMessage, errorCode, errorReason }: TransferTaskSnapshot) =>
  [status, totalBytes, errorMessage, errorCode, errorReason].join('|');

const stageCodes: Record<string, number | undefined> = {
  dir_create: TransferErrorCode.DIR_CREATE_FAILED,
  sha: TransferErrorCode.SOURCE_READ_FAILED,
  start_ipc: TransferErrorCode.ENGINE_START_FAILED,
  transfer: TransferErrorCode.ENGINE_IO_FAILED,
};

function codeOf(error: unknown): number | undefined {
  if (error instanceof TransferError && error.errorCode !== undefined) return error.errorCode;
  const { ret, code } = Object(error);
  if (error instanceof RequestProtocolError || Number.isFinite(ret)) return ret;
  return mapOsErrorToTransferCode(code, 'upload');
}
