import type { Row, StorageBackend, StorageChanges } from './StorageBackend';

export class MemoryBackend implements StorageBackend {
  readonly inMemory = true;
  private readonly entries = new Map<string, string>();
  private readonly meta = new Map<string, string>();

  get(key: string) {
    return this.entries.get(key);
  }

  getMeta(key: string) {
    return this.meta.get(key);
  }

  setMeta(key: string, value: string) {
    this.meta.set(key, value);
  }

  write(changes: StorageChanges) {
    for (const [key, value] of changes) {
      if (value === null) this.entries.delete(key);
      else this.entries.set(key, value);
    }
  }

  async writeInTurn(changes: StorageChanges) {
    this.write(changes);
  }

  addMissing(entries: [key: string, value: string][], meta: Row) {
    const missing = entries.filter(([key]) => !this.entries.has(key));
    this.write(missing);
    this.setMeta(meta.key, meta.value);
    return missing.length;
  }

  overview(without: string, longest: number): StorageChanges {
    return [...this.entries]
      .filter(([key]) => !key.startsWith(without))
      .map(([key, value]) => [key, value.length > longest ? null : value]);
  }

  range() {
    return [];
  }

  close() {}
}
