import type { UserScopedStorage } from '../account/UserScopedStorage';
import type { NetworkService } from '../network/NetworkService';
import type { PlatformAdapter } from '../platform/PlatformAdapter';
import type { AppStore } from '../store/appState';

/** What a page hands to each of its features, which make their services of it. */
export interface PageParts {
  platform: PlatformAdapter;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
  network: NetworkService;
}
