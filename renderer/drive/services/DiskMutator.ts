import type { DiskItem } from '../../../common/diskItem';
import { harbelOrdiskClient } from '../../../common/wire/harbelOrdiskClient';
import { RequestProtocolError } from '../../foundation/errors';
import { extOfName, isOnlineDoc } from '../../foundation/helpers/fileTypes';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { orIfDone } from '../../foundation/network/orIfDone';
import type { FailedCopy } from '../api/copyResult';
import type { DiskApi } from '../api/DiskApi';
import { toDiskItem } from '../api/toDiskItem';
import type { DirSnapshotCache } from '../listing/DirSnapshotCache';
import type { DiskLocalStore } from '../listing/DiskLocalStore';
import { listWholeDir } from '../listing/listWholeDir';
import { batchesOf, groupBy, runBatches, Slots } from './batches';
import { notInBin } from './binPages';

const log = createLogger('disk');

/** How many items are done, of how many. */
export type OnProgress = (done: number, total: number) => void;

const targetBatchSize = 10;
/** The listings here take as long to change for ten items as for so many. */
const notedTogether = 100;
const removeBatchSize = 100;
const removalsInFlight = 6;
/** The service takes fewer items in one request. */
const tooManyItems = 1086;

export interface RemoveOutcome {
  succeededItems: DiskItem[];
  /** The first failure. */
  failureCause?: unknown;
}

export interface CopyOutcome {
  copiedCount: number;
  failedItems: FailedCopy[];
  /** The service goes on copying. */
  isAsync: boolean;
}

export interface DiskMutatorNeeds {
  api: Pick<
    DiskApi,
    'createDir' | 'rename' | 'move' | 'copy' | 'remove' | 'listDirIncremental' | 'listRecycle'
  >;
  localStore: Pick<DiskLocalStore, 'upsertItems' | 'deleteItems'>;
  cache: DirSnapshotCache;
  /** The open folder may list entries that lie in others. */
  openDirKey(): string | null;
  onDirChanged(dirKey: string): void;
  onDirInvalidated(dirKey: string): void;
  onItemsMoved(items: DiskItem[]): void;
}

/**
 * Changes the drive, and then the listings that this machine holds, so that no folder has to be asked for again. A change
 * whose answer got lost counts when the drive shows it; but not a copy, which could be somebody else's file.
 */
export class DiskMutator {
  private readonly removals = new Slots(removalsInFlight);

  constructor(private readonly needs: DiskMutatorNeeds) {}

  async createDir(parentKey: string, dirName: string, grandParentKey?: string): Promise<DiskItem> {
    const { api } = this.needs;
    const made = await orIfDone(
      api.createDir({ parentKey, dirName, ppParentKey: grandParentKey }),
      async () => (await this.itemsOf(parentKey)).find(({ isDir, name }) => isDir && name === dirName),
    );
    const folder = toDiskItem(made);
    this.enter(parentKey, [folder]);
    return folder;
  }

  async rename(item: DiskItem, newName: string): Promise<DiskItem> {
    const { api, localStore } = this.needs;
    const { key, isDir, parentKey, grandParentKey, name: srcName } = item;
    const answer = await orIfDone(
      api.rename({ key, isDir, newName, parentKey, grandParentKey, srcName }),
      async () => (await this.itemsOf(parentKey)).find(now => now.key === key && now.name === newName),
    );
    const fields = {
      name: newName,
      fileType: (isDir || isOnlineDoc(item) ? undefined : extOfName(newName)) ?? item.fileType,
      modifyTime: answer.modifyTime || item.modifyTime,
    };
    const renamed = { ...item, ...fields, key: answer.key || key };
    for (const dirKey of new Set([parentKey, this.needs.openDirKey() ?? parentKey])) {
      const isListed = this.patch(dirKey, key, fields);
      if (!isListed && dirKey === parentKey) localStore.upsertItems(dirKey, [renamed]);
    }
    return renamed;
  }

  /**
   * The host gets the row as the folder's list here has it: whoever changes an item may know less of it. Answers whether
   * there is such a row.
   */
  patch(dirKey: string, key: string, fields: Partial<DiskItem>): boolean {
    this.needs.onDirChanged(dirKey);
    const item = this.needs.cache.patchItem(dirKey, key, fields);
    if (item) this.needs.localStore.upsertItems(dirKey, [item]);
    return item !== undefined;
  }

  async move(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<void> {
    const { api } = this.needs;
    const newest = this.newest(items, srcParentKey);
    let done = 0;
    for (const { source, batch: part } of bySource(newest, srcParentKey, notedTogether)) {
      const moved: DiskItem[] = [];
      try {
        for (const batch of batchesOf(part, targetBatchSize)) {
          log.info('[DiskMutator.move]', { done, count: batch.length });
          await orIfDone(api.move({ items: batch, srcParentKey: source, dstParentKey }), async () => {
            const there = new Set((await this.itemsOf(dstParentKey)).map(({ key }) => key));
            return batch.every(({ key }) => there.has(key));
          });
          // Its parent's parent isn't known here.
          const placed = batch.map(item => ({ ...item, parentKey: dstParentKey, grandParentKey: undefined }));
          moved.push(...placed);
          // Not later: a save of an open document may be on its way to the old place.
          this.needs.onItemsMoved(placed);
          done += batch.length;
          onProgress?.(done, items.length);
        }
      } finally {
        if (moved.length) {
          for (const dirKey of new Set([source, srcParentKey])) this.leave(dirKey, moved);
          this.enter(dstParentKey, moved);
        }
      }
    }
  }

  async copy(
    items: DiskItem[],
    srcParentKey: string,
    dstParentKey: string,
    onProgress?: OnProgress,
  ): Promise<CopyOutcome> {
    const newest = this.newest(items, srcParentKey);
    const originals = new Map(newest.map(item => [item.key, item]));
    const copies: DiskItem[] = [];
    const failedItems: FailedCopy[] = [];
    let isAsync = false;
    let done = 0;
    try {
      for (const { source, batch } of bySource(newest, srcParentKey)) {
        log.info('[DiskMutator.copy]', { done, count: batch.length });
        const result = await this.needs.api.copy({ items: batch, srcParentKey: source, dstParentKey });
        isAsync ||= result.isAsync;
        failedItems.push(...result.failedItems);
        for (const { key, srcKey, grandParentKey, modifyTime } of result.items) {
          const original = originals.get(srcKey);
          const place = { key, parentKey: dstParentKey, grandParentKey };
          if (original) copies.push({ ...original, ...place, modifyTime: modifyTime || Date.now() });
        }
        done += batch.length;
        onProgress?.(done, items.length);
      }
    } catch (error) {
      this.needs.onDirInvalidated(dstParentKey);
      throw error;
    }
    if (failedItems[0] && !copies.length) throw copyRefusal(failedItems[0]);
    if (!isAsync && copies.length === items.length) {
      this.enter(dstParentKey, copies);
    } else {
      this.needs.onDirInvalidated(dstParentKey);
    }
    return { copiedCount: copies.length, failedItems, isAsync };
  }

  async remove(items: DiskItem[], onProgress?: OnProgress): Promise<RemoveOutcome> {
    const removed: DiskItem[][] = [];
    const outcome: RemoveOutcome = { succeededItems: [] };
    let done = 0;
    await runBatches(batchesOf(items, removeBatchSize), async (batch, index) => {
      const succeeded: DiskItem[] = [];
      removed[index] = succeeded;
      const isWhole = await this.removeBatch(batch, succeeded, outcome);
      done += succeeded.length;
      onProgress?.(done, items.length);
      return isWhole;
    });
    return { ...outcome, succeededItems: removed.flat() };
  }

  /** In halves when the service finds it too long. Answers whether all went. */
  private async removeBatch(
    batch: DiskItem[],
    succeeded: DiskItem[],
    outcome: RemoveOutcome,
  ): Promise<boolean> {
    const { api } = this.needs;
    try {
      await orIfDone(
        this.removals.run(() => api.remove({ items: batch })),
        async () => !(await notInBin(api, batch)).length,
      );
    } catch (error) {
      if (error instanceof RequestProtocolError && error.ret === tooManyItems && batch.length > 1) {
        const half = Math.ceil(batch.length / 2);
        return (
          (await this.removeBatch(batch.slice(0, half), succeeded, outcome)) &&
          this.removeBatch(batch.slice(half), succeeded, outcome)
        );
      }
      outcome.failureCause ??= error;
      return false;
    }
    this.noteGone(batch);
    succeeded.push(...batch);
    return true;
  }

  /** As the service lists them now. */
  private async itemsOf(dirKey: string): Promise<DiskItem[]> {
    const { listing } = await listWholeDir(this.needs.api, { dirKey });
    return listing.items;
  }

  /** They may have got other names since somebody copied or cut them. */
  private newest(items: DiskItem[], dirKey: string): DiskItem[] {
    const listed = new Map(this.needs.cache.get(dirKey)?.items.map(item => [item.key, item]));
    return items.map(item => listed.get(item.key) ?? item);
  }

  /** The folder has got these items. */
  enter(dirKey: string, items: DiskItem[]): void {
    this.needs.onDirChanged(dirKey);
    this.list(dirKey, items);
  }

  /** Adds items that the drive has already to the listings of this machine. */
  list(dirKey: string, items: DiskItem[]): void {
    this.needs.cache.addItems(dirKey, items);
    this.needs.localStore.upsertItems(dirKey, items);
  }

  /** They have left the folders that hold them, and the open one, which may have listed them, too. */
  noteGone(items: readonly Pick<DiskItem, 'key' | 'parentKey'>[]): void {
    const folders = groupBy(items, item => item.parentKey);
    const openDirKey = this.needs.openDirKey();
    if (openDirKey) folders.set(openDirKey, [...items]);
    for (const [dirKey, gone] of folders) this.leave(dirKey, gone);
  }

  private leave(dirKey: string, items: readonly Pick<DiskItem, 'key'>[]): void {
    const keys = items.map(item => item.key);
    this.needs.onDirChanged(dirKey);
    this.needs.cache.removeItems(dirKey, keys);
    this.needs.localStore.deleteItems(dirKey, keys);
  }
}

/** Why an entry wasn't copied. The answer to the command tells it for each. */
export function copyRefusal({ retmsg, retcode: ret }: FailedCopy): RequestProtocolError {
  const { protocol, name: cmdName, cmd } = harbelOrdiskClient.DiskDirFileBatchCopy;
  const told = retmsg || translate('复制失败({{retcode}})', { retcode: ret });
  return new RequestProtocolError({ protocol, cmdName, cmd, ret, retmsg: told });
}

/** One request names one source folder; a view over many folders moves from all of them. */
const bySource = (items: DiskItem[], srcParentKey: string, size = targetBatchSize) =>
  [...groupBy(items, item => item.parentKey || srcParentKey)].flatMap(([source, group]) =>
    batchesOf(group, size).map(batch => ({ source, batch })),
  );
