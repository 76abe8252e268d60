import path from 'node:path';
import type { Config } from '../../common/config';
import type { Shell } from '../../shell/types';
import type { CredentialStore } from '../account/CredentialStore';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import { CollectorPost } from './CollectorPost';
import { registerCookieHandlers } from './cookieHandlers';
import { isServiceOnline } from './isServiceOnline';
import { registerNetworkHandlers } from './networkHandlers';
import { PictureCaching } from './PictureCaching';
import { PictureStore } from './PictureStore';
import { SessionProxy } from './SessionProxy';
import { WebRequestProxy } from './WebRequestProxy';

const log = createMainLogger('main');

interface NetworkNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  config: Config;
  credentials: CredentialStore;
  userData: string;
}

/** Joins what travels between pages and the service. */
export function createNetwork({ shell, registry, config, credentials, userData }: NetworkNeeds) {
  const { session, system } = shell;
  const webRequests = new WebRequestProxy({
    session,
    config,
    loadCredential: () => credentials.loadCredential(),
  });
  const collectorPost = new CollectorPost({ session, config });
  const pictureCaching = new PictureCaching({
    store: new PictureStore(path.join(userData, 'pictures')),
    config,
  });
  const isOnline = () => isServiceOnline(system, config.siteAddress);
  return {
    webRequests,
    collectorPost,
    pictureCaching,
    isOnline,
    sessionProxy: new SessionProxy(session),
    endAccount(): void {
      webRequests.forgetSessionToken();
      session.clearCookies().catch(error => log.error("the account's cookies are still there:", error));
    },
    serve(): void {
      registerNetworkHandlers({ shell, registry, webRequests, collectorPost, pictureCaching, isOnline });
      registerCookieHandlers({ shell, registry });
    },
  };
}
