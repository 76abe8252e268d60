import type { TargetCapture } from '../types';
import type { Backlog } from './Backlog';
import type { Output } from './Output';
import type { PartFiles } from './PartFiles';
import type { Placer } from './Placer';
import type { Placed } from './placing';

/** A small file waits in memory until it is whole. */
export class MemoryOutput implements Output {
  readonly blockSize: number;
  readonly missing;
  private readonly pieces: Uint8Array[] = [];
  private placing?: Promise<Placed>;

  constructor(
    private readonly needs: {
      size: number;
      folder: string;
      target: string;
      original?: TargetCapture;
      backlog: Backlog;
      parts: PartFiles;
      placer: Placer;
    },
  ) {
    this.blockSize = needs.size;
    this.missing = [{ start: 0, end: needs.size }];
  }

  write(_position: number, bytes: Uint8Array): undefined {
    this.pieces.push(bytes);
  }

  place(): Promise<Placed> {
    return (this.placing = this.writeAndPlace());
  }

  async close(): Promise<void> {
    const placed = await this.placing?.catch(() => undefined);
    if (placed) await this.needs.placer.takeBack(this.needs.target, placed);
  }

  private async writeAndPlace(): Promise<Placed> {
    const { size, folder, target, original, backlog, parts, placer } = this.needs;
    void backlog.add(size);
    try {
      const file = await parts.create(folder);
      return await placer.write({ file, target, original, leftovers: [] }, this.pieces);
    } finally {
      backlog.remove(size);
    }
  }
}
