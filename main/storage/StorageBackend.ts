export type Row = { key: string; value: string };
export type StorageChanges = [key: string, value: string | null][];

/** Where the entries lie: in the file, or in memory when no file can be had. */
export interface StorageBackend {
  readonly inMemory: boolean;
  get(key: string): string | undefined;
  getMeta(key: string): string | undefined;
  setMeta(key: string, value: string): void;
  /** All of them or none. */
  write(changes: StorageChanges): void;
  /** The same, but kept only when the answer settles: all that is written so in one turn of the loop is kept at once. */
  writeInTurn(changes: StorageChanges): Promise<void>;
  /** Adds what isn't there yet and notes the origin, in one step. Answers how many were added. */
  addMissing(entries: [key: string, value: string][], meta: Row): number;
  /** All entries but those with that beginning, with null for a value of more bytes. */
  overview(without: string, longest: number): StorageChanges;
  range(from: string, to: string): Row[];
  close(): void;
}
