import { createHash, randomUUID } from 'node:crypto';
import {
  closeSync,
  createReadStream,
  createWriteStream,
  existsSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';

const atOnce = 1024 * 1024;

/** The contents of all files, each once, under its SHA-1. */
export class BlobFolder {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  pathOf(sha: string): string {
    return path.join(this.folder, sha.slice(0, 2), sha);
  }

  has(sha: string): boolean {
    return existsSync(this.pathOf(sha));
  }

  text(sha: string): string {
    return readFileSync(this.pathOf(sha), 'utf8');
  }

  add(content: Uint8Array | string): string {
    const sha = createHash('sha1').update(content).digest('hex');
    this.place(sha, draft => writeFileSync(draft, content));
    return sha;
  }

  /** Makes one content of several files, unless one is missing or they aren't what was expected. */
  async join(files: string[], expected: string): Promise<boolean> {
    const draft = this.draftOf(expected);
    const hash = createHash('sha1');
    async function* bytes() {
      for (const file of files) {
        for await (const part of createReadStream(file, { highWaterMark: atOnce })) {
          hash.update(part);
          yield part;
        }
      }
    }
    try {
      await pipeline(bytes, createWriteStream(draft, { highWaterMark: 4 * atOnce }));
      if (hash.digest('hex') !== expected) return false;
      renameSync(draft, this.pathOf(expected));
      return true;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false;
      throw error;
    } finally {
      rmSync(draft, { force: true });
    }
  }

  /** So many zero bytes, of which the disk keeps none. */
  addZeros(size: number, sha: string): void {
    this.place(sha, draft => {
      const file = openSync(draft, 'w');
      ftruncateSync(file, size);
      closeSync(file);
    });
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
    if (this.has(sha)) return;
    const draft = this.draftOf(sha);
    write(draft);
    renameSync(draft, this.pathOf(sha));
  }

  private draftOf(sha: string): string {
    const target = this.pathOf(sha);
    mkdirSync(path.dirname(target), { recursive: true });
    return `${target}.${randomUUID()}.tmp`;
  }
}
