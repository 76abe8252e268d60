/** What an archive says of one of its files and folders. */
export interface StoredEntry {
  name: string;
  isDir: boolean;
  /** It only says where another file lies. */
  isLink?: boolean;
  /** In bytes. */
  size: number;
  isEncrypted: boolean;
}

export interface Extraction {
  /** By their places among the entries. */
  wanted: ReadonlySet<number>;
  /** Each content is written here, under its entry's place. No name of the archive reaches the disk. */
  folder: string;
  password: string;
  signal: AbortSignal;
}

/** An archive of any format. */
export interface Archive {
  entries: StoredEntry[];
  /** Tells the place of each wanted entry as soon as it is whole. */
  extract(extraction: Extraction): AsyncIterable<number>;
}
