import type { DiskItem } from '../../common/diskItem';
import { authServiceToken } from '../foundation/account/AuthService';
import { transferVipStateOf } from '../foundation/account/membership';
import type { PageParts } from '../foundation/container/pageParts';
import { createServiceToken, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { getClientAppId } from '../foundation/helpers/clientAppId';
import { apiClientToken } from '../foundation/request/ApiClient';
import { createRequestService } from '../foundation/request/RequestService';
import { DiskLocalStore } from './listing/DiskLocalStore';
import { createDiskServiceBundle, type DiskServiceBundle } from './services/createDiskServiceBundle';
import { type DownloadItem, diskDownloadServiceToken } from './services/DiskDownloadService';
import { diskPreviewServiceToken } from './services/DiskPreviewService';
import { diskRecycleServiceToken } from './services/DiskRecycleService';
import { diskServiceToken } from './services/DiskService';

/** Made together: they tell each other what they change. */
const diskServicesToken = createServiceToken<DiskServiceBundle>('DiskServices');

interface DriveNeeds extends PageParts {
  /** Files were added, changed or removed: the used space is another. */
  onFilesChanged(): void;
  /** Something in a folder is new, gone, or has another name. */
  onDirChanged(): void;
  onItemsRemoved(): void;
  onItemRenamed(item: DiskItem): void;
  onItemsMoved(items: DiskItem[]): void;
  /** Others have taken these out of their folder. */
  onItemsVanished(items: DiskItem[]): void;
  /** Ends when the service has what was saved here in these documents, or in those of these folders. */
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
}

export function registerDriveServices(container: ServiceContainer, needs: DriveNeeds): void {
  const { platform, store, userScopedStorage, onFilesChanged } = needs;
  const { onDirChanged, onItemsRemoved, onItemRenamed, onItemsMoved, onItemsVanished, awaitSaves } = needs;
  const getUid = () => (userScopedStorage.hasUid() ? userScopedStorage.getUid() : undefined);
  container.register(diskServicesToken, () =>
    createDiskServiceBundle({
      request: createRequestService({
        apiClient: container.resolve(apiClientToken),
        defaultAppId: getClientAppId(),
        getUid: async () => getUid(),
        onSessionExpired: () => container.resolve(authServiceToken).handleSessionExpired(),
      }),
      ipc: platform.ipc,
      localStore: new DiskLocalStore(platform.ipc),
      store,
      siteAddress: platform.env.get().apiBaseUrl,
      onMutationCompleted: onFilesChanged,
      onDirChanged,
      onItemsRemoved,
      onItemRenamed,
      onItemsMoved,
      onItemsVanished,
      awaitSaves,
      getVipState: () => transferVipStateOf(store.getState().user.info),
      getUid,
    }),
  );
  container.register(diskServiceToken, () => container.resolve(diskServicesToken).diskService);
  container.register(diskDownloadServiceToken, () => container.resolve(diskServicesToken).downloadService);
  container.register(diskRecycleServiceToken, () => container.resolve(diskServicesToken).recycleService);
  container.register(diskPreviewServiceToken, () => container.resolve(diskServicesToken).previewService);
}
