import { open } from 'node:fs/promises';
import { type GrowingHash, HashThreads } from '../../engine/hash/HashThreads';

const patienceMs = 60_000;

interface Reading {
  hash: GrowingHash;
  /** Settles when nothing reads the file any more. */
  stop(): Promise<void>;
}

interface Upload {
  reading: Promise<Reading>;
  begun: Set<number>;
  there: Set<number>;
  /** Blocks from the beginning without a gap. */
  inRow: number;
  idle: NodeJS.Timeout;
}

/** Hashes files while their blocks come, so that big uploads needn't wait for it at their end. */
export class BlockHashes {
  private readonly threads = new HashThreads();
  /** Nothing for those that have to be read once more when they are whole. */
  private readonly uploads = new Map<string, Upload | undefined>();

  /** Somebody is going to write the block. What is written twice may have been read in between. */
  begin(path: string, block: number): void {
    if (!this.uploads.has(path)) this.uploads.set(path, this.follow(path));
    const upload = this.uploads.get(path);
    upload?.idle.refresh();
    if (upload?.begun.has(block)) this.giveUp(path);
    else upload?.begun.add(block);
  }

  end(path: string, block: number, blockSize: number): void {
    const upload = this.uploads.get(path);
    if (!upload) return;
    upload.there.add(block);
    if (block !== upload.inRow) return;
    while (upload.there.has(upload.inRow)) upload.inRow++;
    const bytes = upload.inRow * blockSize;
    void upload.reading.then(({ hash }) => hash.reach(bytes)).catch(() => {});
  }

  /** Of a file of so many blocks that nobody writes any more; nothing when it has to be read for that. */
  async take(path: string, blocks: number): Promise<string | undefined> {
    const upload = this.uploads.get(path);
    if (upload?.inRow !== blocks) return undefined;
    try {
      const { hash } = await upload.reading;
      hash.reach(Infinity);
      return (await hash.whole).sha1;
    } catch {
      return undefined;
    }
  }

  forget(path: string): void {
    this.giveUp(path);
    this.uploads.delete(path);
  }

  private giveUp(path: string): void {
    const upload = this.uploads.get(path);
    this.uploads.set(path, undefined);
    clearTimeout(upload?.idle);
    upload?.reading.then(({ stop }) => stop()).catch(() => {});
  }

  private follow(path: string): Upload {
    const idle = setTimeout(() => this.giveUp(path), patienceMs).unref();
    const reading = this.read(path);
    reading.catch(() => {}); // told by `take`
    return { reading, begun: new Set(), there: new Set(), inRow: 0, idle };
  }

  private async read(path: string): Promise<Reading> {
    const file = await open(path);
    const end = new AbortController();
    const hash = this.threads.hashGrowing(file.fd, { signal: end.signal });
    const over = hash.whole.then(
      () => {},
      () => {},
    );
    const stop = async () => {
      end.abort();
      await over;
      await file.close();
    };
    return { hash, stop };
  }
}
