import type { FileHandle } from 'node:fs/promises';
import type { GrowingHash, HashThreads } from '../hash/HashThreads';
import type { FileContent } from '../hash/messages';

/** Whoever waits for the rest hears nothing: if it is more, or takes longer, he had better read the file himself. */
const mostBehind = 2 ** 30;
const longestWaitMs = 60_000;

/** Reads a file back while it is being written, from its beginning as far as it is whole. */
export class ReadAlong {
  private readonly giveUp = new AbortController();
  private readonly hash: GrowingHash;
  private readonly over: Promise<unknown>;
  private read = 0;

  constructor(
    threads: HashThreads,
    private readonly file: FileHandle,
  ) {
    this.hash = threads.hashGrowing(file.fd, {
      signal: this.giveUp.signal,
      onProgress: bytes => {
        this.read = bytes;
      },
    });
    this.over = this.hash.whole.catch(() => {});
  }

  reach(bytes: number): void {
    this.hash.reach(bytes);
  }

  /** All is written. Answers nothing when the file can't be read, or not soon. */
  async finish(): Promise<FileContent | undefined> {
    const timer = setTimeout(() => this.giveUp.abort(), longestWaitMs);
    try {
      // Whatever is written from now on makes it another version.
      const version = await this.file.stat({ bigint: true });
      if (version.size > this.read + mostBehind) return await this.stop();
      this.reach(Infinity);
      const { sha1 } = await this.hash.whole;
      return { version, sha1 };
    } catch {
      return undefined;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Afterwards nothing reads the file. */
  async stop(): Promise<undefined> {
    this.giveUp.abort();
    await this.over;
  }
}
