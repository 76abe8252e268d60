import type { RetryInheritance, TransferScene } from '../../../common/transferAttempts';
import type { DownloadStartInput } from '../../../common/transferInputs';
import type { DownloadTaskInput, RestoredDownload } from '../model/records';

/** Where the next run finds them. */
export interface StoredDownloads {
  setDownloadContext(taskId: string, input: DownloadStartInput): void;
  removeDownloadContext(taskId: string): void;
  setDownloadPending(taskId: string, input: DownloadTaskInput): void;
  removeDownloadPending(taskId: string): void;
}

/** What is known of each download beside its row, by the task's id. */
export class DownloadContexts {
  /** The last start of each on the host. */
  readonly starts = new Map<string, DownloadStartInput>();
  /** What the scheduler was given. */
  readonly pending = new Map<string, DownloadTaskInput>();
  /** Left by an earlier run. */
  readonly restored = new Map<string, RestoredDownload>();
  readonly localPaths = new Map<string, string>();
  /** Cut off by the last quit. */
  readonly cutOff = new Set<string>();
  /** Pauses that the host hasn't answered yet. Whoever goes on with a task removes its pause, and rules over the row. */
  readonly pauses = new Map<string, symbol>();
  /** For the next attempt at the task. */
  readonly inheritances = new Map<string, RetryInheritance>();
  /** Batches of tasks that were asked for together and aren't with the scheduler yet. */
  readonly batches = new Map<string, { batchId: string; scene: TransferScene; batchSize: number }>();

  constructor(private readonly stored: StoredDownloads) {}

  keepStart(taskId: string, input: DownloadStartInput): void {
    this.starts.set(taskId, input);
    this.stored.setDownloadContext(taskId, input);
  }

  keepPending(taskId: string, input: DownloadTaskInput): void {
    this.pending.set(taskId, input);
    this.stored.setDownloadPending(taskId, input);
  }

  /** The task has no use any more for what the scheduler was given. */
  forgetPending(taskId: string): void {
    this.pending.delete(taskId);
    this.stored.removeDownloadPending(taskId);
  }

  /** The task is gone from the list. */
  forget(taskId: string): void {
    this.pauses.delete(taskId);
    this.starts.delete(taskId);
    this.restored.delete(taskId);
    this.stored.removeDownloadContext(taskId);
    this.forgetPending(taskId);
  }

  /** The stored ones stay. */
  clear(): void {
    const { starts, pending, restored, localPaths, cutOff, pauses, batches } = this;
    for (const kept of [starts, pending, restored, localPaths, cutOff, pauses, batches]) kept.clear();
  }
}
