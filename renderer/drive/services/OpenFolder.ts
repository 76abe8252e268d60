import { translate } from '../../foundation/i18n/i18n';
import { failureText, withReason } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import { DiskError } from '../api/DiskError';
import { isGone } from '../api/isGone';
import { diskActions } from '../diskSlice';
import { type DirSnapshotCache, defaultSort } from '../listing/DirSnapshotCache';
import type { DiskListLoader } from '../listing/DiskListLoader';
import { isOverflow } from '../listing/listWholeDir';
import type { DirSnapshot } from '../records';

/** In milliseconds. It grows while others keep changing the folder. */
const pauseAfterOverflow = 2000;
const longestPause = 30_000;
/** What the service was asked for may still be done when nobody waits for its answer any more. */
export const recheckPauses = [0, 5000, 20_000];
/** It doesn't say when a long copy is done. */
export const copyPauses = [...recheckPauses, 60_000, 180_000];

export interface OpenDirOptions {
  dirName?: string;
  /** The listing must have its thumbnails. */
  getAbstractUrl?: boolean;
}

interface OpenFolderNeeds {
  loader: DiskListLoader;
  cache: DirSnapshotCache;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
}

/** The folder that the screen shows. What is known of it stands in the store's `disk` slice. */
export class OpenFolder {
  dirKey: string | null = null;
  private dirName = '';
  private sort = defaultSort;
  private requestId = 0;
  private nextPause = pauseAfterOverflow;

  constructor(private readonly needs: OpenFolderNeeds) {}

  async open(dirKey: string, { dirName, getAbstractUrl = false }: OpenDirOptions = {}): Promise<DirSnapshot> {
    const { loader, store } = this.needs;
    const requestId = ++this.requestId;
    const isCurrent = () => requestId === this.requestId && dirKey === this.dirKey;
    const isOtherDir = dirKey !== this.dirKey;
    if (isOtherDir) this.nextPause = pauseAfterOverflow;
    if (isOtherDir || dirName !== undefined) this.dirName = dirName ?? '';
    this.dirKey = dirKey;
    const request = this.loadRequest(dirKey, getAbstractUrl);

    const cached = loader.getCachedSnapshot(dirKey);
    if (cached) {
      this.publish(cached);
      // Others may have changed or deleted it since.
      this.compareLater(0);
      return cached;
    }
    if (isOtherDir) store.dispatch(diskActions.listStarted());
    try {
      const snapshot = await loader.load(request, partial => {
        const { current } = store.getState().disk;
        // A folder that is only refreshed keeps its old rows until the new ones are complete.
        const isWhole = current?.dirKey === dirKey && !current.hasMore;
        if (isCurrent() && !isWhole) this.publish(partial);
      });
      if (isCurrent()) this.publish(snapshot);
      return snapshot;
    } catch (cause) {
      if (isCurrent()) this.showFailure(dirKey, cause);
      const held = isOtherDir && loader.heldSnapshot(dirKey);
      if (held) return held;
      const message = isGone(cause)
        ? goneText(request.dirName)
        : withReason(translate('目录打开失败'), cause);
      throw new DiskError({ code: 'disk/open_dir_failed', message, cause });
    }
  }

  async refresh(): Promise<void> {
    if (!this.dirKey) return;
    this.needs.loader.distrustDir(this.dirKey);
    await this.open(this.dirKey, { getAbstractUrl: true });
  }

  close(): void {
    this.dirKey = null;
  }

  setSort(sort: DirSnapshot['sort']): void {
    this.sort = sort;
    const shown = this.dirKey && this.needs.cache.get(this.dirKey);
    if (!shown) return;
    this.needs.cache.set(shown.dirKey, { ...shown, sort });
    this.showChanges();
  }

  /** The listing in memory has followed a change. */
  showChanges(): void {
    const held = this.dirKey && this.needs.cache.get(this.dirKey);
    if (!held) return;
    const { store } = this.needs;
    const { status, current } = store.getState().disk;
    // Others still change it, too.
    const snapshot = {
      ...held,
      isChanging: current?.dirKey === this.dirKey ? current.isChanging : undefined,
    };
    if (status === 'rejected' && current?.dirKey === this.dirKey) {
      // The failure stays told until the service has named the folder's rows. It may do so now.
      store.dispatch(diskActions.snapshotPatched(snapshot));
      this.compareLater(0);
    } else {
      this.publish(snapshot);
    }
  }

  /** Finds out whether the folder still is what the screen shows. */
  compare(): void {
    const { dirKey } = this;
    if (!dirKey) return;
    const { loader } = this.needs;
    if (loader.getCachedSnapshot(dirKey)) void loader.syncIncremental(this.loadRequest(dirKey, true));
    // The screen learns of a failure from the store.
    else this.open(dirKey, { getAbstractUrl: true }).catch(() => {});
  }

  /** Nobody knows what a change has done or will still do. */
  recheck(pauses = recheckPauses): void {
    if (this.dirKey) this.needs.loader.dropAnswers(this.dirKey);
    for (const pause of pauses) this.compareLater(pause);
  }

  showCompared(snapshot: DirSnapshot): void {
    if (snapshot.dirKey !== this.dirKey) return;
    this.nextPause = pauseAfterOverflow;
    this.publish(snapshot);
  }

  showCompareFailure(dirKey: string, error: unknown): void {
    if (dirKey !== this.dirKey) return;
    if (!isOverflow(error)) {
      this.showFailure(dirKey, error);
      return;
    }
    const held = this.needs.loader.heldSnapshot(dirKey);
    if (held) this.publish({ ...held, isChanging: true });
    this.compareLater(this.nextPause);
    this.nextPause = Math.min(2 * this.nextPause, longestPause);
  }

  private compareLater(pause: number): void {
    const { dirKey } = this;
    setTimeout(() => {
      if (dirKey === this.dirKey) this.compare();
    }, pause);
  }

  /** What is known of the folder stays on the screen, unless it is gone. */
  private showFailure(dirKey: string, cause: unknown): void {
    const { loader, store } = this.needs;
    const reason = failureText(cause);
    if (isGone(cause)) {
      loader.forgetDir(dirKey);
      const message = goneText(this.dirName);
      store.dispatch(diskActions.listRejected({ message, reason, goneDirKey: dirKey }));
      return;
    }
    const held = loader.heldSnapshot(dirKey);
    if (held) this.publish(held);
    store.dispatch(diskActions.listRejected({ message: translate('目录打开失败'), reason }));
  }

  /** A screen that gets the same rows again would put them in order again. */
  private publish(snapshot: DirSnapshot): void {
    const { store } = this.needs;
    const { status, current } = store.getState().disk;
    const { items, hasMore, isChanging, sort } = snapshot;
    const isSame =
      current?.items === items &&
      current.hasMore === hasMore &&
      current.isChanging === isChanging &&
      current.sort === sort;
    if (!isSame || status !== 'fulfilled') store.dispatch(diskActions.listFulfilled(snapshot));
  }

  private loadRequest(dirKey: string, getAbstractUrl: boolean) {
    return { dirKey, dirName: this.dirName, getAbstractUrl, sort: this.sort };
  }
}

const goneText = (name: string) => translate('“{{name}}”已不存在', { name: name || translate('文件夹') });
