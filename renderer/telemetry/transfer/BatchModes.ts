import type { TelemetryBatchMode } from '../../../common/telemetry/events';

interface Batch {
  mode: TelemetryBatchMode;
  /** Journeys that the service refuses at the moment: a task that is tried again may get another id. */
  blocked: Set<string>;
  categories: Map<string, number>;
  codes: Map<string, number>;
}

interface Needs {
  /** The batch is too large from now on for its journeys to be told one by one. */
  onOutgrown(batchId: string): void;
}

const bulkAbove = 50;
const aggregateAbove = 2000;
const mostAnHour = 6000;
const hourMs = 60 * 60 * 1000;
const mostBatches = 500;
const order: TelemetryBatchMode[] = ['full', 'bulk', 'aggregate'];

/**
 * How much is told of a batch: every attempt of a small one, the failures of a large one, and of a huge one its end
 * alone. A batch never goes back to telling more.
 */
export class BatchModes {
  private readonly batches = new Map<string, Batch>();
  /** When the last events were told, as many as an hour may have; the oldest is replaced next. */
  private times: number[] = [];
  private next = 0;
  overflowBatches = 0;

  constructor(private readonly needs: Needs) {}

  countEvent(): void {
    this.times[this.next] = Date.now();
    this.next = (this.next + 1) % mostAnHour;
  }

  modeOf(batchId: string, size: number): TelemetryBatchMode {
    return this.resolve(batchId, size).mode;
  }

  resolve(batchId: string, size: number): Batch {
    const mode = this.pick(size);
    const known = this.batches.get(batchId);
    if (!known) {
      if (this.batches.size >= mostBatches) this.batches.delete(this.batches.keys().next().value!);
      const batch = { mode, blocked: new Set<string>(), categories: new Map(), codes: new Map() };
      this.batches.set(batchId, batch);
      if (mode !== 'full') this.overflowBatches++;
      return batch;
    }
    if (order.indexOf(mode) > order.indexOf(known.mode)) {
      if (known.mode === 'full') this.needs.onOutgrown(batchId);
      known.mode = mode;
      this.overflowBatches++;
    }
    return known;
  }

  end(batchId: string): void {
    this.batches.delete(batchId);
  }

  clear(): void {
    this.batches.clear();
  }

  private pick(size: number): TelemetryBatchMode {
    const oldest = this.times[this.next];
    const isExhausted = oldest !== undefined && Date.now() - oldest < hourMs;
    if (isExhausted || size > aggregateAbove) return 'aggregate';
    return size > bulkAbove ? 'bulk' : 'full';
  }
}
