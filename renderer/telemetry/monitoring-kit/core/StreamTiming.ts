import type { Fields } from '../../../../common/isRecord';
import { parseSseChunk } from './answers';
import { computeFluency } from './timing';

/** How the pieces of an event stream come. */
export class StreamTiming {
  private readonly intervals: number[] = [];
  private readonly connectedAt = performance.now();
  private last = this.connectedAt;
  private firstChunkTime = 0;
  private hasFirst = false;
  private size = 0;

  constructor(
    private readonly startedAt: number,
    private readonly isFirst: unknown,
  ) {}

  add(piece: string, bytes = piece.length): void {
    const now = performance.now();
    if (!this.hasFirst) {
      const { isFirst } = this;
      this.hasFirst = typeof isFirst !== 'function' || isFirst(parseSseChunk(piece)) === true;
      if (this.hasFirst) this.firstChunkTime = now - this.startedAt;
    }
    this.intervals.push(now - this.last);
    this.last = now;
    this.size += bytes;
  }

  fields(): Fields {
    const now = performance.now();
    return {
      dataDuration: now - this.connectedAt,
      dataChunkCount: this.intervals.length,
      firstChunkTime: this.firstChunkTime,
      totalDuration: now - this.startedAt,
      totalDataSize: this.size,
      connectTime: this.connectedAt - this.startedAt,
      ...computeFluency(this.intervals),
    };
  }
}
