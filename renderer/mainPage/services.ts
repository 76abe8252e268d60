import { channels } from '../../bridge/channels';
import '../../bridge/page/globals';
import { DiskLocalStore } from '../drive/listing/DiskLocalStore';
import { createDiskServiceBundle, type DiskServiceBundle } from '../drive/services/createDiskServiceBundle';
import { diskDownloadServiceToken } from '../drive/services/DiskDownloadService';
import { diskRecycleServiceToken } from '../drive/services/DiskRecycleService';
import { diskServiceToken } from '../drive/services/DiskService';
import { AuthApi } from '../foundation/account/AuthApi';
import { AuthService, authServiceToken } from '../foundation/account/AuthService';
import { transferVipStateOf } from '../foundation/account/membership';
import type { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { UserService, userServiceToken } from '../foundation/account/UserService';
import {
  type PendingServiceName,
  pendingService,
  pendingTokens,
} from '../foundation/container/pendingServices';
import { createServiceToken, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { getClientAppId } from '../foundation/helpers/clientAppId';
import { buildVersionContract, type VersionIdentity } from '../foundation/helpers/versionContract';
import { type NetworkService, networkServiceToken } from '../foundation/network/NetworkService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { apiClientToken, createApiClient } from '../foundation/request/ApiClient';
import { createRequestService, requestServiceToken } from '../foundation/request/RequestService';
import type { AppStore } from '../foundation/store/appState';
import { ConfirmedUserApi } from './ConfirmedUserApi';
import type { Refreshers } from './refreshers';

interface DeviceIdProvider {
  getDeviceId(): string;
  resetDeviceId(): string;
}

const deviceIdProviderToken = createServiceToken<DeviceIdProvider>('DeviceIdProvider');
/** Made together: they tell each other what they change. */
const diskServicesToken = createServiceToken<DiskServiceBundle>('DiskServices');
const userApiToken = createServiceToken<ConfirmedUserApi>('UserApi');
const versionIdentityToken = createServiceToken<VersionIdentity>('VersionIdentity');

export interface ServiceNeeds {
  platform: PlatformAdapter;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
  network: NetworkService;
  refreshers: Refreshers;
  onLoginSuccess(uid: string): void;
  onLogout(): void;
}

/**
 * Every service of the page, each made when it is first asked for. They need each other in circles: what a service
 * calls later is looked up then, not handed over now.
 */
export function registerServices(container: ServiceContainer, needs: ServiceNeeds): void {
  const { platform, store, userScopedStorage, network, refreshers, onLoginSuccess, onLogout } = needs;
  const { dispatch } = store;
  const request = () => container.resolve(requestServiceToken);
  const onSessionExpired = () => container.resolve(authServiceToken).handleSessionExpired();
  const registerPending = (name: PendingServiceName) =>
    container.register(pendingTokens[name], () => pendingService(name));

  container.register(apiClientToken, () =>
    createApiClient({ baseURL: platform.env.get().apiBaseUrl, onSessionExpired }),
  );
  container.register(requestServiceToken, () =>
    createRequestService({
      apiClient: container.resolve(apiClientToken),
      defaultAppId: getClientAppId(),
      onSessionExpired,
    }),
  );
  container.register(deviceIdProviderToken, () => {
    const getDeviceId = () => platform.ipc.invokeSync(channels.version.getDeviceId);
    return { getDeviceId, resetDeviceId: getDeviceId };
  });
  container.register(networkServiceToken, () => network);
  container.register(versionIdentityToken, () => buildVersionContract(platform));
  registerPending('VersionService');
  container.register(userApiToken, () => new ConfirmedUserApi(request()));
  container.register(
    authServiceToken,
    () =>
      new AuthService({
        authApi: new AuthApi(request()),
        userApi: { getUserInfo: () => container.resolve(userApiToken).confirmSession() },
        platform,
        dispatch,
        settings: {
          tolvoCallbackAppId: vdBuild.tolvoAppId,
          yelkAppId: vdBuild.yelkAppId,
          cookieDomain: vdBuild.webDomain,
          jumpAddress: `${vdBuild.siteAddress}/jump`,
        },
        userScopedStorage,
        onLoginSuccess,
        onLogout,
        fetchUserInfo: () => container.resolve(userServiceToken).fetchUserInfo({ trial: true }),
      }),
  );
  container.register(diskServicesToken, () =>
    createDiskServiceBundle({
      request: createRequestService({
        apiClient: container.resolve(apiClientToken),
        defaultAppId: getClientAppId(),
        getUid: async () => (userScopedStorage.hasUid() ? userScopedStorage.getUid() : undefined),
        onSessionExpired,
      }),
      localStore: new DiskLocalStore(platform.ipc),
      store,
      onMutationCompleted: refreshers.userInfo.schedule,
      onItemsRemoved: () =>
        void container
          .resolve(pendingTokens.FeedService)
          .loadRecent?.()
          .catch(() => {}),
      getVipState: () => transferVipStateOf(store.getState().user.info),
    }),
  );
  container.register(diskServiceToken, () => container.resolve(diskServicesToken).diskService);
  container.register(
    userServiceToken,
    () =>
      new UserService({
        api: container.resolve(userApiToken),
        dispatch,
        getSessionKey: () => container.resolve(authServiceToken).getSessionGeneration(),
      }),
  );
  registerPending('StarService');
  registerPending('AdsService');
  registerPending('InboxService');
  registerPending('PdfConvertService');
  registerPending('SearchService');
  registerPending('NativeOpenService');
  registerPending('ClipboardService');
  registerPending('LibraryService');
  registerPending('FeedService');
  registerPending('NoteService');
  registerPending('ShareDirService');
  registerPending('ShareService');
  registerPending('AlbumApi');
  registerPending('AlbumService');
  registerPending('CollectionApi');
  registerPending('CollectionService');
  container.register(diskDownloadServiceToken, () => container.resolve(diskServicesToken).downloadService);
  container.register(diskRecycleServiceToken, () => container.resolve(diskServicesToken).recycleService);
  registerPending('DiskPreviewService');
  registerPending('SafeBoxService');
  registerPending('NotificationService');
  registerPending('TransferService');
  registerPending('UploadService');
}
