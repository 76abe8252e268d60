import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { failureText, withReason } from '../../foundation/network/failureText';
import { orIfDone } from '../../foundation/network/orIfDone';
import type { AppStore } from '../../foundation/store/appState';
import type { DiskApi } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import type { RecyclePage } from '../api/recycleBin';
import { diskRecycleActions, recycleListDefaults } from '../diskRecycleSlice';
import { ListCache } from '../listing/ListCache';
import type { RecycleItem } from '../records';
import { batchesOf, groupBy } from './batches';
import { notInBin } from './binPages';
import type { OnProgress } from './DiskMutator';
import { restoreInto } from './restoreInto';

const log = createLogger('DiskRecycleService');

const listKey = 'list';
const freshFor = 300_000;
const batchSize = 30;

export interface DiskRecycleServiceNeeds {
  diskApi: DiskApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  /** With the folders that items may have gone back to; none when nobody knows. */
  onItemsRestored(dirKeys: string[]): void;
  onMutationCompleted(): void;
}

export const diskRecycleServiceToken = createServiceToken<DiskRecycleService>('DiskRecycleService');

/** What was deleted from the drive. Screens see it in the store's `diskRecycle` slice, without waiting for the service. */
export class DiskRecycleService {
  private readonly cache = new ListCache<RecycleItem, { finished: boolean }>({
    maxEntries: 1,
    ttlMs: freshFor,
    itemKeyExtractor: item => item.key,
  });
  /** Where this page deleted an item from. */
  private readonly parentKeys = new Map<string, string>();
  /** Raised by each change and refresh: pages asked for before would bring back what is gone, or skip what is left. */
  private changes = 0;
  /** On its way. */
  private nextPage?: Promise<RecycleItem[]>;
  /** Screens that show the list. */
  private followers = 0;

  constructor(private readonly needs: DiskRecycleServiceNeeds) {}

  /** What is deleted from now on shows up in the list. Answers the end of that. */
  readonly follow = (): (() => void) => {
    this.followers += 1;
    return () => {
      this.followers -= 1;
    };
  };

  async loadRecycleList(): Promise<RecycleItem[]> {
    const cached = this.cache.get(listKey);
    if (cached?.items.length) {
      const { items, meta } = cached;
      const page = { items, nextOffset: items.length, finished: meta?.finished ?? false };
      this.needs.store.dispatch(diskRecycleActions.listFulfilledFirst(page));
      if (this.cache.isStale(listKey)) void this.refreshListInBackground();
      return items;
    }
    this.needs.store.dispatch(diskRecycleActions.listBegunAnew());
    return this.orReject(() => this.loadFirstPage());
  }

  async refreshRecycleList(): Promise<RecycleItem[]> {
    this.changes += 1;
    this.invalidateCache();
    return this.loadRecycleList();
  }

  /** What is shown stays until the new list is there, and also when there is none. */
  async refreshListInBackground(): Promise<void> {
    await this.loadFirstPage().catch(() => {});
  }

  /** Whoever wants the whole list waits for the page that its end on the screen has asked for. */
  loadMoreRecycleList(): Promise<RecycleItem[]> {
    this.nextPage ??= this.loadNextPage().finally(() => {
      this.nextPage = undefined;
    });
    return this.nextPage;
  }

  async loadAllRecycleList(): Promise<RecycleItem[]> {
    if (!this.list().initialized) await this.loadRecycleList();
    while (!this.list().finished) {
      const { nextOffset } = this.list();
      await this.loadMoreRecycleList();
      if (this.list().finished || this.list().nextOffset !== nextOffset) continue;
      log.warn('[DiskRecycleService] loadAllRecycleList: offset 无推进，中断防死循环');
      break;
    }
    return this.list().items;
  }

  /** Each item goes back to its own folder. Answers those that went to the main one, since theirs is gone. */
  async restoreItems(items: RecycleItem[], onProgress?: OnProgress): Promise<RecycleItem[]> {
    this.drop(items);
    const mainDirKey = this.needs.store.getState().user.info?.mainDirKey;
    const dirKeys = new Set<string>();
    const restored: RecycleItem[] = [];
    const inMainFolder: RecycleItem[] = [];
    const failures: string[] = [];
    let done = 0;
    // A folder was deleted after whatever had lain in it, and has to be back before that.
    const lastDeletedFirst = items.toSorted(
      (a, b) => b.deleteTime - a.deleteTime || Number(b.isDir) - Number(a.isDir),
    );
    const targets = groupBy(lastDeletedFirst, item => this.targetOf(item) ?? '');
    const batches = [...targets].flatMap(([target, group]) =>
      batchesOf(group, batchSize).map(batch => ({ target, batch })),
    );
    for (const { target, batch } of batches) {
      if (target) dirKeys.add(target);
      try {
        const outcome = await restoreInto(this.needs.diskApi, batch, target || undefined, mainDirKey);
        restored.push(...outcome.restored);
        inMainFolder.push(...outcome.inMainFolder);
        failures.push(...outcome.failures);
      } catch (error) {
        failures.push(failureText(error));
        break;
      }
      done += batch.length;
      onProgress?.(done, items.length);
    }
    if (inMainFolder.length && mainDirKey) dirKeys.add(mainDirKey);
    this.tellRestored([...dirKeys]);
    // They take up room in the drive again.
    if (restored.length) this.needs.onMutationCompleted();

    const [failedMessages] = failures;
    if (failedMessages !== undefined) {
      await this.refreshRecycleList().catch(() => {});
      const succeededCount = restored.length;
      const failedCount = items.length - succeededCount;
      throw restoreError(
        succeededCount
          ? translate('成功还原 {{succeededCount}} 项，{{failedCount}} 项还原失败：{{failedMessages}}', {
              succeededCount,
              failedCount,
              failedMessages,
            })
          : translate('{{failedCount}} 项还原失败：{{failedMessages}}', { failedCount, failedMessages }),
      );
    }
    if (restored.length) await this.confirmRestored(restored);
    return inMainFolder;
  }

  /** For good. */
  async removeItems(items: RecycleItem[], onProgress?: OnProgress): Promise<void> {
    const { diskApi } = this.needs;
    this.drop(items);
    let done = 0;
    try {
      for (const batch of batchesOf(items, batchSize)) {
        await orIfDone(
          diskApi.clearRecycle({ items: batch }),
          async () => (await notInBin(diskApi, batch)).length === batch.length,
        );
        this.drop(batch);
        this.moveBack(batch.length);
        done += batch.length;
        onProgress?.(done, items.length);
      }
    } catch (cause) {
      // The list's own failure shows on the screen; this one is what the user asked about.
      await this.refreshRecycleList().catch(() => {});
      const message = withReason(translate('永久删除失败'), cause);
      throw new DiskError({ code: 'disk/recycle_clear_failed', message, cause });
    } finally {
      if (done) this.needs.onMutationCompleted();
    }
  }

  /**
   * Empties the bin, but for what others have deleted since its list was read: nobody here has seen that. The list begins
   * with what was deleted last, so its pages that aren't loaded yet hold older entries only.
   */
  async clearAllRecycle(): Promise<void> {
    try {
      const { items, finished, initialized } = this.list();
      const isRead = initialized && (finished || items.length > 0);
      const seen = isRead ? items : await this.loadFirstPage();
      const seenUntil = seen.reduce((last, { deleteTime }) => Math.max(last, deleteTime), 0);
      this.dropAll();
      await this.needs.diskApi.clearAllRecycle(seenUntil).catch(async error => {
        const left = await this.refreshRecycleList().catch(() => undefined);
        // Only the answer got lost when nothing is left of what was seen.
        if (!left?.every(({ deleteTime }) => deleteTime > seenUntil)) throw error;
      });
    } catch (cause) {
      const message = withReason(translate('清空回收站失败'), cause);
      throw new DiskError({ code: 'disk/recycle_clear_all_failed', message, cause });
    }
    this.dropAll();
    this.needs.onMutationCompleted();
    await this.refreshListInBackground();
  }

  /** They have been deleted from the drive. */
  addRemoved(items: readonly { key: string; parentKey: string }[]): void {
    for (const { key, parentKey } of items) if (parentKey) this.parentKeys.set(key, parentKey);
    this.changes += 1;
    this.invalidateCache();
    if (this.followers) void this.refreshListInBackground();
  }

  private invalidateCache(): void {
    this.cache.invalidate(listKey);
  }

  private list() {
    return this.needs.store.getState().diskRecycle;
  }

  private async fetchPage(start: number): Promise<RecyclePage> {
    const { count, sortField, reverseOrder } = recycleListDefaults;
    const page = await this.needs.diskApi.listRecycle({
      start,
      count,
      sortField,
      sortReverse: reverseOrder,
      getAbstractUrl: true,
    });
    // Behind an empty page there is nothing to ask for, though the service may not call it the last one.
    return { ...page, hasMore: page.hasMore && page.items.length > 0 };
  }

  private async loadNextPage(): Promise<RecycleItem[]> {
    const { initialized, finished, loading, nextOffset } = this.list();
    if (!initialized) {
      log.warn('[DiskRecycleService] loadMore called before loadRecycleList; ignored');
      return [];
    }
    if (finished || loading) return [];
    this.needs.store.dispatch(diskRecycleActions.listStarted());
    return this.orReject(async () => {
      const { changes } = this;
      const { items, hasMore } = await this.fetchPage(nextOffset);
      if (changes !== this.changes) return this.loadFirstPage();
      // The list has begun anew meanwhile, and goes on elsewhere.
      if (nextOffset !== this.list().nextOffset) return [];
      const page = { items, nextOffset: nextOffset + items.length, finished: !hasMore };
      this.needs.store.dispatch(diskRecycleActions.listFulfilledMore(page));
      this.cache.set(listKey, this.list().items, { finished: !hasMore });
      return items;
    });
  }

  private async loadFirstPage(): Promise<RecycleItem[]> {
    for (;;) {
      const { changes } = this;
      const { items, hasMore } = await this.fetchPage(0);
      if (changes !== this.changes) continue;
      const finished = !hasMore;
      this.cache.set(listKey, items, { finished });
      const page = { items, nextOffset: items.length, finished };
      this.needs.store.dispatch(diskRecycleActions.listFulfilledFirst(page));
      return items;
    }
  }

  private async orReject(load: () => Promise<RecycleItem[]>): Promise<RecycleItem[]> {
    try {
      return await load();
    } catch (cause) {
      this.needs.store.dispatch(diskRecycleActions.listRejected({ error: failureText(cause) }));
      const message = translate('获取回收站列表失败');
      throw new DiskError({ code: 'disk/recycle_list_failed', message, cause });
    }
  }

  /** Also when they are already gone from the screen: a list that came meanwhile may have brought them back. */
  private drop(items: readonly RecycleItem[]): void {
    const keys = items.map(item => item.key);
    this.changes += 1;
    this.cache.removeItems(listKey, keys);
    this.needs.store.dispatch(diskRecycleActions.itemsRemoved({ keys }));
  }

  private dropAll(): void {
    this.changes += 1;
    this.invalidateCache();
    this.needs.store.dispatch(diskRecycleActions.allCleared());
  }

  /** The entries behind the deleted ones have moved up. */
  private moveBack(count: number): void {
    const { nextOffset, finished } = this.list();
    const page = { items: [], nextOffset: Math.max(0, nextOffset - count), finished };
    this.needs.store.dispatch(diskRecycleActions.listFulfilledMore(page));
  }

  private targetOf({ key, srcParentKey }: RecycleItem): string | undefined {
    return srcParentKey || this.parentKeys.get(key);
  }

  private tellRestored(dirKeys: string[]): void {
    try {
      this.needs.onItemsRestored(dirKeys);
    } catch (error) {
      log.warn('[DiskRecycleService] onItemsRestored 回调异常', error);
    }
  }

  /** The service may say "restored" and keep the entry in the bin. */
  private async confirmRestored(items: RecycleItem[]): Promise<void> {
    await this.refreshListInBackground();
    const listed = new Set(this.list().items.map(item => item.key));
    const fakeSuccessCount = items.filter(item => listed.has(item.key)).length;
    if (!fakeSuccessCount) return;
    const succeeded = items.length - fakeSuccessCount;
    throw restoreError(
      translate('成功 {{succeeded}} 项，{{fakeSuccessCount}} 项还原失败（服务端未确认），请重试', {
        succeeded,
        fakeSuccessCount,
      }),
    );
  }
}

const restoreError = (message: string) => new DiskError({ code: 'disk/recycle_restore_failed', message });
