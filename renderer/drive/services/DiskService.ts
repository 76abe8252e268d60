import type { DiskItem } from '../../../common/diskItem';
import type { PlacedItem } from '../../../common/nativeOpen';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { failureText } from '../../foundation/network/failureText';
import { isOfflineError } from '../../foundation/network/useAsyncAction';
import { passEmptyPages } from '../../foundation/request/passEmptyPages';
import type { AppStore } from '../../foundation/store/appState';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import { toDiskItem } from '../api/toDiskItem';
import { DirSnapshotCache } from '../listing/DirSnapshotCache';
import { DiskListLoader } from '../listing/DiskListLoader';
import type { DiskLocalStore } from '../listing/DiskLocalStore';
import { listWholeDir, pageSize } from '../listing/listWholeDir';
import type { DirPage, DirPathEntry, DirSnapshot } from '../records';
import { binPages } from './binPages';
import { copyRefusal, DiskMutator, type OnProgress } from './DiskMutator';
import { type CloudFilePlace, findCloudFile, type TopFolders } from './findCloudFile';
import { findUnreachable } from './findUnreachable';
import { copyPauses, type OpenDirOptions, OpenFolder, recheckPauses } from './OpenFolder';

const log = createLogger('DiskService');

/** In milliseconds. */
const publishPause = 100;

export type DirSort = DirSnapshot['sort'];

export interface DiskServiceNeeds {
  api: DiskApi;
  localStore: DiskLocalStore;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  onItemsRemoved(items: { key: string; parentKey: string }[]): void;
  onItemRenamed(item: DiskItem): void;
  /** As they are now. */
  onItemsMoved(items: DiskItem[]): void;
  onMutationCompleted(): void;
  /** Something in a folder is new, gone, or has another name. */
  onDirChanged(): void;
  /** Others have taken these out of their folder. */
  onItemsVanished(items: DiskItem[]): void;
  /** Ends when the service has what was saved here in these documents, or in those of these folders. */
  awaitSaves(items: DiskItem[]): Promise<void>;
}

export const diskServiceToken = createServiceToken<DiskService>('DiskService');

/** Browses and changes the drive. What is known of the open folder stands in the store's `disk` slice. */
export class DiskService {
  private readonly cache = new DirSnapshotCache();
  private readonly loader: DiskListLoader;
  private readonly mutator: DiskMutator;
  private readonly openFolder: OpenFolder;
  /** Folders that have left their place, with the folder that holds them now; none for those outside of the drive. */
  private readonly newParents = new Map<string, string | undefined>();
  /** Renames and moves on their way. */
  private readonly moves = new Set<Promise<unknown>>();
  private begunMoves = 0;
  private publishTimer?: ReturnType<typeof setTimeout>;
  private isDisposed = false;

  constructor(private readonly needs: DiskServiceNeeds) {
    const { api, localStore, store } = needs;
    const { cache } = this;
    this.loader = new DiskListLoader({
      api,
      localStore,
      cache,
      onCompared: snapshot => this.openFolder.showCompared(snapshot),
      onCompareFailed: (dirKey, error) => this.openFolder.showCompareFailure(dirKey, error),
      onVanished: needs.onItemsVanished,
    });
    this.openFolder = new OpenFolder({ loader: this.loader, cache, store });
    this.mutator = new DiskMutator({
      api,
      localStore,
      cache,
      openDirKey: () => this.openFolder.dirKey,
      onDirChanged: dirKey => {
        this.loader.noteDirMutation(dirKey);
        needs.onDirChanged();
      },
      onDirInvalidated: dirKey => this.loader.invalidateDir(dirKey),
      onItemsMoved: items => this.noteMoved(items),
    });
  }

  /** Rows that this machine holds are in the store when the call returns, before anything is awaited. */
  openDir(dirKey: string, options?: OpenDirOptions): Promise<DirSnapshot> {
    return this.openFolder.open(dirKey, options);
  }

  /** Any other folder than the open one is only asked for when it is opened. */
  async refreshCurrentDir(dirKey = this.openFolder.dirKey): Promise<void> {
    if (dirKey && dirKey !== this.openFolder.dirKey) this.loader.invalidateDir(dirKey);
    else await this.openFolder.refresh();
  }

  /** Something has changed below the open folder: its folders are of other sizes. */
  compareCurrentDir(): void {
    this.openFolder.compare();
  }

  /** These folders were changed by other ways than through here; without keys, the open one. */
  invalidateDirCaches(dirKeys: readonly string[]): void {
    // The screen learns of a failure from the store.
    const refresh = (dirKey?: string) => void this.refreshCurrentDir(dirKey).catch(() => {});
    if (dirKeys.length) new Set(dirKeys).forEach(refresh);
    else refresh();
    this.needs.onDirChanged();
  }

  /** A file that was just uploaded. */
  addItemToCache(dirKey: string, item: DiskItem): void {
    // A load that is under way goes on: it would never end if each file of many began it anew.
    if (this.loader.isLoading(dirKey)) this.mutator.list(dirKey, [item]);
    else this.mutator.enter(dirKey, [item]);
    if (dirKey !== this.openFolder.dirKey) return;
    // Small files come by the dozen.
    this.publishTimer ??= setTimeout(() => {
      this.publishTimer = undefined;
      this.openFolder.showChanges();
    }, publishPause);
  }

  /** For items that left the drive without this service. No listing shows them until the drive names them again. */
  dropItems(items: readonly Pick<DiskItem, 'key' | 'parentKey' | 'isDir'>[]): void {
    this.mutator.noteGone(items);
    for (const { isDir, key } of items) if (isDir) void this.forgetTree(key);
    this.openFolder.showChanges();
    this.invalidateDirCaches(items.map(({ parentKey }) => parentKey));
  }

  /** The history still leads to each folder below, and without a connection the rows of this machine would be shown. */
  private async forgetTree(dirKey: string): Promise<void> {
    const held = this.cache.get(dirKey)?.items.filter(({ isDir }) => isDir) ?? [];
    // The host answers before it forgets them.
    const known = this.needs.localStore.getSubDirsAsync(dirKey);
    this.newParents.set(dirKey, undefined);
    this.loader.forgetDir(dirKey);
    for (const key of new Set([...held, ...(await known)].map(({ key }) => key))) await this.forgetTree(key);
  }

  patchCachedItem(dirKey: string, itemKey: string, fields: Partial<DiskItem>): void {
    this.mutator.patch(dirKey, itemKey, fields);
    if (dirKey === this.openFolder.dirKey) this.openFolder.showChanges();
  }

  /** The same folders, called as the listings above them call them now; down to where one has left. */
  withNewNames(whole: readonly DirPathEntry[]): readonly DirPathEntry[] {
    const nameOf = ({ key }: DirPathEntry, above?: DirPathEntry) =>
      above && this.cache.get(above.key)?.items.find(item => item.key === key)?.name;
    const hasLeft = (folder: DirPathEntry, above?: DirPathEntry) =>
      this.newParents.has(folder.key) &&
      this.newParents.get(folder.key) !== above?.key &&
      !nameOf(folder, above);
    const end = whole.findIndex((folder, index) => hasLeft(folder, whole[index - 1]));
    const path = end > 0 ? whole.slice(0, end) : whole;
    const names = path.map((folder, index) => nameOf(folder, path[index - 1]) ?? folder.name);
    return path.every(({ name }, index) => name === names[index])
      ? path
      : path.map((folder, index) => ({ ...folder, name: names[index]! }));
  }

  /** Only noted: the screen puts the rows in order. */
  async setSort(sort: DirSort): Promise<void> {
    this.openFolder.setSort(sort);
  }

  async createFolder(parentKey: string, dirName: string, grandParentKey?: string): Promise<DiskItem> {
    const folder = await this.change([parentKey], () =>
      this.mutator.createDir(parentKey, dirName, grandParentKey),
    );
    if (parentKey === this.openFolder.dirKey) {
      this.openFolder.showChanges();
      this.openFolder.compare();
    }
    this.needs.onMutationCompleted();
    return folder;
  }

  async rename(item: DiskItem, newName: string): Promise<DiskItem> {
    const renaming = this.change([item.parentKey], async () => {
      const renamed = await this.mutator.rename(item, newName);
      this.openFolder.showChanges();
      this.needs.onItemRenamed(renamed);
      return renamed;
    });
    return this.followMove([item], item.parentKey, renaming);
  }

  /** What was moved before a failure stays moved. */
  async move(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<void> {
    const dirKeys = [srcParentKey, dstParentKey, ...items.map(item => item.parentKey)];
    const moving = this.change(dirKeys, () =>
      this.mutator
        .move(items, srcParentKey, dstParentKey, onProgress)
        .finally(() => this.openFolder.showChanges()),
    );
    await this.followMove(items, dstParentKey, moving);
  }

  /** Ends when it is known what became of each rename and move that is on its way now. */
  async settleMoves(): Promise<void> {
    await Promise.allSettled(this.moves);
  }

  async copy(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<void> {
    await this.needs.awaitSaves(items);
    const { copiedCount, failedItems, isAsync } = await this.change([dstParentKey], () =>
      this.mutator
        .copy(items, srcParentKey, dstParentKey, onProgress)
        // Some may be there, also after a failure.
        .finally(() => this.needs.onMutationCompleted()),
    );
    if (dstParentKey === this.openFolder.dirKey) {
      this.openFolder.showChanges();
      // Nobody waits for that: others may keep changing the folder.
      if (isAsync) this.openFolder.recheck(copyPauses);
      else this.openFolder.compare();
    }
    if (!failedItems[0]) return;
    throw new DiskError({
      code: 'disk/copy_partial_failed',
      message: translate('已复制 {{succeededCount}} 项，{{failedCount}} 项复制失败：{{reason}}', {
        succeededCount: copiedCount,
        failedCount: failedItems.length,
        reason: copyRefusal(failedItems[0]).message,
      }),
    });
  }

  async remove(items: DiskItem[], onProgress?: OnProgress): Promise<void> {
    const { succeededItems, failureCause } = await this.mutator.remove(items, onProgress);
    for (const { isDir, key } of succeededItems) if (isDir) this.loader.forgetDir(key);
    this.openFolder.showChanges();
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
    this.isDisposed = true;
    clearTimeout(this.publishTimer);
    this.cache.clear();
    this.openFolder.close();
  }

  async queryDirContent(dirKey: string): Promise<DiskItem[]> {
    const { listing } = await listWholeDir(this.needs.api, { dirKey });
    return listing.items;
  }

  /** The files of a folder that have these names, as far as it has them. */
  async findFiles(dirKey: string, names: ReadonlySet<string>): Promise<DiskItem[]> {
    const found = new Map<string, DiskItem>();
    await listWholeDir(this.needs.api, {
      dirKey,
      onPage({ page }) {
        for (const item of page) if (!item.isDir && names.has(item.name)) found.set(item.name, item);
        return found.size === names.size;
      },
    });
    return [...found.values()];
  }

  async findCloudFile(place: CloudFilePlace, top: TopFolders): Promise<DiskItem | undefined> {
    const file = await findCloudFile(this, place, top);
    if (!file?.size || file.sha) return file;
    // Not every listing tells hashes. The link may.
    const { key: fileId, parentKey, name: fileName } = file;
    const { fileList } = await this.needs.api.getDownloadInfo({ files: [{ fileId, parentKey, fileName }] });
    const [link] = fileList;
    // The next answer may have one.
    if (!link?.downloadUrl) throw new Error('No link tells what the cloud file holds');
    return { ...file, sha: link.fileSha1 || undefined };
  }

  findUnreachable<Item extends PlacedItem>(items: readonly Item[]): Promise<Item[]> {
    return findUnreachable(this.needs.api, items);
  }

  /** Whether one of these folders was deleted and can still be restored. */
  async isInBin(dirKeys: readonly string[]): Promise<boolean> {
    for await (const binned of binPages(this.needs.api))
      if (binned.some(({ key }) => dirKeys.includes(key))) return true;
    return false;
  }

  async listDirPage(dirKey: string, cursor = '', count = pageSize, dirName?: string): Promise<DirPage> {
    const { api } = this.needs;
    const read = async (localVersion: string) => {
      const ask = () => api.listDirIncremental({ dirKey, dirName, localVersion, loadType: 1, count });
      const page = await ask();
      const isStuck = page.serverVersion === localVersion && !page.finishFlag && !page.overflowFlag;
      // Nobody knows yet whether this service tells ends. It may have broken off here, and go on when asked again.
      return isStuck && !api.tellsEnds ? ask() : page;
    };
    const page = await passEmptyPages(
      cursor,
      read,
      ({ addItems, finishFlag, overflowFlag, serverVersion }) =>
        addItems.length || finishFlag || overflowFlag ? undefined : serverVersion,
    );
    // An empty page is the end where the service calls none the last one. Where it does, the rest is still to come.
    const isEndUntold = !api.tellsEnds;
    return {
      items: page.addItems,
      hasMore: !page.finishFlag && (page.addItems.length > 0 || !isEndUntold),
      nextVersion: page.serverVersion,
      overflow: page.overflowFlag,
      isEndUntold,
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
    for (const [index, { key }] of breadcrumb.entries()) {
      // A folder that was moved may have been moved again.
      if (this.newParents.has(key)) this.newParents.set(key, breadcrumb[index - 1]?.key);
    }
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

  /**
   * Waits for a rename or move. When it has failed, the service may still do it when nobody waits for its answer any more:
   * then the folder gets the items, and whoever follows them has to know.
   */
  private async followMove<Result>(
    items: readonly DiskItem[],
    dirKey: string,
    move: Promise<Result>,
  ): Promise<Result> {
    this.moves.add(move);
    this.begunMoves++;
    try {
      return await move;
    } catch (error) {
      const keys = new Set(items.map(({ key }) => key));
      if (isOfflineError(error)) for (const pause of recheckPauses) this.lookForMoved(keys, dirKey, pause);
      throw error;
    } finally {
      this.moves.delete(move);
    }
  }

  /** Looks after a pause where the items are. The last look is made again until the line is back. */
  private lookForMoved(keys: ReadonlySet<string>, dirKey: string, pause: number): void {
    setTimeout(async () => {
      if (this.isDisposed) return;
      try {
        await this.settleMoves();
        const { begunMoves } = this;
        const found = await this.queryDirContent(dirKey);
        // What was renamed or moved once more meanwhile may be listed as it was before.
        if (begunMoves !== this.begunMoves) this.lookForMoved(keys, dirKey, pause);
        else this.noteMoved(found.filter(({ key }) => keys.has(key)));
      } catch (failure) {
        log.warn('Nobody knows whether items were moved', failure);
        if (isOfflineError(failure) && pause === recheckPauses.at(-1)) this.lookForMoved(keys, dirKey, pause);
      }
    }, pause);
  }

  private noteMoved(items: DiskItem[]): void {
    for (const { isDir, key, parentKey } of items) if (isDir) this.newParents.set(key, parentKey);
    this.needs.onItemsMoved(items);
  }

  private recheck(dirKeys: string[]): void {
    for (const dirKey of new Set(dirKeys)) {
      if (dirKey !== this.openFolder.dirKey) this.loader.invalidateDir(dirKey);
    }
    this.openFolder.recheck();
  }

  private tellRemoved(items: DiskItem[]): void {
    try {
      this.needs.onItemsRemoved(items.map(({ key, parentKey }) => ({ key, parentKey })));
    } catch (error) {
      log.warn('[DiskService] onItemsRemoved 回调异常（不中断删除主流程）', error);
    }
  }
}
