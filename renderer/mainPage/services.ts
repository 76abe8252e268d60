import { channels } from '../../bridge/channels';
import type { VersionIdentity } from '../../common/updatePolicy';
import { registerAlbumService } from '../album/library/registerAlbumService';
import { registerClipboardService } from '../clipboard/registerClipboardService';
import { registerDriveServices } from '../drive/registerDriveServices';
import { registerStarService } from '../favorites/registerStarService';
import { registerFeedService } from '../feed/registerFeedService';
import { registerCollectionService } from '../files/collection/registerCollectionService';
import { registerLibraryService } from '../files/library/registerLibraryService';
import { registerAccountServices } from '../foundation/account/registerAccountServices';
import type { PageParts } from '../foundation/container/pageParts';
import { createServiceToken, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { buildVersionContract } from '../foundation/helpers/versionContract';
import { networkServiceToken } from '../foundation/network/NetworkService';
import { requestServiceToken } from '../foundation/request/RequestService';
import { registerNoteService } from '../note/service/registerNoteService';
import { registerAdsService } from '../notices/ads/registerAdsService';
import { registerNotificationService } from '../notification/registerNotificationService';
import { registerPdfConvertService } from '../pdf/registerPdfConvertService';
import { registerFilmPlayer } from '../preview/registerFilmPlayer';
import { registerSafeBoxService } from '../safebox/service/registerSafeBoxService';
import { registerSearchService } from '../search/registerSearchService';
import { registerInboxService } from '../share/collect/registerInboxService';
import { registerShareDirService } from '../share/groups/registerShareDirService';
import { registerShareService } from '../share/links/registerShareService';
import { registerTransferServices } from '../transfer/registerTransferServices';
import { createVersionServiceBundle, type VersionServiceBundle } from '../update/createVersionServiceBundle';

interface DeviceIdProvider {
  getDeviceId(): string;
  resetDeviceId(): string;
}

const deviceIdProviderToken = createServiceToken<DeviceIdProvider>('DeviceIdProvider');
const versionServiceToken = createServiceToken<VersionServiceBundle>('VersionService');
const versionIdentityToken = createServiceToken<VersionIdentity>('VersionIdentity');

const features = [
  registerAccountServices,
  registerDriveServices,
  registerNotificationService,
  registerTransferServices,
  registerClipboardService,
  registerSearchService,
  registerLibraryService,
  registerCollectionService,
  registerStarService,
  registerFeedService,
  registerAlbumService,
  registerFilmPlayer,
  registerPdfConvertService,
  registerShareService,
  registerShareDirService,
  registerInboxService,
  registerNoteService,
  registerSafeBoxService,
  registerAdsService,
  registerClientServices,
];

type NeedsOfAll<Feature> = (
  Feature extends (container: ServiceContainer, needs: infer Needs) => void
    ? (needs: Needs) => void
    : never
) extends (needs: infer All) => void
  ? All
  : never;

/**
 * Every service of the page, each made when it is first asked for. They need each other in circles: what a service
 * calls later is looked up then, not handed over now.
 */
export function registerServices(
  container: ServiceContainer,
  needs: NeedsOfAll<(typeof features)[number]>,
): void {
  for (const register of features) register(container, needs);
}

/** What pages know of the running client itself. */
function registerClientServices(container: ServiceContainer, { platform, network, store }: PageParts): void {
  container.register(deviceIdProviderToken, () => {
    const getDeviceId = () => platform.ipc.invokeSync(channels.version.getDeviceId);
    return { getDeviceId, resetDeviceId: getDeviceId };
  });
  container.register(networkServiceToken, () => network);
  container.register(versionIdentityToken, () => buildVersionContract(platform));
  container.register(versionServiceToken, () =>
    createVersionServiceBundle({
      requestService: container.resolve(requestServiceToken),
      versionIdentity: container.resolve(versionIdentityToken),
      deviceIdProvider: container.resolve(deviceIdProviderToken),
      platform,
      getCredential: async () => (await platform.auth.getCredential()) ?? undefined,
      dispatch: store.dispatch,
      apiBaseUrl: '/update-service',
      appKey: vdBuild.updatePolicyAppKey,
    }),
  );
}
