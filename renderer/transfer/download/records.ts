import type { DownloadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { DirPage } from '../../drive/records';
import type {
  DiskDownloadService,
  DownloadItem,
  DownloadSource,
} from '../../drive/services/DiskDownloadService';
import type { AddTaskOptions, DownloadTaskInput } from '../model/records';

export type ScheduledDownloadStatus =
  | 'waiting'
  | 'expanding'
  | 'prefetching'
  | 'ready'
  /** Handed to the host, whose queue it waits in. */
  | 'submitted'
  | 'downloading'
  | 'paused'
  | 'done'
  | 'failed';

export interface DownloadSchedulerOptions {
  maxPrefetch?: number;
  maxDownload?: number;
  maxExpand?: number;
  /** So many more downloads may wait on the host. */
  nativeQueueBuffer?: number;
  prefetchBatchSize?: number;
}

export interface DirPages {
  /** Begins with an empty version; each page names the next one. */
  listDir(request: {
    dirKey: string;
    localVersion: string;
    count: number;
    source?: DownloadSource;
    dirName: string;
  }): Promise<DirPage>;
}

/** A download may wait in the host's queue till its link dies, in milliseconds since the epoch. */
export interface HostWait {
  expiresAt: number;
  /** So many run at once. */
  limit: number;
}

/** The drive and the disk, for the scheduler. */
export interface SchedulerNeeds {
  diskDownloadService: Pick<DiskDownloadService, 'fetchDownloadInfo' | 'fetchPackDownloadInfo'>;
  diskApi: DirPages;
  /** Of a file that its list shows as empty: somebody may have saved it here since. */
  isStillEmpty(item: DownloadItem): Promise<boolean>;
  onCreateDir(localFolder: string): Promise<void>;
  /** Answers the path that the file got. */
  onWriteEmptyFile(target: string, overwrite?: boolean, resumePath?: string): Promise<string>;
}

export interface SchedulerDeps extends SchedulerNeeds {
  /** Ends with the download, or when it is paused. `onFrame` gets the last snapshot, too. */
  startDownload(
    input: DownloadStartInput,
    onFrame: (snapshot: TransferTaskSnapshot) => void,
    wait?: HostWait,
  ): Promise<TransferTaskSnapshot>;
  onTaskStateChange(taskId: string, snapshot: TransferTaskSnapshot): void;
  /** May hold several snapshots of one task, in their order. */
  onTasksStateChange(snapshots: TransferTaskSnapshot[]): void;
  onTaskEnqueued(input: DownloadTaskInput, isLegacyZip: boolean): void;
  onTaskRetry(taskId: string): void;
  onTasksResumed(taskIds: string[]): void;
  onDirExpandSettled(folderTaskId: string): void;
  onPackCompleted(taskId: string): void;
  onIdle(): void;
  getResumeLocalFilePath(taskId: string): string | undefined;
  wasDownloadPaused(taskId: string): boolean;
}

export interface DownloadLinkInput {
  input: DownloadStartInput;
  /** In milliseconds since the epoch. */
  expiresAt: number;
}

/** What a folder counts its descendants as. */
export type ChildClass = 'running' | 'paused' | 'failed' | 'done' | 'pending' | 'expanding';

export interface ScheduledDownload {
  input: DownloadTaskInput;
  status: ScheduledDownloadStatus;
  canceled: boolean;
  /** Rises with every start. A stage that belongs to an older one changes nothing any more. */
  attempt: number;
  pauseRequested: boolean;
  /** The pause of all tasks came before it. */
  continueWhilePaused: boolean;
  /** The host's run is still being paused, but the task shall go on. */
  resumeAfterPause: boolean;
  /** Of the items that nobody may ask for a second time while their first link is looked up. */
  selectionKey?: string;
  onInitialLink?: AddTaskOptions['onInitialLink'];
  link?: DownloadLinkInput;
  /** Under way for this task, perhaps with others. */
  linkRequest?: Promise<void>;
  /** Links that died while they were used. */
  expiredLinks: number;
  error?: unknown;
  errorCode?: number;
  failStage?: string;
  /** As the host has named it. */
  localFilePath?: string;
  loadedBytes: number;
  countedAs?: ChildClass;
  /** Of a folder: all that lies below it. */
  below: { totalBytes: number; loadedBytes: number; counts: Partial<Record<ChildClass, number>> };
  /** How far a folder's listing has come. */
  listed: { version: string; keys: Set<string> };
}
