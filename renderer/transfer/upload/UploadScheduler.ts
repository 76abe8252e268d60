import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type {
  NetworkPhaseGate,
  UploadFailedEvent,
  UploadPrepareResult,
  UploadTaskInput,
} from '../model/records';

export type ScheduledUploadStatus =
  'waiting' | 'preparing' | 'ready' | 'uploading' | 'paused' | 'done' | 'failed';

export interface UploadSchedulerOptions {
  maxPrepare?: number;
  maxInstant?: number;
  maxUpload?: number;
}

export interface UploadSchedulerDeps {
  prepare(input: UploadTaskInput, gate: NetworkPhaseGate): Promise<UploadPrepareResult>;
  upload(input: UploadTaskInput, prepared: UploadPrepareResult): Promise<TransferTaskSnapshot>;
  onTaskStateChange(taskId: string, snapshot: TransferTaskSnapshot): void;
  onUploadFinished?(snapshot: TransferTaskSnapshot): void;
  onTaskFailed?(event: UploadFailedEvent): void;
  isPaused?(taskId: string): boolean;
}

export declare class UploadScheduler {
  constructor(options: UploadSchedulerOptions, deps: UploadSchedulerDeps);
  readonly maxUpload: number;
  readonly maxPrepare: number;
  readonly maxInstant: number;
  setMaxUpload(limit: number): void;
  setMaxPrepare(limit: number): void;
  /** `silent` when the task's row is there already. */
  addTask(input: UploadTaskInput, silent?: boolean): void;
  addTasks(inputs: UploadTaskInput[]): void;
  pause(): void;
  resume(): void;
  cancel(taskId: string): void;
  cancelAll(): void;
  getTaskStatus(taskId: string): ScheduledUploadStatus | undefined;
}
