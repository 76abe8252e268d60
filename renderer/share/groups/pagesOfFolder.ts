import { withNew } from '../../foundation/store/reducerTools';

export interface FolderPages<Entry> {
  /** All that have come so far. */
  items: Entry[];
  hasMore: boolean;
}

/**
 * Reads a folder to its end, and tells with each page what is known by then. Whoever stops listening ends it.
 *
 * Others may add and remove entries meanwhile, which moves those behind them. So each page begins with the last entry
 * of the one before, and what comes a second time counts once. A page without anything known lies too far on. Behind a
 * full page there may be more, and behind a shorter one when it says so.
 */
export async function* pagesOfFolder<Entry extends { key: string }>(
  pageSize: number,
  load: (start: number) => Promise<{ items: Entry[]; hasMore?: boolean }>,
): AsyncGenerator<FolderPages<Entry>> {
  const keyOf = ({ key }: Entry) => key;
  let items: Entry[] = [];
  /** From where the last page began to where the next one does. */
  let step = pageSize - 1;
  for (let start = 0, hasMore = true; hasMore; ) {
    const { items: page, hasMore: isFurther } = await load(start);
    const seen = new Set(items.map(keyOf));
    if (start > 0 && !page.some(entry => seen.has(entry.key))) {
      start = Math.max(0, start - step);
      continue;
    }
    const known = withNew(items, page, keyOf);
    hasMore = (isFurther || page.length >= pageSize) && known.length > items.length;
    step = Math.max(1, page.length - 1);
    start += page.length - 1;
    items = known;
    yield { items, hasMore };
  }
}
