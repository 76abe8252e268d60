import '../../../bridge/page/globals';
import { createDesktopPlatform } from './desktopPlatform';
import type { PlatformAdapter } from './PlatformAdapter';
import { registerPlatform } from './registry';

/** The first that each of the application's own pages does: what the build and the host say about this client. */
export function startPlatform(): PlatformAdapter {
  const bridge = globalThis.vdBridge;
  if (!bridge) throw new Error('vdBridge is missing: the bridge script of the page failed to load.');
  const texts = Object.entries(vdBuild).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  const platform = createDesktopPlatform({
    env: {
      mode: import.meta.env.MODE,
      platform: 'desktop',
      version: vdAppVersion,
      apiBaseUrl: vdBuild.siteAddress,
    },
    envEntries: Object.fromEntries(texts),
    bridge,
    appId: 'com.valdren.mac.harbel',
  });
  registerPlatform(platform);
  return platform;
}
