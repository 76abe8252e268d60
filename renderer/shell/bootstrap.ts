import { channels } from '../../bridge/channels';
import { DirRefreshDebouncer } from '../files/services/DirRefreshDebouncer';
import { diskServiceToken } from '../files/services/DiskService';
import type { ServiceContainer } from '../foundation/container/ServiceContainer';
import { followHostNetwork } from '../foundation/network/followHostNetwork';
import { NetworkService } from '../foundation/network/NetworkService';
import { setNetworkMonitor } from '../foundation/network/networkMonitor';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import type { AppStore } from '../foundation/store/appStore';
import { albumActions } from '../foundation/store/slices/album';
import { diskActions } from '../foundation/store/slices/disk';
import { diskRecycleActions } from '../foundation/store/slices/diskRecycle';
import { feedActions } from '../foundation/store/slices/feed';
import { searchActions } from '../foundation/store/slices/search';
import { shareActions } from '../foundation/store/slices/share';
import { shareDirActions } from '../foundation/store/slices/shareDir';
import { transferActions } from '../foundation/store/slices/transfer';
import { userActions } from '../foundation/store/slices/user';
import { setPageMonitorUid } from '../telemetry/pageMonitor';
import { replayTarrowQueue, setTarrowUid } from '../telemetry/tarrow';
import { followMembership } from './membership';
import { rememberIndependentPassword } from './passwordMemory';
import { createRefreshers } from './refreshers';
import { registerServices } from './services';
import type { UserScopedStorage } from './UserScopedStorage';

interface BootstrapNeeds {
  platform: PlatformAdapter;
  container: ServiceContainer;
  store: AppStore;
  userScopedStorage: UserScopedStorage;
}

/** What each account needs once it is known, in this order. */
const loginSteps: ((uid: string) => void)[] = [setPageMonitorUid, setTarrowUid];

const accountSlices = [
  diskActions,
  diskRecycleActions,
  userActions,
  feedActions,
  shareActions,
  shareDirActions,
  albumActions,
  searchActions,
  transferActions,
];

/** Joins services, session and host. The order counts. */
export function bootstrap({ platform, container, store, userScopedStorage }: BootstrapNeeds): void {
  const dirRefreshes = new DirRefreshDebouncer(dirKey =>
    container.resolve(diskServiceToken).refreshCurrentDir(dirKey),
  );
  addEventListener('beforeunload', () => dirRefreshes.dispose());
  const refreshers = createRefreshers(container, store);

  const network = new NetworkService({
    initialStatus: 'online',
    onPlatformStatusChange: followHostNetwork(platform.network),
  });
  setNetworkMonitor(network);
  network.onStatusChange(online => {
    if (online) replayTarrowQueue();
  });

  registerServices(container, {
    platform,
    store,
    userScopedStorage,
    network,
    refreshers,
    onLoginSuccess(uid) {
      for (const step of loginSteps) step(uid);
    },
    onLogout() {
      for (const refresher of Object.values(refreshers)) refresher.cancel();
      for (const step of loginSteps) step('');
      void container.resetInstances();
      for (const { reset } of accountSlices) store.dispatch(reset());
    },
  });

  // The host gives members faster transfers.
  followMembership(store, state => platform.ipc.invoke(channels.transfer.setVipState, state).catch(() => {}));
  rememberIndependentPassword(store, userScopedStorage);
}
