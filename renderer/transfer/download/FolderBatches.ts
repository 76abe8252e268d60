import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import type { TaskTree } from './TaskTree';

/** Until all folders of a batch have been listed, nobody knows how many files it has. */
export class FolderBatches {
  /** The folders of a batch that are still listed. */
  private readonly open = new Map<string, Set<string>>();

  constructor(
    private readonly tracker: TransferAttemptTracker,
    private readonly scheduled: TaskTree,
  ) {}

  note(batchId: string, folderTaskId: string): void {
    const folders = this.open.get(batchId) ?? new Set();
    this.open.set(batchId, folders.add(folderTaskId));
  }

  /** No more files are found in the folder. */
  seal(folderTaskId: string): void {
    const { tracker, open } = this;
    const batchId = tracker.getBatchIdForParent(folderTaskId);
    if (!batchId) return;
    const folders = open.get(batchId);
    if (folders) {
      folders.delete(folderTaskId);
      for (const { input } of this.scheduled.below(folderTaskId)) folders.delete(input.taskId);
      if (folders.size) return;
      open.delete(batchId);
    }
    tracker.sealBatch(batchId);
    tracker.abandonEmptyBatch(batchId);
  }

  clear(): void {
    this.open.clear();
  }
}
