import { authServiceToken } from '../foundation/account/AuthService';
import { selectIsUnlocked } from '../foundation/account/useUser';
import type { PageParts } from '../foundation/container/pageParts';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { requestServiceToken } from '../foundation/request/RequestService';
import { FeedLocalStore } from './FeedLocalStore';
import { FeedService, feedServiceToken } from './FeedService';
import { RecentFeedApi } from './RecentFeedApi';

export function registerFeedService(
  container: ServiceContainer,
  { store, userScopedStorage: storage }: PageParts,
): void {
  container.register(
    feedServiceToken,
    () =>
      new FeedService({
        api: new RecentFeedApi(container.resolve(requestServiceToken)),
        store,
        snapshots: new FeedLocalStore({ storage, canAccess: () => selectIsUnlocked(store.getState()) }),
        getSession: () =>
          storage.hasUid()
            ? `${storage.getUid()} ${container.resolve(authServiceToken).getSessionGeneration()}`
            : undefined,
      }),
  );
}
