import { type FileHandle, lstat, open, rm } from 'node:fs/promises';
import type { TargetCapture } from '../types';
import { FileWriter } from './FileWriter';
import type { Disk, Output } from './Output';
import type { Placed } from './placing';

interface Needs extends Disk {
  /** 0 while unknown. */
  size: number;
  folder: string;
  target: string;
  original?: TargetCapture;
  onError: (error: unknown) => void;
}

/** A file that can't be continued, written under a name of its own. */
export class PartOutput implements Output {
  readonly blockSize: number;
  readonly missing;
  private readonly writer: FileWriter;
  private length = 0;
  private placing?: Promise<Placed>;

  static async open(needs: Needs): Promise<PartOutput> {
    const name = needs.parts.name(needs.folder);
    const file = await open(name, 'wx');
    const { ino } = await file.stat({ bigint: true });
    return new PartOutput(needs, name, file, ino);
  }

  private constructor(
    private readonly needs: Needs,
    private readonly name: string,
    private readonly file: FileHandle,
    private readonly inode: bigint,
  ) {
    this.blockSize = needs.size || Number.POSITIVE_INFINITY;
    this.missing = [{ start: 0, end: this.blockSize }];
    const { backlog, onError } = needs;
    this.writer = new FileWriter({ file, backlog, onError, onWritten: () => {} });
  }

  write(position: number, bytes: Uint8Array): Promise<void> | undefined {
    if (!position) this.writer.forgetWaiting();
    this.length = position + bytes.length;
    return this.writer.write(position, bytes);
  }

  place(): Promise<Placed> {
    return (this.placing = this.finish());
  }

  async check(): Promise<void> {
    await lstat(this.name);
  }

  async close(): Promise<void> {
    const written = this.writer.close();
    const placed = await this.placing?.catch(() => undefined);
    if (placed) await this.needs.placer.takeBack(this.needs.target, placed);
    await written;
    await this.file.close();
    await rm(this.name, { force: true });
  }

  private async finish(): Promise<Placed> {
    await this.writer.settle();
    // A longer attempt may have gone before.
    await this.file.truncate(this.length);
    const { size, target, original, placer } = this.needs;
    // A package may be large.
    if (!size) await this.file.datasync();
    const placed = await placer.place({
      file: this.name,
      inode: this.inode,
      target,
      original,
      leftovers: [],
    });
    await this.file.close();
    return placed;
  }
}
