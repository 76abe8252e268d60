import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { emptyDownload } from '../model/emptyDownload';
import type { TransferCore } from '../service/TransferCore';

/** Tells the scheduler when a file that the host has begun is at its end, or paused. */
export class DownloadWaits {
  private readonly waiting = new Map<string, (end: TransferTaskSnapshot) => void>();
  /** A small file may be at its end before anyone waits. */
  private readonly early = new Map<string, TransferTaskSnapshot>();

  constructor(private readonly core: TransferCore) {}

  /** It may come before anyone waits. */
  takeTerminalFrame(frame: TransferTaskSnapshot): void {
    if (!this.answer(frame)) this.early.set(frame.id, frame);
  }

  hasEarlyTerminalFrame(taskId: string): boolean {
    return this.early.has(taskId);
  }

  forgetEarlyTerminalFrame(taskId: string): void {
    this.early.delete(taskId);
  }

  async awaitDownloadTerminal(taskId: string, start: TransferTaskSnapshot): Promise<TransferTaskSnapshot> {
    const { core } = this;
    const early = this.early.get(taskId);
    this.early.delete(taskId);
    if (early) return early;
    if (!core.progressHandlers.has(taskId)) return { ...start, status: 'canceled' };
    if (core.pausedTasks.has(taskId)) return { ...start, status: 'paused' };
    return new Promise(resolve => this.waiting.set(taskId, resolve));
  }

  settle(taskId: string, status: 'paused' | 'canceled'): void {
    this.early.delete(taskId);
    if (!this.waiting.has(taskId)) return;
    const row = this.core.rowOf(taskId, 'download');
    this.answer({ ...(row ?? emptyDownload(taskId, status)), status });
  }

  dispose(): void {
    for (const taskId of this.waiting.keys()) this.settle(taskId, 'canceled');
    this.early.clear();
  }

  private answer(end: TransferTaskSnapshot): boolean {
    const answer = this.waiting.get(end.id);
    this.waiting.delete(end.id);
    answer?.(end);
    return answer !== undefined;
  }
}
