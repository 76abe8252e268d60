import type { VdBridge } from '../../../bridge/page/vdBridge';
import type { DiskItem } from '../../../common/diskItem';
import type { RequestService } from '../../foundation/request/RequestService';
import type { AppStore } from '../../foundation/store/appState';
import { DiskApi } from '../api/DiskApi';
import type { DiskLocalStore } from '../listing/DiskLocalStore';
import { DiskDownloadService, type DownloadItem } from './DiskDownloadService';
import { DiskPreviewService } from './DiskPreviewService';
import { DiskRecycleService } from './DiskRecycleService';
import { DiskService } from './DiskService';
import type { VipState } from './withChannels';

export interface DiskServiceBundleNeeds {
  request: RequestService;
  ipc: Pick<VdBridge['ipc'], 'invoke'>;
  localStore: DiskLocalStore;
  store: AppStore;
  siteAddress: string;
  onMutationCompleted(): void;
  onItemsRemoved(): void;
  onItemRenamed(item: DiskItem): void;
  onItemsMoved(items: DiskItem[]): void;
  onDirChanged(): void;
  onItemsVanished(items: DiskItem[]): void;
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
  getVipState(): VipState;
  getUid(): string | undefined;
}

export type DiskServiceBundle = ReturnType<typeof createDiskServiceBundle>;

/** The services of the user's drive. What one of them does to a folder or the bin, the others learn here. */
export function createDiskServiceBundle(needs: DiskServiceBundleNeeds) {
  const {
    request,
    ipc,
    localStore,
    store,
    siteAddress,
    onMutationCompleted,
    onItemsRemoved,
    onItemRenamed,
    onItemsMoved,
    onDirChanged,
    onItemsVanished,
    awaitSaves,
    getVipState,
    getUid,
  } = needs;
  const api = new DiskApi(request);
  const recycleService = new DiskRecycleService({
    diskApi: api,
    store,
    onItemsRestored: dirKeys => diskService.invalidateDirCaches(dirKeys),
    onMutationCompleted,
  });
  const diskService = new DiskService({
    api,
    localStore,
    store,
    onItemsRemoved(items) {
      recycleService.addRemoved(items);
      onItemsRemoved();
    },
    onItemRenamed,
    onItemsMoved,
    onMutationCompleted,
    onDirChanged,
    onItemsVanished,
    awaitSaves,
  });
  return {
    diskService,
    recycleService,
    downloadService: new DiskDownloadService({ diskApi: api, getVipState, awaitSaves }),
    previewService: new DiskPreviewService({ diskApi: api, ipc, siteAddress, getVipState, getUid }),
  };
}
