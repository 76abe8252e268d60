import type { TransferSettings } from '../../common/settings';
import { type DownloadItem, diskDownloadServiceToken } from '../drive/services/DiskDownloadService';
import { diskServiceToken } from '../drive/services/DiskService';
import type { PageParts } from '../foundation/container/pageParts';
import { createServiceToken, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { getClientAppId } from '../foundation/helpers/clientAppId';
import { apiClientToken } from '../foundation/request/ApiClient';
import { notificationServiceToken } from '../notification/NotificationService';
import { applyTransferSettings } from './applyTransferSettings';
import { createDirPages } from './download/createDirPages';
import type { OfflineTaskCompletedEvent } from './model/records';
import { isSent } from './nativeEdit/EditTasks';
import { NativeOpenService, nativeOpenServiceToken } from './nativeEdit/NativeOpenService';
import type { TransferPersistence } from './persistence/TransferPersistence';
import {
  createTransferServiceBundle,
  type TransferServiceBundle,
} from './service/createTransferServiceBundle';
import { transferServiceToken } from './service/TransferService';
import type { TransferServiceDeps } from './serviceDeps';
import { tellOfBatch } from './tellOfBatch';
import { uploadServiceToken } from './upload/InstantUploadService';

/** Made together: both speak to the cloud through one session. */
const transferServicesToken = createServiceToken<TransferServiceBundle>('TransferServices');

interface SafeBoxDirRequest {
  dirName: string;
  pdirKey: string;
  ppdirKey: string;
  safeToken: string;
}

interface TransferNeeds
  extends PageParts,
    Pick<
      TransferServiceDeps,
      | 'onUploadCompleted'
      | 'onUploadFailed'
      | 'onDownloadCompleted'
      | 'getSafeToken'
      | 'onSafeBoxFailure'
      | 'editSaves'
    > {
  onOfflineTaskCompleted(task: OfflineTaskCompletedEvent): void;
  /** Hears how each attempt goes. */
  transferListeners: Pick<
    TransferServiceDeps,
    | 'onAttemptStarted'
    | 'onAttemptResult'
    | 'onAttemptCancelled'
    | 'onBatchSettled'
    | 'onIntentFailed'
    | 'onTaskDismissed'
  >;
  onTransferSettings(settings: TransferSettings): void;
  transferPersistence: TransferPersistence;
  /** Ends when the service has what was saved here in these documents. */
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
  /** For uploads with a token of the safe box, which needs transfers itself. */
  createSafeBoxDir(request: SafeBoxDirRequest): Promise<{ dirKey: string }>;
}

export function registerTransferServices(container: ServiceContainer, needs: TransferNeeds): void {
  const { platform, store, userScopedStorage, transferPersistence: persistence } = needs;

  const createCloudDir: TransferServiceDeps['createCloudDir'] = async (parentKey, name, above, options) => {
    if (!options?.safeToken) {
      const folder = await container.resolve(diskServiceToken).createFolder(parentKey, name, above);
      return { dirKey: folder.key };
    }
    const { safeToken } = options;
    return needs.createSafeBoxDir({ dirName: name, pdirKey: parentKey, ppdirKey: above ?? '', safeToken });
  };

  container.register(transferServicesToken, () => {
    const drive = container.resolve(diskServiceToken);
    const downloads = container.resolve(diskDownloadServiceToken);
    const desktop = container.resolve(notificationServiceToken);
    const bundle = createTransferServiceBundle({
      platform,
      apiClient: container.resolve(apiClientToken),
      defaultAppId: getClientAppId(),
      getUid: () => (userScopedStorage.hasUid() ? userScopedStorage.getUid() : undefined),
      dispatch: store.dispatch,
      getState: store.getState,
      uploadSchedulerOptions: { maxPrepare: 20, maxInstant: 16, maxUpload: 10 },
      schedulerOptions: {
        maxPrefetch: 8,
        maxDownload: 6,
        maxExpand: 2,
        prefetchBatchSize: 10,
        nativeQueueBuffer: 40,
      },
      schedulerDeps: {
        diskDownloadService: downloads,
        diskApi: createDirPages(drive, downloads),
        async isStillEmpty(item) {
          await needs.awaitSaves([item]);
          const { uploads } = store.getState().transfer;
          return !uploads.some(row => row.nativeEditFileId === item.key && isSent(row));
        },
        onCreateDir: platform.fs.ensureDir,
        onWriteEmptyFile: platform.fs.writeEmptyFile,
      },
      persistenceCallbacks: {
        setUploadContext: persistence.setUploadContext,
        removeUploadContext: persistence.removeUploadContext,
        setUploadFolder: persistence.setUploadFolder,
        removeUploadFolder: persistence.removeUploadFolder,
        setDownloadContext: persistence.setDownloadContext,
        removeDownloadContext: persistence.removeDownloadContext,
        setDownloadPending: persistence.setDownloadPending,
        removeDownloadPending: persistence.removeDownloadPending,
        persistUploadRetryBackup: () => persistence.flush(store.getState().transfer),
        writeSoon: persistence.writeSoon,
      },
      createCloudDir,
      isInBin: dirKeys => drive.isInBin(dirKeys),
      getSafeToken: needs.getSafeToken,
      onSafeBoxFailure: needs.onSafeBoxFailure,
      queryDirContent: dirKey => drive.queryDirContent(dirKey),
      findFiles: (dirKey, names) => drive.findFiles(dirKey, names),
      editSaves: needs.editSaves,
      ...needs.transferListeners,
      onUploadCompleted: needs.onUploadCompleted,
      onUploadFailed: needs.onUploadFailed,
      onDownloadCompleted: needs.onDownloadCompleted,
      onUploadBatchCompleted(notice) {
        tellOfBatch('upload', notice.failedCount ?? 0, notice.count);
        void desktop.notifyUploadBatchCompleted(notice);
      },
      onDownloadBatchCompleted(notice) {
        tellOfBatch('download', notice.failedCount ?? 0, notice.count);
        void desktop.notifyDownloadBatchCompleted(notice);
      },
      onOfflineTaskCompleted(task) {
        needs.onOfflineTaskCompleted(task);
        void desktop.notifyOfflineTaskCompleted(task);
      },
      onUploadBatchFailed(notice) {
        tellOfBatch('upload', notice.count);
        void desktop.notifyUploadBatchFailed(notice);
      },
      onDownloadBatchFailed(notice) {
        tellOfBatch('download', notice.count);
        void desktop.notifyDownloadBatchFailed(notice);
      },
    });
    applyTransferSettings(platform, bundle.transferService, needs.onTransferSettings);
    return bundle;
  });
  container.register(
    nativeOpenServiceToken,
    () => new NativeOpenService({ platform, dispatch: store.dispatch }),
  );
  container.register(transferServiceToken, () => container.resolve(transferServicesToken).transferService);
  container.register(uploadServiceToken, () => container.resolve(transferServicesToken).uploadService);
}
