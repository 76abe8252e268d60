import { createHash, randomUUID } from 'node:crypto';
import {
  closeSync,
  copyFileSync,
  createWriteStream,
  ftruncateSync,
  linkSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { diskRoom } from './diskRoom';

class TooLongError extends Error {}

/** The contents of all files, each once, under its SHA-1; or what was made of them, likewise. */
export class BlobFolder {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  pathOf(sha: string): string {
    return path.join(this.folder, sha.slice(0, 2), sha);
  }

  get diskRoom(): number {
    return diskRoom(this.folder);
  }

  /** Whole, as far as the size tells; without one, not empty: a loss of power may cut off the newest files. */
  has(sha: string, size?: number): boolean {
    const there = statSync(this.pathOf(sha), { throwIfNoEntry: false });
    return there !== undefined && (size === undefined ? there.size > 0 : there.size === size);
  }

  text(sha: string): string {
    return readFileSync(this.pathOf(sha), 'utf8');
  }

  add(content: Uint8Array | string): string {
    const sha = createHash('sha1').update(content).digest('hex');
    if (!this.has(sha, Buffer.byteLength(content))) this.put(sha, content);
    return sha;
  }

  put(sha: string, content: Uint8Array | string): void {
    this.place(sha, draft => writeFileSync(draft, content));
  }

  /**
   * A content as it comes in, unless the account or the disk has no room for it. It lies in a draft, which the caller may
   * {@link keep} and has to remove.
   */
  async receive(
    bytes: AsyncIterable<Buffer>,
    room: number,
  ): Promise<{ draft: string; sha: string; size: number } | undefined> {
    const drafts = path.join(this.folder, 'drafts');
    mkdirSync(drafts, { recursive: true });
    const draft = path.join(drafts, randomUUID());
    const hash = createHash('sha1');
    let size = 0;
    const counted = async function* () {
      for await (const part of bytes) {
        size += part.length;
        if (size > room || part.length > diskRoom(drafts)) throw new TooLongError();
        hash.update(part);
        yield part;
      }
    };
    try {
      await pipeline(counted, createWriteStream(draft));
      return { draft, sha: hash.digest('hex'), size };
    } catch (error) {
      rmSync(draft, { force: true });
      if (!(error instanceof TooLongError)) throw error;
    }
  }

  /** The same file under the name of its content, if there is none yet. */
  keep(file: string, sha: string): void {
    const target = this.pathOf(sha);
    try {
      // Nearly always the content is new and its folder there: each look before would make small uploads slower.
      linkSync(file, target);
    } catch {
      if (this.has(sha, statSync(file).size)) return;
      mkdirSync(path.dirname(target), { recursive: true });
      rmSync(target, { force: true });
      linkSync(file, target);
    }
  }

  /** A copy of the file, from whatever disk. */
  copy(file: string, sha: string): void {
    this.place(sha, draft => copyFileSync(file, draft));
  }

  /** So many zero bytes, of which the disk keeps none. */
  addZeros(size: number, sha: string): void {
    this.place(sha, draft => {
      const file = openSync(draft, 'w');
      ftruncateSync(file, size);
      closeSync(file);
    });
  }

  remove(sha: string): void {
    rmSync(this.pathOf(sha), { force: true });
  }

  /** Removes every content that isn't wanted, and drafts that a killed cloud left. What else lies here stays. */
  keepOnly(wanted: Set<string>): void {
    for (const part of readdirSync(this.folder, { withFileTypes: true })) {
      if (!part.isDirectory()) continue;
      const folder = path.join(this.folder, part.name);
      for (const entry of readdirSync(folder, { withFileTypes: true })) {
        if (entry.isFile() && !wanted.has(entry.name)) rmSync(path.join(folder, entry.name));
      }
    }
  }

  /** A content is there whole or not at all. */
  private place(sha: string, write: (draft: string) => void): void {
    const target = this.pathOf(sha);
    const draft = `${target}.${randomUUID()}.tmp`;
    mkdirSync(path.dirname(target), { recursive: true });
    write(draft);
    renameSync(draft, target);
  }
}
