import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { isStoppedStatus } from '../model/selectors';
import type { ResumeProgress as Contract, TransferParts } from './parts';

/**
 * A resumed download begins at its last finished block, which lies a little behind what was shown. Its bar waits there
 * instead of falling back.
 */
export class ResumeProgress implements Contract {
  private readonly floors = new Map<string, number>();

  constructor(private readonly parts: TransferParts) {}

  remember(taskIds?: readonly string[]): void {
    const wanted = taskIds && new Set(taskIds);
    for (const { id, status, isDir, loadedBytes, totalBytes } of this.parts.core.getTransferStateView()
      ?.downloads ?? []) {
      if (status !== 'paused' || isDir || loadedBytes <= 0 || loadedBytes >= totalBytes) continue;
      if (!wanted || wanted.has(id)) this.floors.set(id, Math.max(loadedBytes, this.floors.get(id) ?? 0));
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
    if (floor === undefined || direction !== 'download' || loadedBytes === floor) return snapshot;
    const isBehind = loadedBytes < floor;
    if (status === 'paused' && isBehind) return { ...snapshot, loadedBytes: floor };
    if (isStoppedStatus(status) || !isBehind || (status === 'running' && floor - loadedBytes > tolerance)) {
      this.floors.delete(id);
      return snapshot;
    }
    return { ...snapshot, loadedBytes: floor };
  }
}
