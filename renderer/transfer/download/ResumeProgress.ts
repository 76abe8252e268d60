import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { isStoppedStatus } from '../model/selectors';
import type { TransferCore } from '../service/TransferCore';

type Progress = Pick<TransferTaskSnapshot, 'loadedBytes' | 'totalBytes'>;

/**
 * A resumed download begins at its last finished block, which lies a little behind what was shown; a folder even begins
 * with nothing, until all that is in it has been found again. Their bars wait instead of falling back.
 */
export class ResumeProgress {
  private readonly floors = new Map<string, Progress>();

  constructor(private readonly core: TransferCore) {}

  /** Of all paused downloads, or of these. */
  remember(taskIds?: readonly string[]): void {
    const wanted = taskIds && new Set(taskIds);
    for (const row of this.core.getTransferStateView().downloads) {
      const { id, status, loadedBytes, totalBytes } = row;
      if (status !== 'paused' || loadedBytes <= 0 || loadedBytes >= totalBytes) continue;
      if ((wanted && !wanted.has(id)) || loadedBytes < (this.floors.get(id)?.loadedBytes ?? 0)) continue;
      this.floors.set(id, { loadedBytes, totalBytes });
    }
  }

  forget(taskId: string): void {
    this.floors.delete(taskId);
  }

  clear(): void {
    this.floors.clear();
  }

  /** A download that is further behind than `tolerance` has really begun anew. */
  hold(snapshot: TransferTaskSnapshot, tolerance = Number.POSITIVE_INFINITY): TransferTaskSnapshot {
    const { id, direction, status, loadedBytes } = snapshot;
    const floor = this.floors.get(id);
    if (floor === undefined || direction !== 'download' || loadedBytes === floor.loadedBytes) return snapshot;
    const missing = floor.loadedBytes - loadedBytes;
    const isOver =
      status !== 'paused' && (isStoppedStatus(status) || (status === 'running' && missing > tolerance));
    if (missing < 0 || isOver) {
      this.floors.delete(id);
      return snapshot;
    }
    return { ...snapshot, ...floor, totalBytes: Math.max(snapshot.totalBytes, floor.totalBytes) };
  }
}
