import { albumServiceToken } from '../album/library/AlbumService';
import { diskServiceToken } from '../drive/services/DiskService';
import { feedServiceToken } from '../feed/FeedService';
import { userServiceToken } from '../foundation/account/UserService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import type { AppStore } from '../foundation/store/appState';
import { safeBoxServiceToken } from '../safebox/service/SafeBoxService';
import { DelayedRefresher } from './DelayedRefresher';

export type Refreshers = ReturnType<typeof createRefreshers>;

/** What is read anew after files have changed. */
export const createRefreshers = (container: ServiceContainer, store: AppStore) => ({
  userInfo: new DelayedRefresher(3000, () => container.resolve(userServiceToken).fetchUserInfo()),
  feed: new DelayedRefresher(2000, () => container.resolve(feedServiceToken).reload()),
  folderSizes: new DelayedRefresher(2000, async () =>
    container.resolve(diskServiceToken).compareCurrentDir(),
  ),
  album: new DelayedRefresher(3000, () => container.resolve(albumServiceToken).catchUp()),
  safeBox: new DelayedRefresher(1500, () =>
    container.resolve(safeBoxServiceToken).folder.reload(store.getState().safeBox.currentDirKey),
  ),
});
