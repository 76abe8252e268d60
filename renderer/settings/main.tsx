import { createRoot } from 'react-dom/client';
import { Provider } from 'react-redux';
import { authReducer } from '../foundation/account/authSlice';
import { userReducer } from '../foundation/account/userSlice';
import { createServiceContainer } from '../foundation/container/ServiceContainer';
import { ServiceContainerProvider } from '../foundation/container/useService';
import { followTheme } from '../foundation/page/followTheme';
import { keepFocusOnPress } from '../foundation/page/keepFocusOnPress';
import { startPlatform } from '../foundation/platform/startPlatform';
import { createPageStore } from '../foundation/store/createPageStore';
import { ErrorBoundary } from '../kit';
import { safeBoxReducer } from '../safebox/safeBoxSlice';
import { registerSettingsServices } from './registerSettingsServices';
import { SettingsPage } from './SettingsPage';

const platform = startPlatform();
followTheme();
keepFocusOnPress();
const store = createPageStore({ auth: authReducer, safeBox: safeBoxReducer, user: userReducer });
const container = createServiceContainer();
registerSettingsServices(container, { platform, store });

createRoot(document.getElementById('app')!).render(
  <ErrorBoundary>
    <Provider store={store}>
      <ServiceContainerProvider container={container}>
        <SettingsPage />
      </ServiceContainerProvider>
    </Provider>
  </ErrorBoundary>,
);
