import { randomUUID } from 'node:crypto';
import { createWriteStream, existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';

const day = 24 * 60 * 60 * 1000;

/** Which file the blocks are of. Two uploads of one content by one account share them. */
export interface BlocksOf {
  uid: number;
  sha: string;
  size: number;
  /** The size of a block. */
  slice: number;
}

/** The blocks of files that aren't whole yet, a file each. They stay for a day. */
export class BlockFolder {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true });
  }

  /** Answers the blocks that are there from before. */
  open(file: BlocksOf): number[] {
    const folder = this.folderOf(file);
    mkdirSync(folder, { recursive: true });
    return readdirSync(folder)
      .map(Number)
      .sort((a, b) => a - b);
  }

  /** A block is there whole or not at all. Answers whether it was as long as it should be. */
  async add(file: BlocksOf, block: number, bytes: AsyncIterable<Buffer>): Promise<boolean> {
    const draft = path.join(this.folder, `${randomUUID()}.tmp`);
    try {
      await pipeline(bytes, createWriteStream(draft, { highWaterMark: 1024 * 1024 }));
      if (statSync(draft).size !== Math.min(file.slice, file.size - block * file.slice)) return false;
      // Without its folder it comes too late: the file is whole, or was given up.
      if (existsSync(this.folderOf(file))) renameSync(draft, this.pathOf(file, block));
      return true;
    } finally {
      rmSync(draft, { force: true });
    }
  }

  pathsOf(file: BlocksOf): string[] {
    return Array.from({ length: Math.ceil(file.size / file.slice) }, (_, block) => this.pathOf(file, block));
  }

  drop(file: BlocksOf): void {
    rmSync(this.folderOf(file), { recursive: true, force: true });
  }

  dropOld(): void {
    for (const name of readdirSync(this.folder)) {
      const entry = path.join(this.folder, name);
      const isOld = statSync(entry).mtimeMs < Date.now() - day;
      if (isOld || name.endsWith('.tmp')) rmSync(entry, { recursive: true });
    }
  }

  private folderOf({ uid, sha, size, slice }: BlocksOf): string {
    return path.join(this.folder, `${uid}-${sha}-${size}-${slice}`);
  }

  private pathOf(file: BlocksOf, block: number): string {
    return path.join(this.folderOf(file), String(block));
  }
}
