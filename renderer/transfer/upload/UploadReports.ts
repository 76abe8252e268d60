import type { TransferMode } from '../../../common/transferAttempts';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import type { UploadCompletedEvent, UploadFailedEvent } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import { albumOf, type UploadContexts } from './UploadContexts';
import { isForSafeBox } from './uploadNames';

export interface UploadListeners {
  onUploadCompleted(event: UploadCompletedEvent): void;
  onUploadFailed(event: UploadFailedEvent): void;
}

interface Needs {
  core: TransferCore;
  contexts: UploadContexts;
  tracker: TransferAttemptTracker;
  perf: TransferPerfReporter;
  listeners: UploadListeners;
}

const log = createLogger('TransferService');

/** Tells each end of an upload once. */
export class UploadReports {
  private readonly completed = new Set<string>();
  private readonly failed = new Set<string>();
  /** Ends of uploads that sent nothing. Each is reported once the store gets its snapshot, which is the key here. */
  private readonly instant = new WeakMap<TransferTaskSnapshot, UploadCompletedEvent>();

  constructor(private readonly needs: Needs) {
    needs.core.follow({
      removed: taskIds => {
        for (const taskId of taskIds) {
          this.completed.delete(taskId);
          this.failed.delete(taskId);
        }
      },
    });
  }

  /** Perhaps its row doesn't show it yet. */
  hasCompleted(taskId: string): boolean {
    return this.completed.has(taskId);
  }

  notifyUploadCompletedOnce(event: UploadCompletedEvent): void {
    const { taskId, fileName, fileSize, transferMode } = event;
    if (this.completed.has(taskId)) return;
    this.completed.add(taskId);
    const { tracker, contexts, listeners } = this.needs;
    tracker.settleSuccess(taskId, { fileName, fileSize, transferMode });
    const context = contexts.get(taskId);
    const isSafeBox = event.isSafeBox ?? (context && isForSafeBox(context.input) ? true : undefined);
    const albumId = context && albumOf(context);
    setTimeout(() =>
      this.call('onUploadCompleted', () => listeners.onUploadCompleted({ ...event, isSafeBox, albumId })),
    );
  }

  notifyUploadFailedOnce(event: UploadFailedEvent): void {
    const { taskId, stage = 'transfer', transferMode, pdirKey: _dir, ppdirKey: _parent, ...about } = event;
    if (this.failed.has(taskId)) return;
    this.failed.add(taskId);
    const { tracker, listeners } = this.needs;
    tracker.settleFailure(taskId, {
      ...about,
      stage: stage === 'start' ? 'start_ipc' : stage,
      transferMode: (transferMode as TransferMode | undefined) ?? 'unknown',
    });
    this.call('onUploadFailed', () => listeners.onUploadFailed(event));
  }

  /** The snapshot will end an upload that sent nothing. */
  noteInstantUpload(snapshot: TransferTaskSnapshot, event: UploadCompletedEvent): void {
    this.instant.set(snapshot, event);
  }

  /** True when the snapshot is that of an instant upload, which is then shown and reported. */
  completeInstantUpload(snapshot: TransferTaskSnapshot): boolean {
    const event = this.instant.get(snapshot);
    if (!event) return false;
    this.instant.delete(snapshot);
    const { core, perf } = this.needs;
    core.dispatch(transferActions.taskUpserted(snapshot));
    perf.count('upload', 'done');
    this.notifyUploadCompletedOnce(event);
    return true;
  }

  dispose(): void {
    this.completed.clear();
    this.failed.clear();
  }

  private call(name: string, tell: () => void): void {
    try {
      tell();
    } catch (error) {
      log.error(`[TransferService] ${name} threw:`, error);
    }
  }
}
