import type { DiskApi } from '../api/DiskApi';
import type { RecycleItem } from '../records';

const pageSize = 500;

/** All that lies in the recycle bin, page by page. */
export async function* binPages(api: Pick<DiskApi, 'listRecycle'>): AsyncGenerator<RecycleItem[]> {
  for (let start = 0; ; ) {
    const { items, hasMore } = await api.listRecycle({ start, count: pageSize });
    yield items;
    if (!hasMore || !items.length) return;
    start += items.length;
  }
}

export async function notInBin<Item extends { key: string }>(
  api: Pick<DiskApi, 'listRecycle'>,
  items: readonly Item[],
): Promise<Item[]> {
  const missing = new Map(items.map(item => [item.key, item]));
  for await (const binned of binPages(api)) {
    for (const { key } of binned) missing.delete(key);
    if (!missing.size) break;
  }
  return [...missing.values()];
}
