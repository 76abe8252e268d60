import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { followTheme } from '../foundation/page/followTheme';
import { keepFocusOnPress } from '../foundation/page/keepFocusOnPress';
import { startPlatform } from '../foundation/platform/startPlatform';
import { ErrorBoundary } from '../kit';
import { initPageMonitor } from '../telemetry/pageMonitor';
import { initTarrowTelemetry } from '../telemetry/tarrow';
import { StartProof } from '../update/StartProof';
import { UpdateReadyNotification } from '../update/UpdateReadyNotification';
import { bootstrap } from './bootstrap';
import { createAppRoot } from './createAppRoot';

/** Turns the bridge that the host gives the main page into the running application. */
export function startRenderer(): void {
  const platform = startPlatform();
  followTheme();
  keepFocusOnPress();

  const env = platform.env.get();
  const isDev = env.mode !== 'production';
  initPageMonitor({ appVersion: env.version, isDev });
  initTarrowTelemetry({
    appVersion: env.version,
    osArch: platform.os.arch,
    appEnv: 'PRODUCTION',
    channel: 'stable',
    isDev,
  });
  const userScopedStorage = new UserScopedStorage(platform.storage);
  const root = createAppRoot({
    userScopedStorage,
    bootstrap: made => bootstrap({ ...made, platform, userScopedStorage }),
  });

  const place = document.getElementById('app');
  if (!place) throw new Error('Root container #app not found');
  createRoot(place).render(
    <StrictMode>
      <ErrorBoundary>
        <UpdateReadyNotification />
        {root}
        <StartProof />
      </ErrorBoundary>
    </StrictMode>,
  );
}
