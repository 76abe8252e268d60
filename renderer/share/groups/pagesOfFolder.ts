import { withNew } from '../../foundation/store/reducerTools';

export interface FolderPages<Entry> {
  /** All that have come so far. */
  items: Entry[];
  hasMore: boolean;
}

/** Reads a folder to its end, and tells with each page what is known by then. Whoever stops listening ends it. */
export async function* pagesOfFolder<Entry extends { key: string }>(
  pageSize: number,
  load: (start: number) => Promise<Entry[]>,
): AsyncGenerator<FolderPages<Entry>> {
  let items: Entry[] = [];
  for (let start = 0, hasMore = true; hasMore; start += pageSize) {
    const page = await load(start);
    // Entries move on while others add to the folder, and come a second time.
    const known = withNew(items, page, ({ key }) => key);
    hasMore = page.length >= pageSize && known.length > items.length;
    items = known;
    yield { items, hasMore };
  }
}
