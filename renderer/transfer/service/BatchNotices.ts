import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { TaskTree } from '../download/TaskTree';
import { failureTextOf } from '../model/failures';
import type { TransferBatchNotice, TransferDirection } from '../model/records';
import type { UploadContexts } from '../upload/UploadContexts';
import { displayNameOf } from '../upload/uploadNames';
import type { CompletionFrames } from './CompletionFrames';
import type { RowFollower, TransferCore } from './TransferCore';

type Tell = (notice: TransferBatchNotice) => void;
export type BatchListeners = Record<`on${'Upload' | 'Download'}Batch${'Completed' | 'Failed'}`, Tell>;

interface Needs {
  core: TransferCore;
  frames: CompletionFrames;
  uploadContexts: UploadContexts;
  scheduled: TaskTree;
  listeners: BatchListeners;
}

const log = createLogger('TransferService');

interface Batch {
  /** Seen and not yet ended. */
  active: number;
  completed: number;
  failed: number;
  /** The folders that were chosen; nothing for a file that was chosen itself. */
  folders: Set<string | undefined>;
  /** The first tasks that ended so, named after the folder or file that was chosen. */
  firstCompleted?: TransferTaskSnapshot;
  firstFailed?: TransferTaskSnapshot;
}

const emptyBatch = (): Batch => ({ active: 0, completed: 0, failed: 0, folders: new Set() });

/** Tells once of all transfers that ended together: as soon as none of their direction is left. */
export class BatchNotices implements RowFollower {
  private readonly tasks = new Map<string, { direction: TransferDirection; isTerminal: boolean }>();
  private batches = { upload: emptyBatch(), download: emptyBatch() };
  private isDeferred = false;
  /** Tasks that no notice counts: whoever has begun them tells of them. */
  private readonly untold = new Set<string>();
  /** Nothing of the direction is left to do. */
  onEnd: (direction: TransferDirection) => void = () => {};

  constructor(private readonly needs: Needs) {
    needs.core.follow(this);
  }

  leaveOut(taskId: string): void {
    this.untold.add(taskId);
  }

  completed(snapshot: TransferTaskSnapshot): void {
    this.upserted([snapshot]);
  }

  upserted(snapshots: readonly TransferTaskSnapshot[]): void {
    const normal = snapshots.filter(({ kind }) => kind === 'normal');
    for (const snapshot of normal) this.count(snapshot);
    for (const direction of new Set(normal.map(task => task.direction))) this.maybeFire(direction);
  }

  removed(taskIds: readonly string[]): void {
    const changed = new Set<TransferDirection>();
    for (const id of taskIds) {
      const task = this.tasks.get(id);
      this.tasks.delete(id);
      this.untold.delete(id);
      if (!task || task.isTerminal) continue;
      this.countActive(task.direction, -1);
      changed.add(task.direction);
    }
    for (const direction of changed) this.maybeFire(direction);
  }

  restarted(taskIds: readonly string[]): void {
    for (const id of taskIds) {
      const task = this.tasks.get(id);
      if (!task?.isTerminal || task.direction !== 'download') continue;
      task.isTerminal = false;
      this.countActive('download', 1);
    }
  }

  maybeFire(direction: TransferDirection): void {
    const { active, completed, failed, folders, firstCompleted, firstFailed } = this.batches[direction];
    const isBusy = direction === 'download' && this.needs.scheduled.activeCount > 0;
    if (this.isDeferred || active > 0 || isBusy || (!completed && !failed)) return;
    this.batches[direction] = emptyBatch();
    this.onEnd(direction);
    const { frames } = this.needs;
    const isFolder = folders.size === 1 && !folders.has(undefined);
    const tell = direction === 'upload' ? 'Upload' : 'Download';
    if (firstCompleted) {
      frames.sweepDoneTasks(true);
      // The last of them has only just ended. Whoever is told finds it in the list with all its bytes.
      frames.showDeferred();
      const { name, localFilePath } = firstCompleted;
      const notice = {
        count: completed,
        fileName: name,
        localFilePath,
        ...(isFolder && { isFolder }),
        ...(failed && { failedCount: failed }),
      };
      this.call(`on${tell}BatchCompleted`, notice);
    } else if (firstFailed) {
      const { name } = firstFailed;
      const errorMessage = failureTextOf(firstFailed);
      const notice = {
        count: failed,
        fileName: name,
        ...(isFolder && { isFolder }),
        ...(errorMessage && { errorMessage }),
      };
      this.call(`on${tell}BatchFailed`, notice);
    }
  }

  /** Rows are replaced meanwhile, and no batch ends by it. */
  async defer<Result>(work: () => Promise<Result>): Promise<Result> {
    this.isDeferred = true;
    try {
      return await work();
    } finally {
      this.isDeferred = false;
    }
  }

  replaced(): void {
    this.reset();
  }

  reset(): void {
    this.isDeferred = false;
    this.tasks.clear();
    this.untold.clear();
    this.batches = { upload: emptyBatch(), download: emptyBatch() };
  }

  private count(snapshot: TransferTaskSnapshot): void {
    const { id, direction, status } = snapshot;
    const isTerminal = isTerminalTransferStatus(status);
    const task = this.tasks.get(id);
    if (!task) {
      this.tasks.set(id, { direction, isTerminal });
      if (isTerminal) this.countEnd(snapshot);
      else this.batches[direction].active++;
    } else if (isTerminal && !task.isTerminal) {
      task.isTerminal = true;
      this.countActive(direction, -1);
      this.countEnd(snapshot);
    }
  }

  private countActive(direction: TransferDirection, more: number): void {
    const batch = this.batches[direction];
    batch.active = Math.max(0, batch.active + more);
  }

  /** A folder counts as one, and what is in it as nothing. */
  private countEnd(snapshot: TransferTaskSnapshot): void {
    const { id, direction, status, parentId } = snapshot;
    if (status === 'canceled' || this.untold.has(id)) return;
    if (parentId || this.needs.scheduled.get(id)?.input.parentTaskId) return;
    const batch = this.batches[direction];
    const folder = this.chosenFolderOf(snapshot);
    const chosen = folder === undefined ? snapshot : { ...snapshot, name: folder };
    batch.folders.add(folder);
    if (status === 'failed') {
      batch.failed++;
      batch.firstFailed ??= chosen;
    } else {
      batch.completed++;
      batch.firstCompleted ??= chosen;
    }
  }

  /** Uploads have a row for each file alone. */
  private chosenFolderOf({ id, isDir, name }: TransferTaskSnapshot): string | undefined {
    if (isDir) return name;
    const { input, relDir } = this.needs.uploadContexts.get(id) ?? {};
    return relDir && input ? displayNameOf(input, relDir.split('/')[0]!) : undefined;
  }

  private call(name: keyof BatchListeners, notice: TransferBatchNotice): void {
    try {
      this.needs.listeners[name](notice);
    } catch (error) {
      log.error(`[TransferService] ${name} threw:`, error);
    }
  }
}
