import { giveUpAfter } from '../../../common/limit';
import { createMainLogger } from '../../log/logger';
import type { DownloadOwner } from './DownloadRecord';
import { pathComparisonKey } from './pathComparisonKey';

const log = createMainLogger('download-service');
const confirmationLimitMs = 5000;

export const sameOwner = (a: DownloadOwner, b: DownloadOwner): boolean =>
  a.fileId === b.fileId && a.uin === b.uin;

/** Removes the partial files; true when they are gone. */
type Discard = () => Promise<boolean>;

interface DestinationCleanup {
  owner: DownloadOwner;
  /** Runs once the engine has stopped. */
  discard?: Discard;
  /** Nobody has confirmed it in time: only a late confirmation frees the target. */
  blocked: boolean;
  /** True when the target is free again. */
  ready: Promise<boolean>;
}

/** Targets whose download was stopped, until the engine has let go of their files. */
export class DestinationCleanups {
  private readonly cleanups = new Map<string, DestinationCleanup>();

  at(targetPath: string): Readonly<DestinationCleanup> | undefined {
    return this.cleanups.get(pathComparisonKey(targetPath));
  }

  /** Of those that may still be confirmed in time. */
  confirmations(): Promise<boolean>[] {
    return [...this.cleanups.values()].filter(({ blocked }) => !blocked).map(({ ready }) => ready);
  }

  /** Answers when the target is free; nothing when it is so already. */
  track(
    { fileId, uin, targetPath }: DownloadOwner & { targetPath: string },
    nativeStopped: Promise<boolean> | undefined,
    discard: Discard | undefined,
  ): Promise<boolean> | undefined {
    if (!nativeStopped && !discard) return undefined;
    const owner = { fileId, uin };
    const key = pathComparisonKey(targetPath);
    const running = this.cleanups.get(key);
    if (running) {
      if (discard && sameOwner(running.owner, owner)) running.discard = discard;
      return running.ready;
    }
    const cleanup: DestinationCleanup = { owner, discard, blocked: false, ready: Promise.resolve(false) };
    this.cleanups.set(key, cleanup);
    cleanup.ready = new Promise(resolve => {
      const stopLimit = giveUpAfter(confirmationLimitMs, () => {
        log.warn('[download] stop or cleanup confirmation timed out');
        cleanup.blocked = true;
        resolve(false);
      });
      void this.confirm(key, cleanup, nativeStopped).then(isFree => {
        stopLimit();
        resolve(isFree);
      });
    });
    return cleanup.ready;
  }

  private async confirm(
    key: string,
    cleanup: DestinationCleanup,
    nativeStopped?: Promise<boolean>,
  ): Promise<boolean> {
    let isFree = false;
    try {
      isFree = (await nativeStopped) !== false && (!cleanup.discard || (await cleanup.discard()));
    } catch (error) {
      log.warn('[download] stop or cleanup failed:', error);
    }
    cleanup.blocked = !isFree;
    if (isFree) this.cleanups.delete(key);
    return isFree;
  }
}
