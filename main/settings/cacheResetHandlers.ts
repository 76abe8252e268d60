import { channels } from '../../bridge/channels';
import { isOfIndependentPassword } from '../../common/independentPassword';
import { isOfUnsentNotes } from '../../common/unsentNotes';
import type { Shell } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { DirectoryCache } from '../diskCache/DirectoryCache';
import type { QuitByHand } from '../lifecycle/QuitByHand';
import { isDevelopment } from '../log/development';
import { createMainLogger } from '../log/logger';
import type { TransferLifecycleLock } from '../monitor/TransferLifecycleLock';
import type { AppStorage } from '../storage/AppStorage';

const log = createMainLogger('cache-reset');

interface CacheResetNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  appStorage: AppStorage;
  directoryCache: DirectoryCache;
  lifecycleLock: TransferLifecycleLock;
  quitByHand: Pick<QuitByHand, 'mayEnd'>;
  discardTransfers(): Promise<void>;
}

/**
 * Nobody but this machine has the words of unsent notes; and without the service nothing else tells that an account
 * must not be opened without its password.
 */
const isKept = (key: string) => isOfUnsentNotes(key) || isOfIndependentPassword(key);

/** Empties everything that the client can fetch again, then starts anew: the cure for a damaged cache. */
export function registerCacheResetHandlers(needs: CacheResetNeeds): void {
  const { shell, registry, appStorage, directoryCache, lifecycleLock } = needs;

  registry.handle(channels.settings.resetCache, async () => {
    if (!(await needs.quitByHand.mayEnd())) return;
    const steps = [
      () => directoryCache.discard(),
      () => shell.session.clearLocalStorage(),
      // It is noted there.
      () => needs.discardTransfers(),
      () => appStorage.database?.clearAll(isKept),
    ];
    for (const step of steps) {
      try {
        await step();
      } catch (error) {
        log.warn('a part of the cache stays:', error);
      }
    }
    if (isDevelopment) {
      directoryCache.open();
      for (const page of shell.app.pages()) page.reload();
      return;
    }
    lifecycleLock.markCleanExit();
    shell.app.relaunch();
    shell.app.exit(0);
  });
}
