/** One entry of the pages' key/value store. */
export interface StorageEntry {
  key: string;
  value: string;
}

/** What a page of that origin kept before the host had a store. */
export interface LegacyStorage {
  origin: string;
  entries: [key: string, value: string][];
}

export interface StorageChange {
  key: string;
}
