import { Refusal, type RefusalCode } from '../refusal';

/** Files and folders that fail in batches whose other entries are done. */
export class RefusedEntries {
  private codes = new Map<string, RefusalCode>();

  /** The refusal codes, by the keys of the entries. */
  set(codes: Record<string, unknown>): void {
    this.codes = new Map(Object.entries(codes).map(([key, code]) => [key, code as RefusalCode]));
  }

  check(key: string): void {
    const code = this.codes.get(key);
    if (code !== undefined) throw new Refusal(code);
  }
}
