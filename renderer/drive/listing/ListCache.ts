export interface ListCacheEntry<Item, Meta> {
  /** Never changed in place: screens may still show it. */
  items: Item[];
  /** 0 when the list is known to be out of date. */
  updatedAt: number;
  meta?: Meta;
}

export interface ListCacheOptions<Item> {
  maxEntries: number;
  /** How long an entry counts as fresh; with 0 it never does. */
  ttlMs: number;
  itemKeyExtractor(item: Item): string;
}

/** The lists used last, by key. The order of the map is that of their last use. */
export class ListCache<Item, Meta = undefined> {
  private readonly entries = new Map<string, ListCacheEntry<Item, Meta>>();

  constructor(private readonly options: ListCacheOptions<Item>) {}

  get(key: string): ListCacheEntry<Item, Meta> | undefined {
    const entry = this.entries.get(key);
    if (!entry) return undefined;
    this.entries.delete(key);
    this.entries.set(key, entry);
    return entry;
  }

  set(key: string, items: Item[], meta?: Meta): void {
    this.entries.delete(key);
    this.entries.set(key, { items, updatedAt: Date.now(), meta });
    this.evictIfNeeded();
  }

  /** Answers the item as it is now, if the list holds it. */
  patch(key: string, itemKey: string, fields: Partial<Item>): Item | undefined {
    const items = this.entries.get(key)?.items;
    const place = items?.findIndex(item => this.keyOf(item) === itemKey) ?? -1;
    if (!items || place < 0) return undefined;
    const item = { ...items[place]!, ...fields };
    this.replace(key, items.with(place, item));
    return item;
  }

  /** Leaves out what the list already holds. */
  addItems(key: string, items: readonly Item[], position: 'head' | 'append' = 'head'): void {
    const old = this.entries.get(key)?.items ?? [];
    // The other way round, each small change would index the whole list.
    const held = new Set(items.map(this.keyOf));
    const known = new Set<string>();
    for (const item of old) {
      const itemKey = this.keyOf(item);
      if (held.has(itemKey)) known.add(itemKey);
    }
    const added = items.filter(item => !known.has(this.keyOf(item)));
    if (added.length) this.replace(key, position === 'head' ? [...added, ...old] : [...old, ...added]);
  }

  removeItems(key: string, itemKeys: readonly string[]): void {
    const old = this.entries.get(key)?.items;
    if (!old) return;
    const gone = new Set(itemKeys);
    const items = old.filter(item => !gone.has(this.keyOf(item)));
    if (items.length < old.length) this.replace(key, items);
  }

  markStale(key: string): void {
    const entry = this.entries.get(key);
    if (entry) this.entries.set(key, { ...entry, updatedAt: 0 });
  }

  invalidate(key: string): void {
    this.entries.delete(key);
  }

  clear(): void {
    this.entries.clear();
  }

  isStale(key: string): boolean {
    const { ttlMs } = this.options;
    const entry = this.entries.get(key);
    return ttlMs === 0 || !entry || Date.now() - entry.updatedAt > ttlMs;
  }

  private readonly keyOf = (item: Item) => this.options.itemKeyExtractor(item);

  /** No use of the entry: it keeps its place in the order. */
  private replace(key: string, items: Item[]): void {
    this.entries.set(key, { ...this.entries.get(key), items, updatedAt: Date.now() });
  }

  private evictIfNeeded(): void {
    for (const key of this.entries.keys()) {
      if (this.entries.size <= this.options.maxEntries) return;
      this.entries.delete(key);
    }
  }
}
