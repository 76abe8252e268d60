import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  rmSync,
  statSync,
  writevSync,
} from 'node:fs';
import path from 'node:path';
import type { Database, Statement } from 'better-sqlite3';
import { BlockHashes } from './BlockHashes';
import { letGo } from './letGo';
import { sha1Of } from './sha1Of';

const day = 24 * 60 * 60 * 1000;

/** Which file the blocks are of. Two uploads of one content by one account share them, unless one is for the safe box. */
export interface BlocksOf {
  uid: number;
  sha: string;
  size: number;
  /** The size of a block. */
  slice: number;
  in_safe_box?: 0 | 1;
}

interface Writer {
  /** What still comes is read and forgotten. */
  isLate: boolean;
}

/** Files that aren't whole yet, and which blocks of them are there. They stay for a day. */
export class BlockFolder {
  private readonly writers = new Map<string, Set<Writer>>();
  private readonly looks = new Map<string, Promise<boolean>>();
  /** They had the right content. */
  private readonly checked = new Set<string>();
  private readonly hashes = new BlockHashes();
  private readonly mark: Statement<[string, number]>;
  private readonly marked: Statement<[string], number>;
  private readonly unmark: Statement<[string]>;

  constructor(
    db: Database,
    private readonly folder: string,
  ) {
    mkdirSync(folder, { recursive: true });
    this.mark = db.prepare('INSERT OR IGNORE INTO kept_blocks (file, block) VALUES (?, ?)');
    this.marked = db
      .prepare<[string], number>('SELECT block FROM kept_blocks WHERE file = ? ORDER BY block')
      .pluck();
    this.unmark = db.prepare('DELETE FROM kept_blocks WHERE file = ?');
  }

  /** Answers the blocks that are there from before. */
  open(blocks: BlocksOf): number[] {
    const file = nameOf(blocks);
    closeSync(openSync(this.pathTo(file), 'a'));
    return this.marked.all(file);
  }

  /** Answers whether the block was as long as it should be. */
  async add(blocks: BlocksOf, block: number, bytes: AsyncIterable<Buffer>): Promise<boolean> {
    const file = nameOf(blocks);
    const start = block * blocks.slice;
    const end = Math.min(start + blocks.slice, blocks.size);
    // All blocks may be there already, or were given up.
    const isClosed = this.looks.has(file) || this.checked.has(file);
    const writer: Writer = { isLate: isClosed || !existsSync(this.pathTo(file)) };
    const writers = this.writers.get(file) ?? new Set();
    this.writers.set(file, writers.add(writer));
    if (!writer.isLate && blocks.size > blocks.slice) this.hashes.begin(this.pathTo(file), block);
    const data = writer.isLate ? undefined : openSync(this.pathTo(file), 'r+');
    try {
      let at = start;
      for await (const { parts, length } of gathered(bytes)) {
        if (at + length > end) return false;
        // At once: that takes a fraction of the time that the next write would wait for word from another thread. A disk
        // that gets full takes what still fits, and says nothing.
        if (data !== undefined && !writer.isLate && writevSync(data, parts, at) < length)
          throw new Error('The disk has no room for the block');
        at += length;
        letGo(parts);
      }
      if (at !== end) return false;
      if (writer.isLate) return true;
      this.mark.run(file, block);
      this.hashes.end(this.pathTo(file), block, blocks.slice);
      return true;
    } finally {
      if (data !== undefined) closeSync(data);
      writers.delete(writer);
      if (!writers.size) this.writers.delete(file);
    }
  }

  /** From now on nobody writes to the file, not even a connection that was thought dead. */
  isWhole(blocks: BlocksOf): Promise<boolean> {
    const file = nameOf(blocks);
    const look = async () => {
      this.stopWriters(file);
      // A block that was too short has left its bytes.
      const whole = this.pathTo(file);
      if (statSync(whole, { throwIfNoEntry: false })?.size !== blocks.size) return false;
      const known = await this.hashes.take(whole, Math.ceil(blocks.size / blocks.slice));
      const isRight = (known ?? (await sha1Of(whole))) === blocks.sha;
      if (isRight) this.checked.add(file);
      return isRight;
    };
    const running = this.looks.get(file) ?? look().finally(() => this.looks.delete(file));
    this.looks.set(file, running);
    return running;
  }

  pathOf(blocks: BlocksOf): string {
    return this.pathTo(nameOf(blocks));
  }

  drop(blocks: BlocksOf): void {
    const file = nameOf(blocks);
    this.stopWriters(file);
    this.remove(file);
  }

  dropOld(): void {
    for (const file of readdirSync(this.folder)) {
      const { mtimeMs, nlink } = statSync(this.pathTo(file));
      // A cloud that was killed may have left one that is in use as a content. Nobody may write to it any more.
      if (mtimeMs < Date.now() - day || nlink > 1) this.remove(file);
    }
  }

  /** The marks first: a cloud that is killed in between must not trust them. */
  private remove(file: string): void {
    this.checked.delete(file);
    this.hashes.forget(this.pathTo(file));
    this.unmark.run(file);
    rmSync(this.pathTo(file), { recursive: true, force: true });
  }

  private stopWriters(file: string): void {
    for (const writer of this.writers.get(file) ?? []) writer.isLate = true;
  }

  private pathTo(file: string): string {
    return path.join(this.folder, file);
  }
}

const nameOf = ({ uid, sha, size, slice, in_safe_box }: BlocksOf) =>
  `${uid}-${sha}-${size}-${slice}${in_safe_box ? '-safe' : ''}`;

/** Up to 1 MiB at a time: a write for each small piece would take three times as long. */
async function* gathered(bytes: AsyncIterable<Buffer>): AsyncGenerator<{ parts: Buffer[]; length: number }> {
  let [parts, length]: [Buffer[], number] = [[], 0];
  for await (const part of bytes) {
    parts.push(part);
    length += part.length;
    if (length < 1024 * 1024) continue;
    yield { parts, length };
    [parts, length] = [[], 0];
  }
  if (length) yield { parts, length };
}
