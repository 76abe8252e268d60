import type { TransferBatchSettled, TransferScene } from '../../../common/transferAttempts';
import type { TransferDirection } from '../model/records';

const mostBatches = 500;

export interface AttemptBatch extends Omit<TransferBatchSettled, 'batchSize'> {
  expectedSize: number;
  /** No more attempts will be added. */
  sealed: boolean;
  settledTaskIds: Set<string>;
}

/** What was asked for together, until all of it has ended. */
export class AttemptBatches {
  private readonly batches = new Map<string, AttemptBatch>();

  constructor(private readonly onSettled: (batch: TransferBatchSettled) => void) {}

  get(batchId: string | undefined): AttemptBatch | undefined {
    return batchId === undefined ? undefined : this.batches.get(batchId);
  }

  ensure(
    batchId: string,
    direction: TransferDirection,
    scene: TransferScene,
    expectedSize: number,
  ): AttemptBatch {
    const known = this.batches.get(batchId);
    if (known) {
      known.expectedSize = Math.max(known.expectedSize, expectedSize);
      return known;
    }
    // Some never end; the oldest of them go.
    const [oldest] = this.batches.keys();
    if (this.batches.size >= mostBatches && oldest !== undefined) this.batches.delete(oldest);
    const batch: AttemptBatch = {
      batchId,
      direction,
      scene,
      expectedSize: Math.max(0, expectedSize),
      sealed: false,
      startedCount: 0,
      successCount: 0,
      failedCount: 0,
      cancelledCount: 0,
      bytesTotal: 0,
      durationsMs: [],
      settledTaskIds: new Set(),
    };
    this.batches.set(batchId, batch);
    return batch;
  }

  seal(batchId: string, expectedSize?: number): void {
    const batch = this.batches.get(batchId);
    if (!batch) return;
    if (expectedSize !== undefined) batch.expectedSize = Math.max(batch.startedCount, expectedSize);
    batch.sealed = true;
    this.settle(batch);
  }

  abandonEmpty(batchId: string): void {
    if (this.batches.get(batchId)?.startedCount === 0) this.batches.delete(batchId);
  }

  /** The task has another try after all. */
  reopen(batch: AttemptBatch, taskId: string): void {
    if (batch.settledTaskIds.delete(taskId) && batch.failedCount > 0) batch.failedCount--;
  }

  /** A task counts once. */
  count(batchId: string, taskId: string, add: (batch: AttemptBatch) => void): void {
    const batch = this.batches.get(batchId);
    if (!batch || batch.settledTaskIds.has(taskId)) return;
    batch.settledTaskIds.add(taskId);
    add(batch);
    this.settle(batch);
  }

  delete(batchId: string): void {
    this.batches.delete(batchId);
  }

  clear(): void {
    this.batches.clear();
  }

  private settle(batch: AttemptBatch): void {
    const { expectedSize, sealed, settledTaskIds, ...told } = batch;
    if (!sealed || expectedSize === 0 || settledTaskIds.size < expectedSize) return;
    this.batches.delete(batch.batchId);
    this.onSettled({ ...told, batchSize: expectedSize });
  }
}
