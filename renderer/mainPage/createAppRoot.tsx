import type { ReactElement } from 'react';
import { Provider } from 'react-redux';
import { HashRouter } from 'react-router';
import { FileFeaturesContext } from '../drive/fileFeatures';
import { type UserScopedStorage, UserScopedStorageContext } from '../foundation/account/UserScopedStorage';
import { createServiceContainer, type ServiceContainer } from '../foundation/container/ServiceContainer';
import { ServiceContainerProvider } from '../foundation/container/useService';
import { NavigationBusListener } from '../foundation/page/navigationBus';
import type { AppStore } from '../foundation/store/appState';
import { CloudDirPickerHost } from '../picker/CloudDirPickerHost';
import {
  beaconLoginFail,
  beaconLoginSuccess,
  sendUsageBeacon,
  setBeaconStore,
} from '../telemetry/usageBeacon';
import { createAppStore } from './appStore';
import { AppRoutes } from './routes/AppRoutes';
import { useAllFileFeatures } from './useAllFileFeatures';

interface AppRootOptions {
  userScopedStorage: UserScopedStorage;
  /** Fills the container before anything is drawn. */
  bootstrap(made: { container: ServiceContainer; store: AppStore }): void;
}

/** Everything that the page's screens stand in. */
export function createAppRoot({ userScopedStorage, bootstrap }: AppRootOptions): ReactElement {
  const store = createAppStore({ loginReport: { onSuccess: beaconLoginSuccess, onFail: beaconLoginFail } });
  setBeaconStore(store);
  sendUsageBeacon('harbel-launch-event');
  const container = createServiceContainer();
  bootstrap({ container, store });
  return (
    <Provider store={store}>
      <UserScopedStorageContext value={userScopedStorage}>
        <ServiceContainerProvider container={container}>
          <FileFeaturesContext value={useAllFileFeatures}>
            {/* A page that is at hand shows in the next frame; a transition would keep the old one longer. */}
            <HashRouter useTransitions={false}>
              <NavigationBusListener />
              <AppRoutes />
            </HashRouter>
          </FileFeaturesContext>
          <CloudDirPickerHost />
        </ServiceContainerProvider>
      </UserScopedStorageContext>
    </Provider>
  );
}
