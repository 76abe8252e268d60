import { stat } from 'node:fs/promises';
import type { HashThreads } from '../hash/HashThreads';
import type { ReadFile } from '../hash/messages';
import { otherContent, type SourceFile } from './SourceFile';
import { UploadFailure } from './UploadFailure';

/** Up to here it costs less to send a file again than to ask what the server has of it. */
const largest = 256 * 1024;

/** It goes as a whole. */
export const isSmall = ({ size, slice }: { size: number; slice: number }) =>
  size > 0 && size <= Math.min(slice, largest);

/** Does for a small file what `SourceFile` does for a large one, with a fraction of the calls. */
export class SmallFile implements Pick<SourceFile, 'size' | 'hasChanged' | 'read' | 'giveBack' | 'close'> {
  private constructor(
    private readonly path: string,
    private readonly whole: ReadFile,
  ) {}

  static async open(path: string, size: number, threads: HashThreads): Promise<SmallFile> {
    const whole = await threads.read(path, size).catch(() => {
      throw new UploadFailure(10006, 'file not open');
    });
    return new SmallFile(path, whole);
  }

  get size(): number {
    return this.whole.size;
  }

  async hasChanged(): Promise<boolean> {
    const { ino, size, mtimeMs } = await stat(this.path).catch(() => this.whole);
    return ino !== this.whole.ino || size !== this.whole.size || mtimeMs !== this.whole.mtimeMs;
  }

  async read(): Promise<Buffer> {
    const { bytes, size } = this.whole;
    if (bytes.length !== size) throw otherContent();
    return Buffer.from(bytes.buffer, 0, size);
  }

  giveBack(): void {}

  async close(): Promise<void> {}
}
