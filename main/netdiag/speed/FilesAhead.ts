import path from 'node:path';
import { scratchFiles } from '../scratch';

/** Test files, written one after the other a little before they are needed. */
export class FilesAhead {
  private readonly written: Promise<void>[] = [];

  constructor(
    private readonly folder: string,
    private readonly sizes: readonly number[],
    private readonly signal: AbortSignal,
  ) {}

  pathOf(index: number): string {
    return path.join(this.folder, `${index}.bin`);
  }

  /** Ends when the file with this index is there. So many after it are written meanwhile. */
  async prepare(index: number, ahead: number): Promise<void> {
    const count = Math.min(index + 1 + ahead, this.sizes.length);
    while (this.written.length < count) {
      const next = this.written.length;
      const before = this.written.at(-1) ?? Promise.resolve();
      const file = before.then(() =>
        scratchFiles.writeRandomFile(this.pathOf(next), this.sizes[next]!, this.signal),
      );
      // Whoever needs the file hears of it.
      file.catch(() => {});
      this.written.push(file);
    }
    await this.written[index];
  }
}
