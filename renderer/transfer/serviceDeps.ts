import type { AttemptListeners, TransferIntentFailure } from '../../common/transferAttempts';
import type { StoredDownloads } from './download/DownloadContexts';
import type { DownloadListeners } from './download/DownloadReports';
import type { DownloadSchedulerOptions, SchedulerNeeds } from './download/records';
import type { EditSaves, OfflineTaskCompletedEvent } from './model/records';
import type { BatchListeners } from './service/BatchNotices';
import type { CoreNeeds } from './service/TransferCore';
import type { DriveFolders, StoredFolders } from './upload/CloudFolders';
import type { InstantUploadService } from './upload/InstantUploadService';
import type { DriveContent } from './upload/Replacements';
import type { SafeBoxAccess, TransferApi } from './upload/TransferApi';
import type { StoredUploads } from './upload/UploadContexts';
import type { UploadListeners } from './upload/UploadReports';
import type { UploadSchedulerOptions } from './upload/UploadScheduler';

/** What is kept of tasks beside their rows, so that another run can go on with them. */
export interface PersistenceCallbacks extends StoredUploads, StoredFolders, StoredDownloads {
  persistUploadRetryBackup(): boolean;
  /** Has the lists written without holding the page up. */
  writeSoon(): void;
}

/** What the page gives the service, and wants to hear of it. Each part of the service names what it needs. */
export interface TransferServiceDeps
  extends CoreNeeds,
    DriveFolders,
    DriveContent,
    SafeBoxAccess,
    UploadListeners,
    DownloadListeners,
    BatchListeners,
    Required<AttemptListeners> {
  editSaves: EditSaves;
  uploadService: InstantUploadService;
  transferApi: TransferApi;
  persistenceCallbacks: PersistenceCallbacks;
  uploadSchedulerOptions: UploadSchedulerOptions;
  schedulerOptions: DownloadSchedulerOptions;
  schedulerDeps: SchedulerNeeds;
  onOfflineTaskCompleted(event: OfflineTaskCompletedEvent): void;
  /** A failed task was removed by its user. */
  onTaskDismissed(taskId: string, journeyId?: string): void;
  onIntentFailed(failure: TransferIntentFailure): void;
}
