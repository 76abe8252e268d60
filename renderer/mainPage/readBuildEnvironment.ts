import '../../bridge/page/globals';
import type { AppEnvironment } from '../foundation/platform/PlatformAdapter';

/** What the build and the host say about this client, once as the pages' environment and once by name. */
export function readBuildEnvironment(): { env: AppEnvironment; entries: Record<string, string> } {
  const texts = Object.entries(vdBuild).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string',
  );
  return {
    env: {
      mode: import.meta.env.MODE,
      platform: 'desktop',
      version: vdAppVersion,
      apiBaseUrl: vdBuild.siteAddress,
    },
    entries: Object.fromEntries(texts),
  };
}
