import type { DiskItem } from '../../../common/diskItem';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { failureText, withReason } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import { isGone } from '../api/isGone';
import { toDiskItem } from '../api/toDiskItem';
import { diskActions } from '../diskSlice';
import { DirSnapshotCache, defaultSort } from '../listing/DirSnapshotCache';
import { type DirLoadRequest, DiskListLoader } from '../listing/DiskListLoader';
import type { DiskLocalStore } from '../listing/DiskLocalStore';
import { isOverflow, listWholeDir, pageSize } from '../listing/listWholeDir';
import type { DirPage, DirSnapshot } from '../records';
import { DiskMutator, type OnProgress, reasonOf } from './DiskMutator';
import { type CloudFilePlace, matchesCloudFile, type TopFolders } from './matchesCloudFile';

const log = createLogger('DiskService');

/** In milliseconds. */
const publishPause = 100;
const pauseAfterOverflow = 2000;
const lateAnswers = [5000, 20_000];

export type DirSort = DirSnapshot['sort'];

export interface OpenDirOptions {
  dirName?: string;
  /** The listing must have its thumbnails. */
  getAbstractUrl?: boolean;
}

export interface DiskServiceNeeds {
  api: DiskApi;
  localStore: DiskLocalStore;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  onItemsRemoved(items: { key: string; parentKey: string }[]): void;
  onMutationCompleted(): void;
}

export const diskServiceToken = createServiceToken<DiskService>('DiskService');

/** Browses and changes the drive. What is known of the open folder stands in the store's `disk` slice. */
export class DiskService {
  private readonly cache = new DirSnapshotCache();
  private readonly loader: DiskListLoader;
  private readonly mutator: DiskMutator;
  private dirRequestId = 0;
  private currentSort: DirSort = defaultSort;
  private currentDirKey: string | null = null;
  private currentDirName = '';
  private publishTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly needs: DiskServiceNeeds) {
    const { api, localStore } = needs;
    const { cache } = this;
    this.loader = new DiskListLoader({
      api,
      localStore,
      cache,
      onCompared: snapshot => {
        if (snapshot.dirKey === this.currentDirKey) this.publish(snapshot);
      },
      onCompareFailed: (dirKey, error) => {
        if (dirKey !== this.currentDirKey) return;
        if (isOverflow(error)) this.compareLater(dirKey, pauseAfterOverflow);
        else this.showFailure(dirKey, error);
      },
    });
    this.mutator = new DiskMutator({
      api,
      localStore,
      cache,
      openDirKey: () => this.currentDirKey,
      onDirChanged: dirKey => this.loader.noteDirMutation(dirKey),
      onDirInvalidated: dirKey => this.loader.invalidateDir(dirKey),
    });
  }

  /** Rows that this machine holds are in the store when the call returns, before anything is awaited. */
  async openDir(
    dirKey: string,
    { dirName, getAbstractUrl = false }: OpenDirOptions = {},
  ): Promise<DirSnapshot> {
    const requestId = ++this.dirRequestId;
    const isCurrent = () => requestId === this.dirRequestId && dirKey === this.currentDirKey;
    const isOtherDir = dirKey !== this.currentDirKey;
    if (isOtherDir || dirName !== undefined) this.currentDirName = dirName ?? '';
    this.currentDirKey = dirKey;
    const name = this.currentDirName;

    const cached = this.loader.getCachedSnapshot(dirKey);
    if (cached) {
      this.publish(cached);
      // Others may have changed or deleted it since.
      if (isOtherDir) this.compareLater(dirKey, 0);
      return cached;
    }
    if (isOtherDir) this.needs.store.dispatch(diskActions.listStarted());
    try {
      const snapshot = await this.loader.load(this.loadRequest(dirKey, getAbstractUrl), partial => {
        const { current } = this.needs.store.getState().disk;
        // A folder that is only refreshed keeps its old rows until the new ones are complete.
        const isWhole = current?.dirKey === dirKey && !current.hasMore;
        if (isCurrent() && !isWhole) this.publish(partial);
      });
      if (isCurrent()) this.publish(snapshot);
      return snapshot;
    } catch (cause) {
      if (isCurrent()) this.showFailure(dirKey, cause);
      const held = isOtherDir && this.loader.heldSnapshot(dirKey);
      if (held) return held;
      const message = isGone(cause) ? goneText(name) : withReason(translate('目录打开失败'), cause);
      throw new DiskError({ code: 'disk/open_dir_failed', message, cause });
    }
  }

  /** Any other folder than the open one is only asked for when it is opened. */
  async refreshCurrentDir(dirKey = this.currentDirKey): Promise<void> {
    if (!dirKey) return;
    if (dirKey !== this.currentDirKey) return this.loader.invalidateDir(dirKey);
    this.loader.distrustDir(dirKey);
    await this.openDir(dirKey, { getAbstractUrl: true });
  }

  /** Without keys, the open folder. */
  invalidateDirCaches(dirKeys: readonly string[]): void {
    // The screen learns of a failure from the store.
    const refresh = (dirKey?: string) => void this.refreshCurrentDir(dirKey).catch(() => {});
    if (dirKeys.length) new Set(dirKeys).forEach(refresh);
    else refresh();
  }

  /** A file that was just uploaded. A load that is under way will bring it. */
  addItemToCache(dirKey: string, item: DiskItem): void {
    if (this.loader.isLoading(dirKey)) return;
    this.mutator.enter(dirKey, [item]);
    if (dirKey !== this.currentDirKey) return;
    // Small files come by the dozen.
    this.publishTimer ??= setTimeout(() => {
      this.publishTimer = undefined;
      this.dispatchCurrentSnapshot();
    }, publishPause);
  }

  patchCachedItem(dirKey: string, itemKey: string, fields: Partial<DiskItem>): void {
    this.cache.patchItem(dirKey, itemKey, fields);
    if (dirKey === this.currentDirKey) this.dispatchCurrentSnapshot();
  }

  /** Only noted: the screen puts the rows in order. */
  async setSort(sort: DirSort): Promise<void> {
    this.currentSort = sort;
    const shown = this.currentDirKey && this.cache.get(this.currentDirKey);
    if (!shown) return;
    this.cache.set(shown.dirKey, { ...shown, sort });
    this.dispatchCurrentSnapshot();
  }

  async createFolder(parentKey: string, dirName: string, grandParentKey?: string): Promise<DiskItem> {
    const folder = await this.change([parentKey], () =>
      this.mutator.createDir(parentKey, dirName, grandParentKey),
    );
    if (parentKey === this.currentDirKey) {
      this.dispatchCurrentSnapshot();
      void this.loader.syncIncremental(this.loadRequest(parentKey, true));
    }
    this.needs.onMutationCompleted();
    return folder;
  }

  async rename(item: DiskItem, newName: string): Promise<DiskItem> {
    const renamed = await this.change([item.parentKey], () => this.mutator.rename(item, newName));
    this.dispatchCurrentSnapshot();
    return renamed;
  }

  /** What was moved before a failure stays moved. */
  async move(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<void> {
    const dirKeys = [srcParentKey, dstParentKey, ...items.map(item => item.parentKey)];
    await this.change(dirKeys, () =>
      this.mutator
        .move(items, srcParentKey, dstParentKey, onProgress)
        .finally(() => this.dispatchCurrentSnapshot()),
    );
  }

  async copy(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<void> {
    const showTarget = async () => {
      // How the copy went counts for more than whether the folder could be shown.
      if (dstParentKey === this.currentDirKey)
        await this.openDir(dstParentKey, { getAbstractUrl: true }).catch(() => {});
    };
    const { copiedCount, failedItems } = await this.change([dstParentKey], () =>
      this.mutator.copy(items, srcParentKey, dstParentKey, onProgress).finally(showTarget),
    );
    if (!failedItems[0]) return;
    throw new DiskError({
      code: 'disk/copy_partial_failed',
      message: translate('已复制 {{succeededCount}} 项，{{failedCount}} 项复制失败：{{reason}}', {
        succeededCount: copiedCount,
        failedCount: failedItems.length,
        reason: reasonOf(failedItems[0]),
      }),
    });
  }

  async remove(items: DiskItem[], onProgress?: OnProgress): Promise<void> {
    const { succeededItems, failureCause } = await this.mutator.remove(items, onProgress);
    for (const { isDir, key } of succeededItems) if (isDir) this.loader.forgetDir(key);
    this.dispatchCurrentSnapshot();
    if (succeededItems.length) this.needs.onMutationCompleted();
    // Without an answer, any of them may be in the bin.
    this.tellRemoved(items);
    if (failureCause === undefined) return;
    this.recheck(items.map(item => item.parentKey));
    if (!succeededItems.length) throw failureCause;
    throw new DiskError({
      code: 'disk/remove_partial_failed',
      message: translate('已删除 {{succeededItemsCount}} 项，{{failedCount}} 项删除失败：{{reason}}', {
        succeededItemsCount: succeededItems.length,
        failedCount: items.length - succeededItems.length,
        reason: failureText(failureCause),
      }),
      cause: failureCause,
    });
  }

  dispose(): void {
    clearTimeout(this.publishTimer);
    this.cache.clear();
    this.currentDirKey = null;
  }

  async queryDirContent(dirKey: string): Promise<DiskItem[]> {
    const { listing } = await listWholeDir(this.needs.api, { dirKey });
    return listing.items;
  }

  matchesCloudFile(place: CloudFilePlace, top: TopFolders): Promise<boolean> {
    return matchesCloudFile(this, place, top);
  }

  async listDirPage(dirKey: string, cursor = '', count = pageSize, dirName?: string): Promise<DirPage> {
    const { api } = this.needs;
    const page = await api.listDirIncremental({ dirKey, dirName, localVersion: cursor, loadType: 1, count });
    return {
      items: page.addItems.map(toDiskItem),
      hasMore: !page.finishFlag,
      nextVersion: page.serverVersion,
      overflow: page.overflowFlag,
    };
  }

  /**
   * Tells the folders that this machine knows, and then answers the service's. It names folders first: the rest of a
   * listing needn't be read.
   */
  async loadSubDirs(dirKey: string, onKnown?: (folders: DiskItem[]) => void): Promise<DiskItem[]> {
    try {
      const known = onKnown ? await this.needs.localStore.getSubDirsAsync(dirKey) : [];
      if (known.length) onKnown?.(known);
      const { listing } = await listWholeDir(this.needs.api, {
        dirKey,
        onPage: ({ page }) => !page.some(item => item.isDir),
      });
      return listing.items.filter(item => item.isDir);
    } catch (cause) {
      throw new DiskError({ code: 'disk/load_subdirs_failed', message: translate('获取子目录失败'), cause });
    }
  }

  /** From the main folder down to the folder itself. */
  async getBreadcrumb(dirKey: string): Promise<{ key: string; name: string }[]> {
    const { breadcrumb } = await this.needs.api.getBreadcrumb(dirKey);
    return breadcrumb;
  }

  /** The first entries of the parent. */
  async loadDirBatch(parentKey: string): Promise<DiskItem[]> {
    try {
      const { items } = await this.needs.api.listDirBatch({ parentKey });
      return items.map(toDiskItem);
    } catch (cause) {
      const message = translate('批量加载子目录失败');
      throw new DiskError({ code: 'disk/load_dir_batch_failed', message, cause });
    }
  }

  /** Does a change of these folders. After a failure only the service knows what they hold. */
  private async change<Result>(dirKeys: string[], action: () => Promise<Result>): Promise<Result> {
    try {
      return await action();
    } catch (error) {
      this.recheck(dirKeys);
      throw error;
    }
  }

  /** What had no answer in time may still be done. */
  private recheck(dirKeys: string[]): void {
    const { currentDirKey } = this;
    this.invalidateDirCaches(currentDirKey ? [...dirKeys, currentDirKey] : dirKeys);
    if (currentDirKey) for (const pause of lateAnswers) this.compareLater(currentDirKey, pause);
  }

  /** Finds out whether the open folder still is what the screen shows. */
  private compareLater(dirKey: string, pause: number): void {
    setTimeout(() => {
      if (dirKey !== this.currentDirKey) return;
      if (this.loader.getCachedSnapshot(dirKey))
        void this.loader.syncIncremental(this.loadRequest(dirKey, true));
      else this.openDir(dirKey, { getAbstractUrl: true }).catch(() => {});
    }, pause);
  }

  /** What is known of the folder stays on the screen, unless it is gone. */
  private showFailure(dirKey: string, cause: unknown): void {
    const { store } = this.needs;
    const reason = failureText(cause);
    if (isGone(cause)) {
      this.loader.forgetDir(dirKey);
      store.dispatch(
        diskActions.listRejected({ message: goneText(this.currentDirName), reason, goneDirKey: dirKey }),
      );
      return;
    }
    const held = this.loader.heldSnapshot(dirKey);
    if (held) this.publish(held);
    store.dispatch(diskActions.listRejected({ message: translate('目录打开失败'), reason }));
  }

  private dispatchCurrentSnapshot(): void {
    const snapshot = this.currentDirKey && this.cache.get(this.currentDirKey);
    if (snapshot) this.publish(snapshot);
  }

  /** A screen that gets the same rows again would put them in order again. */
  private publish(snapshot: DirSnapshot): void {
    const { store } = this.needs;
    const { status, current } = store.getState().disk;
    const { items, hasMore, sort } = snapshot;
    const isSame = current?.items === items && current.hasMore === hasMore && current.sort === sort;
    if (!isSame || status !== 'fulfilled') store.dispatch(diskActions.listFulfilled(snapshot));
  }

  private loadRequest(dirKey: string, getAbstractUrl: boolean): DirLoadRequest {
    return { dirKey, dirName: this.currentDirName, getAbstractUrl, sort: this.currentSort };
  }

  private tellRemoved(items: DiskItem[]): void {
    try {
      this.needs.onItemsRemoved(items.map(({ key, parentKey }) => ({ key, parentKey })));
    } catch (error) {
      log.warn('[DiskService] onItemsRemoved 回调异常（不中断删除主流程）', error);
    }
  }
}

const goneText = (name: string) => translate('“{{name}}”已不存在', { name: name || translate('文件夹') });
