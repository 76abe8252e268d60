import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../../bridge/page/globals';
import { UserScopedStorage } from '../foundation/account/UserScopedStorage';
import { followTheme } from '../foundation/page/followTheme';
import { keepFocusOnPress } from '../foundation/page/keepFocusOnPress';
import { createDesktopPlatform } from '../foundation/platform/desktopPlatform';
import { ErrorBoundary } from '../kit';
import { initPageMonitor } from '../telemetry/pageMonitor';
import { initTarrowTelemetry } from '../telemetry/tarrow';
import { UpdateReadyNotification } from '../update/UpdateReadyNotification';
import { bootstrap } from './bootstrap';
import { createAppRoot } from './createAppRoot';
import { readBuildEnvironment } from './readBuildEnvironment';

/** Turns the bridge that the host gives the main page into the running application. */
export function startRenderer(): void {
  const bridge = globalThis.vdBridge;
  if (!bridge) throw new Error('vdBridge is missing: the bridge script of the page failed to load.');
  followTheme();
  keepFocusOnPress();

  const { env, entries } = readBuildEnvironment();
  const isDev = env.mode !== 'production';
  initPageMonitor({ appVersion: env.version, isDev });
  const adapter = createDesktopPlatform({
    env,
    envEntries: entries,
    bridge,
    appId: 'com.valdren.mac.harbel',
  });
  initTarrowTelemetry({
    appVersion: env.version,
    osArch: adapter.os.arch,
    appEnv: 'PRODUCTION',
    channel: 'stable',
    isDev,
  });
  const userScopedStorage = new UserScopedStorage(adapter.storage);
  const root = createAppRoot({
    adapter,
    userScopedStorage,
    bootstrap: made => bootstrap({ ...made, platform: adapter, userScopedStorage }),
  });

  const place = document.getElementById('app');
  if (!place) throw new Error('Root container #app not found');
  createRoot(place).render(
    <StrictMode>
      <ErrorBoundary>
        <UpdateReadyNotification />
        {root}
      </ErrorBoundary>
    </StrictMode>,
  );
}
