import { lstat, open, rm } from 'node:fs/promises';
import type { TargetCapture } from '../types';
import { CheckpointTable } from './CheckpointTable';
import { type CheckpointNames, checkpointNames } from './checkpointFormat';
import { type ClaimedFile, claimFile } from './claimFile';
import { FileWriter } from './FileWriter';
import type { Disk, Output } from './Output';
import type { Placed } from './placing';
import { ReadAlong } from './ReadAlong';
import type { Range } from './ranges';

interface Needs extends Disk {
  size: number;
  blockSize: number;
  target: string;
  original?: TargetCapture;
  onError: (error: unknown) => void;
}

/** A file of several blocks. What is written of it can be continued, also after the death of the process. */
export class CheckpointOutput implements Output {
  readonly blockSize: number;
  readonly missing: Range[] = [];
  private readonly names;
  private readonly writer: FileWriter;
  /** Of each block, the bytes that aren't on the disk yet. */
  private readonly left: number[] = [];
  private blocksLeft = 0;
  private unsynced = 0;
  private readonly readAlong: ReadAlong;
  /** Blocks from the beginning without a gap. */
  private inRow = 0;
  private placing?: Promise<Placed>;

  /** Fails with EBUSY while another engine writes the same file. */
  static async open(needs: Needs): Promise<CheckpointOutput> {
    const names = checkpointNames(needs.target);
    const data = await claimFile(names.data);
    try {
      const about = { ...needs, dataBytes: data.bytes };
      let table = await CheckpointTable.reopen(names, about);
      if (!table) {
        await data.handle.truncate();
        table = await CheckpointTable.create(names, about);
      }
      return new CheckpointOutput(needs, data, table);
    } catch (error) {
      if (!data.bytes) await removeAll(names);
      await data.release();
      throw error;
    }
  }

  private constructor(
    private readonly needs: Needs,
    private readonly data: ClaimedFile,
    private readonly table: CheckpointTable,
  ) {
    const { size, blockSize, target, backlog, threads, onError } = needs;
    this.names = checkpointNames(target);
    this.blockSize = blockSize;
    for (let start = 0; start < size; start += blockSize)
      this.addBlock(start, Math.min(start + blockSize, size));
    this.writer = new FileWriter({
      file: data.handle,
      backlog,
      onError,
      onWritten: (position, bytes) => this.onWritten(position, bytes),
    });
    this.readAlong = new ReadAlong(threads, data.handle);
    this.tellReader();
  }

  write(position: number, bytes: Uint8Array): Promise<void> | undefined {
    return this.writer.write(position, bytes);
  }

  place(): Promise<Placed> {
    return (this.placing = this.finish());
  }

  async check(): Promise<void> {
    await lstat(this.names.data);
  }

  async close(): Promise<void> {
    // What has arrived need not be loaded again.
    if (!this.placing) await this.writer.settle().catch(() => {}); // told by onError
    const written = this.writer.close();
    await this.readAlong.stop();
    const placed = await this.placing?.catch(() => undefined);
    if (placed) return void (await this.needs.placer.takeBack(this.needs.target, placed));
    await written;
    await this.table.close();
    await this.removeUseless();
    await this.data.release();
  }

  private async finish(): Promise<Placed> {
    await this.writer.settle();
    const { target, original, placer } = this.needs;
    const { data, header, table } = this.names;
    const content = await this.readAlong.finish();
    // What is called done outlives a power cut. Of small files that would cost more than loading them again.
    await this.data.handle.datasync();
    // Network drives get the last bytes when anybody closes the file, which may take long.
    await (await open(data, 'r+')).close();
    // Fails after a stop: the checkpoint stays.
    await this.writer.settle();
    const placed = await placer.place({
      file: data,
      inode: this.data.inode,
      target,
      original,
      leftovers: [header, table],
    });
    await this.table.close();
    await this.data.release();
    return { ...placed, content };
  }

  /** Without a finished block, or without the data, the files would only be in the way. */
  private async removeUseless(): Promise<void> {
    const found = await lstat(this.names.data, { bigint: true }).catch(() => undefined);
    const isEmpty = found?.ino === this.data.inode && this.blocksLeft === this.left.length;
    if (!found || isEmpty) await removeAll(this.names);
  }

  private addBlock(start: number, end: number): void {
    const isDone = this.table.isDone(this.left.length);
    this.left.push(isDone ? 0 : end - start);
    if (isDone) return;
    this.blocksLeft++;
    const before = this.missing.at(-1);
    if (before?.end === start) before.end = end;
    else this.missing.push({ start, end });
  }

  private onWritten(position: number, bytes: number): void {
    this.unsynced += bytes;
    if (this.needs.earlySync.begin(this.names.data, this.unsynced)) this.unsynced = 0;
    for (let start = position; start < position + bytes; ) {
      const block = Math.floor(start / this.blockSize);
      const end = Math.min(position + bytes, (block + 1) * this.blockSize);
      this.left[block]! -= end - start;
      start = end;
      // A table that tells of the last block, too, would be that of a file that is whole and yet not at its target.
      if (!this.left[block] && --this.blocksLeft) this.table.markDone(block);
    }
    if (!this.left[this.inRow]) this.tellReader();
  }

  private tellReader(): void {
    while (this.left[this.inRow] === 0) this.inRow++;
    this.readAlong.reach(Math.min(this.inRow * this.blockSize, this.needs.size));
  }
}

/** The data goes last: the other two say nothing without it. */
async function removeAll({ data, table, header }: CheckpointNames): Promise<void> {
  for (const name of [header, table, data]) await rm(name, { force: true });
}
