import type { DiskItem } from '../../common/diskItem';
import type { EditTarget } from '../../common/nativeOpen';
import type { AttemptListeners, TransferIntentFailure } from '../../common/transferAttempts';
import type { DownloadStartInput } from '../../common/transferInputs';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppState, AppStore } from '../foundation/store/appState';
import type { DownloadSchedulerOptions, SchedulerDeps } from './download/records';
import type {
  DownloadCompletedEvent,
  DownloadFailedEvent,
  DownloadTaskInput,
  MadeFolder,
  OfflineTaskCompletedEvent,
  TransferBatchNotice,
  UploadCompletedEvent,
  UploadContext,
  UploadFailedEvent,
} from './model/records';
import type { InstantUploadService } from './upload/InstantUploadService';
import type { TransferApi } from './upload/TransferApi';
import type { UploadSchedulerOptions } from './upload/UploadScheduler';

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
  /** Whether one of these folders was deleted and can still be restored. */
  isInBin(dirKeys: readonly string[]): Promise<boolean>;
  /** That of the open safe box; null while it is locked. */
  getSafeToken?(): string | null;
  onSafeBoxFailure?(error: unknown, safeToken: string): void;
  queryDirContent?(dirKey: string): Promise<DiskItem[]>;
  /** Those in the folder that have these names. */
  findFiles?(dirKey: string, names: ReadonlySet<string>): Promise<DiskItem[]>;
  /** The time of the service, as the files there bear it. */
  serviceNow?(): number;
  validateNativeEditTarget?(target: EditTarget, localCopyId?: string): Promise<boolean>;
  uploadSchedulerOptions?: UploadSchedulerOptions;
  schedulerOptions?: DownloadSchedulerOptions;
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
