import type { DiskItem } from '../../../common/diskItem';
import type { DirSnapshot } from '../records';
import { ListCache } from './ListCache';

interface SnapshotMeta {
  finished: boolean;
  total: number;
  cursor: Pick<DirSnapshot, 'breadcrumb' | 'sort'>;
}

export const defaultSort: DirSnapshot['sort'] = { field: 'modifyTime', order: 'desc' };

/** A whole listing. */
export const snapshotOf = (
  { dirKey, sort }: Pick<DirSnapshot, 'dirKey' | 'sort'>,
  items: DiskItem[],
): DirSnapshot => ({ dirKey, items, hasMore: false, total: items.length, breadcrumb: [], sort });

/** The folders seen last. They don't grow old; what changes them says so. */
export class DirSnapshotCache {
  private readonly lists: ListCache<DiskItem, SnapshotMeta>;

  constructor({ maxEntries = 32 }: { maxEntries?: number } = {}) {
    this.lists = new ListCache({ maxEntries, ttlMs: 0, itemKeyExtractor: item => item.key });
  }

  get(dirKey: string): DirSnapshot | undefined {
    const entry = this.lists.get(dirKey);
    if (!entry) return undefined;
    const { items, meta } = entry;
    return {
      dirKey,
      items,
      hasMore: !meta?.finished,
      total: meta?.total ?? items.length,
      breadcrumb: meta?.cursor.breadcrumb ?? [],
      sort: meta?.cursor.sort ?? defaultSort,
    };
  }

  set(dirKey: string, { items, hasMore, total, breadcrumb, sort }: DirSnapshot): void {
    this.lists.set(dirKey, items, { finished: !hasMore, total, cursor: { breadcrumb, sort } });
  }

  patchItem(dirKey: string, itemKey: string, fields: Partial<DiskItem>): DiskItem | undefined {
    return this.lists.patch(dirKey, itemKey, fields);
  }

  removeItems(dirKey: string, keys: readonly string[]): void {
    const before = this.get(dirKey);
    if (!before) return;
    this.lists.removeItems(dirKey, keys);
    const { items } = this.get(dirKey)!;
    if (items === before.items) return;
    // Keys that the list doesn't hold may belong to its missing part.
    const rest = Math.max(0, before.total - new Set(keys).size);
    this.set(dirKey, { ...before, items, total: before.hasMore ? rest : items.length });
  }

  addItems(dirKey: string, added: readonly DiskItem[], position: 'head' | 'append' = 'head'): void {
    const before = this.get(dirKey);
    // A few items alone would pass for the folder.
    if (!before) return;
    this.lists.addItems(dirKey, added, position);
    const { items } = this.get(dirKey)!;
    const count = items.length - before.items.length;
    if (count > 0) this.set(dirKey, { ...before, items, total: before.total + count });
  }

  remove(dirKey: string): void {
    this.lists.invalidate(dirKey);
  }

  clear(): void {
    this.lists.clear();
  }
}
