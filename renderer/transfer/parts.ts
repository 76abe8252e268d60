import type { EditTarget, NativeEditTaskCopy } from '../../common/nativeOpen';
import type { DownloadStartInput } from '../../common/transferInputs';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../common/transferTask';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppState, AppStore } from '../foundation/store/appState';
import type { TransferPerfReporter } from '../telemetry/perfReporter';
import type { DownloadScheduler } from './download/DownloadScheduler';
import type { SchedulerDeps } from './download/records';
import type {
  ConflictCheckResult,
  DownloadCompletedEvent,
  DownloadFailedEvent,
  DownloadTaskInput,
  MadeFolder,
  NetworkPhaseGate,
  OfflineTaskCompletedEvent,
  RestoredDownload,
  TransferBatchNotice,
  TransferDirection,
  UploadCompletedEvent,
  UploadContext,
  UploadFailedEvent,
  UploadIntent,
  UploadPrepareResult,
  UploadTarget,
  UploadTaskInput,
} from './model/records';
import type {
  OfflineBtSubmission,
  OfflineLinkParseResult,
  OfflineTorrentInfo,
} from './offline/offlineRecords';
import type {
  AttemptListeners,
  RetryInheritance,
  TransferIntentFailure,
  TransferScene,
} from './tracking/records';
import type { TransferAttemptTracker } from './tracking/TransferAttemptTracker';
import type { TransferState } from './transferSlice';
import type { InstantUploadService } from './upload/InstantUploadService';
import type { TransferApi } from './upload/TransferApi';
import type { UploadScheduler } from './upload/UploadScheduler';

/** What is kept of tasks beside their rows, so that another run can go on with them. */
export interface PersistenceCallbacks {
  setUploadContext(taskId: string, context: UploadContext): void;
  removeUploadContext(taskId: string): void;
  setUploadFolder(key: string, folder: MadeFolder): void;
  removeUploadFolder(key: string): void;
  persistUploadRetryBackup(): boolean;
  setDownloadContext(taskId: string, input: DownloadStartInput): void;
  removeDownloadContext(taskId: string): void;
  setDownloadPending(taskId: string, input: DownloadTaskInput): void;
  removeDownloadPending(taskId: string): void;
}

/** What the page gives the service, and wants to hear of it. */
export interface TransferServiceDeps extends AttemptListeners {
  platform: PlatformAdapter;
  dispatch: AppStore['dispatch'];
  getState?(): AppState;
  uploadService?: InstantUploadService;
  transferApi?: TransferApi;
  persistenceCallbacks?: PersistenceCallbacks;
  createCloudDir?(
    parentKey: string,
    name: string,
    grandParentKey?: string,
    options?: { safeToken?: string },
  ): Promise<{ dirKey: string }>;
  queryDirContent?(dirKey: string): Promise<{ name: string; isDir: boolean }[]>;
  validateNativeEditTarget?(target: EditTarget, localCopyId?: string): Promise<boolean>;
  uploadSchedulerOptions?: { maxPrepare?: number; maxInstant?: number; maxUpload?: number };
  schedulerOptions?: {
    maxPrefetch?: number;
    maxDownload?: number;
    maxExpand?: number;
    prefetchBatchSize?: number;
    nativeQueueBuffer?: number;
  };
  /** Without them nothing can be downloaded. */
  schedulerDeps?: Pick<SchedulerDeps, 'diskDownloadService' | 'diskApi' | 'onCreateDir' | 'onWriteEmptyFile'>;

  onUploadCompleted?(event: UploadCompletedEvent): void;
  onUploadFailed?(event: UploadFailedEvent): void;
  onDownloadCompleted?(event: DownloadCompletedEvent): void;
  onDownloadFailed?(event: DownloadFailedEvent): void;
  onOfflineTaskCompleted?(event: OfflineTaskCompletedEvent): void;
  onUploadBatchCompleted?(notice: TransferBatchNotice): void;
  onDownloadBatchCompleted?(notice: TransferBatchNotice): void;
  onUploadBatchFailed?(notice: TransferBatchNotice): void;
  onDownloadBatchFailed?(notice: TransferBatchNotice): void;
  /** A failed task was removed by its user. */
  onTaskDismissed?(taskId: string, journeyId?: string): void;
  onIntentFailed?(failure: TransferIntentFailure): void;
}

/**
 * The rooms of the transfer service. Each is a class of its own that owns its state and gets this record; it may call
 * the others once all are made.
 */
export interface TransferParts {
  deps: TransferServiceDeps;
  core: TransferCore;
  frames: CompletionFrames;
  notices: BatchNotices;
  progress: ResumeProgress;
  parallelism: Parallelism;
  controls: TaskControls;
  bulk: BulkOperations;
  intake: UploadIntake;
  emptyFolders: EmptyFolders;
  folders: CloudFolders;
  requeue: UploadRequeue;
  uploads: UploadSteps;
  uploadRetries: UploadRetries;
  uploadReports: UploadReports;
  edits: EditUploads;
  downloads: DownloadHandOff;
  downloadWaits: DownloadWaits;
  downloadReports: DownloadReports;
  downloadIntake: DownloadIntake;
  downloadRetries: DownloadRetries;
  offline: OfflineDownloads;
  recovery: TransferRecovery;
  /** None without `schedulerDeps`. */
  scheduler?: DownloadScheduler;
  uploadScheduler: UploadScheduler;
  tracker: TransferAttemptTracker;
  perf: TransferPerfReporter;
}

/** The one way into the store and out of the host's progress. */
export interface TransferCore {
  readonly isDisposed: boolean;
  readonly useNativeDownloadQueue: boolean;
  dispatch: AppStore['dispatch'];
  rawDispatch: AppStore['dispatch'];
  /** For a task whose row is there: its steps reach the store together with those of others, its end at once. */
  show(snapshot: TransferTaskSnapshot): void;
  /** Those that still wait for others. */
  showSteps(): void;
  /** Each ends the waits of this page on the task. */
  readonly handles: Map<string, { dispose(): void }>;
  readonly progressHandlers: Map<string, (frame: TransferTaskSnapshot) => void>;
  /** Paused from this page: the host's frames for them are dropped. */
  readonly pausedTasks: Set<string>;
  getTransferStateView(): TransferState | undefined;
  usesWindowsPaths(): boolean;
  /** Ends and forgets the task's handle. */
  releaseHandle(taskId: string): void;
  /** Its progress handler goes, too. */
  release(taskId: string): void;
  withdrawQueuedDownloads(status: 'paused' | 'canceled', ids?: string[]): Promise<void>;
  isSubmittedDownload(taskId: string): boolean;
}

/** A finished task shows as done for a moment, and many of them don't all change at once. */
export interface CompletionFrames {
  rewriteCompletedFrame<Action>(action: Action): Action;
  deferCompletedFrame(snapshot: TransferTaskSnapshot): void;
  /** Without waiting for others. */
  showDeferred(): void;
  replayPendingTerminalFrame(snapshot: TransferTaskSnapshot): void;
  /** Nothing that was held back of these tasks is shown any more. */
  forget(taskIds: Iterable<string>): void;
  clearDoneTimers(): void;
  sweepDoneTasks(isForced?: boolean): void;
}

/** A resumed download doesn't show less than before its pause. */
export interface ResumeProgress {
  /** Of all paused downloads, or of these. */
  remember(taskIds?: readonly string[]): void;
  forget(taskId: string): void;
  clear(): void;
  hold(snapshot: TransferTaskSnapshot, tolerance?: number): TransferTaskSnapshot;
}

/** One notice for all that ended together. */
export interface BatchNotices {
  trackUpserted(snapshot: TransferTaskSnapshot): void;
  trackRemoved(taskIds: readonly string[]): void;
  trackRestarted(taskIds: readonly string[]): void;
  maybeFire(direction: TransferDirection): void;
  /** Rows are replaced meanwhile, and no batch ends by it. */
  defer<Result>(work: () => Promise<Result>): Promise<Result>;
  reset(): void;
}

export interface Parallelism {
  applyDownloadParallelism(value: number): void;
  applyUploadParallelism(value: number): void;
  setDownloadPoolCapacity(size: number): void;
  setUploadPoolCapacity(size: number): void;
  applyUploadThrottle(isOn: boolean): void;
  applySmartParallelism(direction: TransferDirection, skipWorkload?: boolean): void;
}

/** What a person does with one task. */
export interface TaskControls {
  /** A pause of a download on its way: whoever clears it says that the row is no longer its affair. */
  readonly pendingDownloadPauses: Map<string, symbol>;
  pause(taskId: string, direction: TransferDirection): Promise<void>;
  resume(taskId: string, direction: TransferDirection): Promise<void>;
  cancel(taskId: string): Promise<void>;
  cancelUpload(taskId: string): Promise<void>;
  removeTask(taskId: string, direction: TransferDirection): void;
  dispatchStatusChange(taskId: string, direction: TransferDirection, status: TransferTaskStatus): void;
  canRecoverUpload(intent: UploadIntent, row?: TransferTaskSnapshot): boolean;
  deactivateTask(taskId: string, direction: TransferDirection, force?: boolean): void;
  cleanupTaskResources(taskId: string, direction: TransferDirection): void;
}

export interface BulkOperations {
  retryAllFailed(direction?: TransferDirection): Promise<void>;
  startAll(direction?: TransferDirection): Promise<void>;
  pauseAll(direction?: TransferDirection): Promise<void>;
  cancelAll(direction?: TransferDirection): Promise<void>;
  clearAllFailed(): void;
  clearAllCompleted(): void;
}

/** Whether all was canceled or paused since it began. */
export interface IntakeWatch {
  isCanceled(): boolean;
  isPaused(): boolean;
}

export interface UploadIntake {
  readonly uploadContexts: Map<string, UploadContext>;
  /** For the next intake alone. */
  pendingUploadInheritance?: RetryInheritance;
  cancelIntakes(): void;
  pauseIntakes(): void;
  /** Makes the empty folders, too, that a pause has held back. */
  resumeIntakes(): void;
  addUpload(intent: UploadIntent): Promise<TransferTaskSnapshot[]>;
  enqueueUploads(intent: UploadIntent, relDir?: string, batchId?: string): Promise<TransferTaskSnapshot[]>;
  /** Rows for the next run, so that it can look through what has no tasks yet. They aren't in the store. */
  noteUnread(): TransferTaskSnapshot[];
  checkUploadConflicts(dirKey: string, names: string[]): Promise<ConflictCheckResult>;
  makeUploadSnapshot(
    taskId: string,
    name: string,
    overrides?: Partial<TransferTaskSnapshot>,
    localFilePath?: string,
    targetPath?: string,
    targetDirKey?: string,
  ): TransferTaskSnapshot;
  /** Here and in the store. */
  keepContext(taskId: string, context: UploadContext): void;
  forgetContext(taskId: string): void;
  /** The stored copy holds no token. */
  persistUploadContext(taskId: string, context: UploadContext): void;
  dispose(): void;
}

export interface EmptyFolders {
  create(intent: UploadIntent, batchId: string, relDirs: string[], watch: IntakeWatch): void;
  resume(watch: IntakeWatch): void;
  /** The same for folders that aren't made yet. */
  noteUnmade(): TransferTaskSnapshot[];
  /** What a pause has held back is not made any more. */
  forget(): void;
  inputFor(taskId: string, intent: UploadIntent, relDir: string, batchId: string): UploadTaskInput;
}

export interface CloudFolders {
  ensureUploadTarget(input: UploadTaskInput, check?: () => void): Promise<UploadTarget>;
  ensureCloudDirPath(
    input: UploadTaskInput,
    relDir: string,
    root: UploadTarget,
    check?: () => void,
  ): Promise<UploadTarget>;
  invalidateUploadTarget(target: UploadTarget): void;
  /** Those that an earlier run has made. */
  restore(folders: Map<string, MadeFolder>): void;
  clear(): void;
}

export interface UploadRequeue {
  /** Answers the tasks that take the place of these. */
  requeueUploads(
    uploads: TransferTaskSnapshot[],
    reason?: 'paused' | 'retry' | 'quit',
  ): Promise<TransferTaskSnapshot[]>;
}

/** What the upload scheduler has done with each file. */
export interface UploadSteps {
  prepareUploadTask(input: UploadTaskInput, gate?: NetworkPhaseGate): Promise<UploadPrepareResult>;
  executeUploadTask(input: UploadTaskInput, prepared: UploadPrepareResult): Promise<TransferTaskSnapshot>;
}

export interface UploadRetries {
  /** Queues anew, all together, whatever needs no more than that. Answers the others. */
  retryUploads(uploads: readonly TransferTaskSnapshot[]): Promise<TransferTaskSnapshot[]>;
  /** Answers the tasks that take the place of this one. */
  retryUpload(taskId: string): Promise<TransferTaskSnapshot[]>;
}

export interface UploadReports {
  notifyUploadCompletedOnce(event: UploadCompletedEvent): void;
  notifyUploadFailedOnce(event: UploadFailedEvent): void;
  /** The snapshot will end an upload that sent nothing. */
  noteInstantUpload(snapshot: TransferTaskSnapshot, event: UploadCompletedEvent): void;
  /** True when the snapshot is that of an instant upload, which is then shown and reported. */
  completeInstantUpload(snapshot: TransferTaskSnapshot): boolean;
  /** The folder is looked through for files: its batch can't be complete yet. */
  noteExpandingDir(batchId: string, folderTaskId: string): void;
  /** No more files are found in the folder. */
  sealDirBatch(folderTaskId: string): void;
  dispose(): void;
}

/** Uploads that send an edited copy back. */
export interface EditUploads {
  /** Fails when the cloud file is no longer where the copy came from. */
  assertNativeEditTarget(
    target: EditTarget,
    localPath: string,
    localCopyId: string | undefined,
    check: () => void,
  ): Promise<void>;
  /** Whether the task sends an edit to this file; nothing when its context is lost. */
  matchesNativeEditUploadTarget(taskId: string, target: EditTarget): boolean | undefined;
  /** Gives a task that has failed or waits its lost context back. */
  restoreNativeEditUploadContext(taskId: string, intent: UploadIntent): void;
  /** The local copy behind a failed upload of an edit. */
  getNativeEditTaskCopy(taskId: string): NativeEditTaskCopy | undefined;
  /** The next try of the task sends this newer save. False when it can't be that of the same file. */
  setNativeEditRetryBackup(taskId: string, backupPath: string, copyId?: string): boolean;
  /** Keeps at once that an edit was sent: without its snapshot, the next start could only call it failed. */
  keepSent(): void;
  /** What another try of the upload begins with; nothing when that is lost. */
  getUploadRetryContext(taskId: string): UploadContext | undefined;
}

/** Brings single files to the host, and keeps what the next start of each needs. */
export interface DownloadHandOff {
  readonly downloadContexts: Map<string, DownloadStartInput>;
  readonly downloadPendingInputs: Map<string, DownloadTaskInput>;
  readonly restoredDownloads: Map<string, RestoredDownload>;
  readonly downloadLocalPaths: Map<string, string>;
  /** Cut off by the last quit. */
  readonly quitDownloadIds: Set<string>;
  startDownload(input: DownloadStartInput, deadline?: number): Promise<TransferTaskSnapshot>;
  /** Its user wants it no more: a start that still waits answers at once. */
  cancelStart(taskId: string): void;
  /** The task has no use any more for what the scheduler was given. */
  forgetPending(taskId: string): void;
  dispose(): void;
}

/** Tells when a file that the host has begun is at its end, or paused. */
export interface DownloadWaits {
  /** It may come before anyone waits. */
  takeTerminalFrame(frame: TransferTaskSnapshot): void;
  hasEarlyTerminalFrame(taskId: string): boolean;
  forgetEarlyTerminalFrame(taskId: string): void;
  awaitDownloadTerminal(taskId: string, start: TransferTaskSnapshot): Promise<TransferTaskSnapshot>;
  settleDownloadTerminal(taskId: string, status: 'paused' | 'canceled'): void;
  dispose(): void;
}

/** Each start of a download tells of one end at most, whoever sees it first. */
export interface DownloadReports {
  /** Nothing for a download that goes on. */
  tellEnd(snapshot: TransferTaskSnapshot, stage?: string): void;
  notifyDownloadFailedOnce(event: DownloadFailedEvent): void;
  /** The task is tried anew: its end may be told again. */
  forget(taskId: string): void;
  dispose(): void;
}

/** What pages want to have downloaded. */
export interface DownloadIntake {
  readonly pendingDownloadBatchByTaskId: Map<
    string,
    { batchId: string; scene: TransferScene; batchSize: number }
  >;
  scheduleDownload(inputs: DownloadTaskInput | DownloadTaskInput[]): void;
  scheduleDownloadSelection(items: DownloadTaskInput['item'][]): Promise<boolean | undefined>;
  /** Nothing more comes of what is being scheduled. */
  cancelIntakes(): void;
  /** What is still being scheduled waits with the others. */
  pauseIntakes(): void;
  dispose(): void;
}

/** Brings downloads back that have ended or were left by an earlier run. */
export interface DownloadRetries {
  readonly pendingDownloadInheritanceByTaskId: Map<string, RetryInheritance>;
  /** True when the scheduler has the task. */
  requeuePersistedDownload(taskId: string, reason: 'failed' | 'paused'): boolean;
  retryDownload(taskId: string): Promise<void>;
  /** From what its last start has left, and not in the order of the others. */
  restartDownload(taskId: string, trigger: 'manual_retry' | 'resume_pause'): Promise<void>;
}

/** What the service itself fetches into the drive. */
export interface OfflineDownloads {
  parseTorrent(localPath: string): Promise<OfflineTorrentInfo & { name: string }>;
  /** All but a magnet link is a task already when this answers. */
  parseUrl(url: string): Promise<OfflineLinkParseResult>;
  submit(submission: OfflineBtSubmission): Promise<void>;
  /** Puts the service's list in place of the one that is shown. */
  load(): Promise<TransferTaskSnapshot[]>;
  remove(taskId: string): Promise<void>;
  retry(task: TransferTaskSnapshot): Promise<void>;
  /** Ends by itself as soon as nothing runs. */
  startPolling(): void;
  stopPolling(): void;
}

/** Goes on with what an earlier run has left. */
export interface TransferRecovery {
  hydrateContexts(
    uploads: Map<string, UploadContext>,
    downloads: Map<string, DownloadStartInput>,
    pending: Map<string, DownloadTaskInput>,
    uploadFolders?: Map<string, MadeFolder>,
  ): void;
  resumeAfterQuit(uploadIds: string[], downloadIds: string[]): Promise<void>;
}
