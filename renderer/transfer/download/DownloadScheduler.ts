import type { DownloadLink, PackDownloadInfo } from '../../../common/downloadLink';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DownloadItem, DownloadSource } from '../../drive/services/DiskDownloadService';
import type { AddTaskOptions, DownloadTaskInput } from '../model/records';

export type ScheduledDownloadStatus =
  | 'waiting'
  | 'expanding'
  | 'prefetching'
  | 'ready'
  | 'submitted'
  | 'downloading'
  | 'paused'
  | 'done'
  | 'failed';

export interface DownloadSchedulerOptions {
  maxPrefetch?: number;
  maxDownload?: number;
  maxExpand?: number;
  nativeQueueBuffer?: number;
  prefetchBatchSize?: number;
}

/** One page of a folder's listing. */
export interface DirPage {
  items: DownloadTaskInput['item'][];
  hasMore: boolean;
  nextVersion: string;
  /** The chain of versions is broken: begin anew. */
  overflow: boolean;
}

export interface SchedulerDeps {
  diskDownloadService: {
    fetchDownloadInfo(
      items: readonly DownloadItem[],
      source?: DownloadSource,
    ): Promise<{ fileList: DownloadLink[] }>;
    fetchPackDownloadInfo(items: readonly DownloadItem[]): Promise<PackDownloadInfo>;
  };
  diskApi?: {
    listDir(request: {
      dirKey: string;
      localVersion: string;
      count: number;
      source?: DownloadSource;
      dirName: string;
    }): Promise<DirPage>;
  };
  onCreateDir?(localFolder: string): Promise<void>;
  /** Answers the path that the file got. */
  onWriteEmptyFile?(target: string, overwrite?: boolean, resumePath?: string): Promise<string | undefined>;
  startDownload(
    input: DownloadStartInput,
    onFrame: (snapshot: TransferTaskSnapshot) => void,
    deadline?: number,
  ): Promise<{ snapshot: TransferTaskSnapshot; dispose(): void }>;
  onTaskStateChange(taskId: string, snapshot: TransferTaskSnapshot): void;
  onTasksStateChange?(snapshots: TransferTaskSnapshot[]): void;
  onTaskEnqueued?(input: DownloadTaskInput, isLegacyZip: boolean): void;
  onTaskRetry?(taskId: string): void;
  onTasksResumed?(taskIds: string[]): void;
  onDirExpandSettled?(folderTaskId: string): void;
  onPackCompleted?(taskId: string): void;
  onIdle?(): void;
  getResumeLocalFilePath?(taskId: string): string | undefined;
  wasDownloadPaused?(taskId: string): boolean;
}

export declare class DownloadScheduler {
  constructor(options: DownloadSchedulerOptions, deps: SchedulerDeps);
  readonly maxDownload: number;
  readonly maxPrefetch: number;
  readonly isPaused: boolean;
  addTask(input: DownloadTaskInput, options?: AddTaskOptions): boolean;
  addTasks(inputs: DownloadTaskInput[], options?: AddTaskOptions): void;
  pause(): void;
  resume(): void;
  pauseTask(taskId: string): boolean;
  resumeTask(taskId: string, afterRunning?: boolean): boolean;
  cancel(taskId: string): void;
  cancelAll(): void;
  retryTask(taskId: string, beforeStart?: () => void): boolean;
  forgetFileTask(taskId: string): void;
  dispose(): void;
  setMaxDownload(limit: number): void;
  setMaxPrefetch(limit: number): void;
  getTaskStatus(taskId: string): ScheduledDownloadStatus | undefined;
  getTaskFailStage(taskId: string): string | undefined;
  isDirTask(taskId: string): boolean;
  isTaskCanceled(taskId: string): boolean;
  getParentTaskId(taskId: string): string | undefined;
  getDescendantTaskIds(taskId: string): string[];
  hasActiveTasks(): boolean;
  hasPendingSelection(items: readonly DownloadItem[]): boolean;
  canRefreshExpiredLink(taskId: string, snapshot: TransferTaskSnapshot): boolean;
  captureTaskAttempt(taskId: string): () => boolean;
  notifyTaskProgress(taskId: string, loadedBytes: number): void;
}
