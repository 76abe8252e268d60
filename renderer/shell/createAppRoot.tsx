import type { ReactElement } from 'react';
import { Provider } from 'react-redux';
import { HashRouter } from 'react-router';
import { createServiceContainer, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { ServiceContainerProvider } from '../foundation/container/useService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { registerPlatform } from '../foundation/platform/registry';
import { type AppStore, createAppStore } from '../foundation/store/appStore';
import {
  beaconLoginFail,
  beaconLoginSuccess,
  sendUsageBeacon,
  setBeaconStore,
} from '../telemetry/usageBeacon';
import { NavigationBusListener } from './navigationBus';
import { CloudDirPickerHost } from './picker/CloudDirPickerHost';
import { AppRoutes } from './routes/AppRoutes';
import { type UserScopedStorage, UserScopedStorageContext } from './UserScopedStorage';

interface AppRootOptions {
  adapter: PlatformAdapter;
  userScopedStorage: UserScopedStorage;
  /** Fills the container before anything is drawn. */
  bootstrap(made: { container: ServiceContainer; store: AppStore }): void;
}

/** Everything that the page's screens stand in. */
export function createAppRoot({ adapter, userScopedStorage, bootstrap }: AppRootOptions): ReactElement {
  registerPlatform(adapter);
  const store = createAppStore({ loginReport: { onSuccess: beaconLoginSuccess, onFail: beaconLoginFail } });
  setBeaconStore(store);
  sendUsageBeacon('harbel-launch-event');
  const container = createServiceContainer();
  bootstrap({ container, store });
  return (
    <Provider store={store}>
      <UserScopedStorageContext value={userScopedStorage}>
        <ServiceContainerProvider container={container}>
          {/* A page that is at hand shows in the next frame; a transition would keep the old one longer. */}
          <HashRouter useTransitions={false}>
            <NavigationBusListener />
            <AppRoutes />
          </HashRouter>
          <CloudDirPickerHost />
        </ServiceContainerProvider>
      </UserScopedStorageContext>
    </Provider>
  );
}
