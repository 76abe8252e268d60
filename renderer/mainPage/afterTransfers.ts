import { uploadedPhotosToken } from '../album/library/UploadedPhotos';
import type { DirRefreshDebouncer } from '../drive/services/DirRefreshDebouncer';
import { diskServiceToken } from '../drive/services/DiskService';
import { libraryServiceToken } from '../files/library/LibraryService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { type SafeBoxService, safeBoxServiceToken } from '../safebox/service/SafeBoxService';
import { classifyFileKind } from '../telemetry/classifyFileKind';
import { beaconUploadResult } from '../telemetry/usageBeacon';
import { isStorageFullError } from '../transfer/list/model/isStorageFullError';
import type {
  OfflineTaskCompletedEvent,
  UploadCompletedEvent,
  UploadFailedEvent,
} from '../transfer/model/records';
import type { Refreshers } from './refreshers';

interface Needs {
  container: ServiceContainer;
  refreshers: Refreshers;
  dirRefreshes: DirRefreshDebouncer;
}

/** What the rest of the page has to learn of finished transfers. */
export const createTransferFollowUps = ({ container, refreshers, dirRefreshes }: Needs) => {
  const showFilesIn = (dirKey: string | undefined) => {
    container.resolve(libraryServiceToken).markStale();
    if (dirKey) dirRefreshes.schedule(dirKey);
    refreshers.folderSizes.schedule();
    refreshers.feed.schedule();
  };
  return {
    onUploadCompleted(event: UploadCompletedEvent): void {
      const { fileId, fileName, fileSize, pdirKey, ppdirKey, isSafeBox, albumId } = event;
      const kind = classifyFileKind(fileName);
      beaconUploadResult(true, kind);
      refreshers.userInfo.schedule();
      if (isSafeBox) {
        refreshers.safeBox.schedule();
        return;
      }
      if (fileId)
        container.resolve(diskServiceToken).addItemToCache(pdirKey, {
          key: fileId,
          parentKey: pdirKey,
          grandParentKey: ppdirKey,
          name: fileName,
          isDir: false,
          size: fileSize,
          modifyTime: event.fileMtime ?? Date.now(),
        });
      if (fileId && albumId) {
        const isRenamed = (event.cloudName ?? fileName) !== fileName;
        container.resolve(uploadedPhotosToken).add(albumId, { fileId, pdirKey }, isRenamed);
      }
      showFilesIn(pdirKey);
      if (kind === 'photo' || kind === 'video') refreshers.album.schedule();
    },
    onUploadFailed({ fileName, errorCode }: UploadFailedEvent): void {
      beaconUploadResult(false, classifyFileKind(fileName));
      // Another machine may have filled the drive.
      if (isStorageFullError(errorCode)) refreshers.userInfo.schedule();
    },
    onDownloadCompleted: refreshers.feed.schedule,
    onOfflineTaskCompleted({ dirKey }: OfflineTaskCompletedEvent): void {
      refreshers.userInfo.schedule();
      refreshers.album.schedule();
      showFilesIn(dirKey);
    },
    /** Fails as the service has put it: an upload knows what to do about some refusals. */
    async createSafeBoxDir(
      ...request: Parameters<SafeBoxService['changes']['createDir']>
    ): Promise<{ dirKey: string }> {
      const { changes } = container.resolve(safeBoxServiceToken);
      const made = await changes.createDir(...request).catch(error => {
        throw error.cause ?? error;
      });
      refreshers.safeBox.schedule();
      return made;
    },
  };
};
