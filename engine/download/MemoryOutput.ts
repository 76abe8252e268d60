import type { Disk, Output } from './Output';
import type { Placed } from './placing';
import type { Range } from './ranges';

/** A small file waits in memory until it is whole. */
export class MemoryOutput implements Output {
  readonly missing: Range[];
  private readonly pieces: Uint8Array[] = [];
  private placing?: Promise<Placed>;

  constructor(
    private readonly disk: Disk,
    private readonly folder: string,
    private readonly target: string,
    readonly blockSize: number,
  ) {
    this.missing = [{ start: 0, end: blockSize }];
  }

  write(_position: number, bytes: Uint8Array): undefined {
    this.pieces.push(bytes);
  }

  place(): Promise<Placed> {
    const { backlog, parts, placer } = this.disk;
    backlog.add(this.blockSize);
    this.placing = placer.write(parts.name(this.folder), this.target, this.pieces);
    const forget = () => backlog.remove(this.blockSize);
    this.placing.then(forget, forget);
    return this.placing;
  }

  async close(): Promise<void> {
    const placed = await this.placing?.catch(() => undefined);
    if (placed) await this.disk.placer.takeBack(this.target, placed);
  }
}
