import type { Stats } from 'node:fs';
import { type FileHandle, open, stat } from 'node:fs/promises';
import { UploadFailure } from './UploadFailure';

/** The same failure as the service's, when the bytes that it gets don't have the hashes that it was told. */
export const otherContent = () => new UploadFailure(-89004, 'file has changed');

/** The file that is uploaded. */
export class SourceFile {
  private readonly spare: Buffer[] = [];

  private constructor(
    private readonly path: string,
    private readonly handle: FileHandle,
    private readonly opened: Stats,
  ) {}

  static async open(path: string): Promise<SourceFile> {
    const handle = await open(path).catch(() => {
      throw new UploadFailure(10006, 'file not open');
    });
    return new SourceFile(path, handle, await handle.stat());
  }

  get size(): number {
    return this.opened.size;
  }

  /** Whether somebody has written to it since, or put another file in its place. A deleted file hasn't changed. */
  async hasChanged(): Promise<boolean> {
    const { ino, size, mtimeMs } = await stat(this.path).catch(() => this.handle.stat());
    return ino !== this.opened.ino || size !== this.size || mtimeMs !== this.opened.mtimeMs;
  }

  /** The bytes are whoever asked's own until they are given back. */
  async read(offset: number, length: number): Promise<Buffer> {
    // What follows a change would be sent in vain. When the drive is gone, the reading itself fails.
    if (await this.hasChanged().catch(() => false)) throw otherContent();
    const bytes = this.takeSpare(length) ?? Buffer.allocUnsafeSlow(length);
    let got = 0;
    while (got < length) {
      const more = await this.handle.read(bytes, got, length - got, offset + got).then(
        ({ bytesRead }) => bytesRead,
        () => -1,
      );
      if (more < 0) throw new UploadFailure(10006, `short read at offset ${offset}: got ${more}`);
      if (!more) throw otherContent();
      got += more;
    }
    return bytes;
  }

  /** Nobody uses the bytes any more: new ones for each block would take more memory than it gives back in time. */
  giveBack(bytes: Buffer): void {
    this.spare.push(bytes);
  }

  /** Once what is being read has been read. */
  async close(): Promise<void> {
    await this.handle.close();
  }

  /** Only the last block is shorter. */
  private takeSpare(length: number): Buffer | undefined {
    const bytes = this.spare.pop();
    return bytes && bytes.length >= length ? bytes.subarray(0, length) : undefined;
  }
}
