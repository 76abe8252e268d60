import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import { stageOfErrorCode } from '../model/errorCodes';
import type { DownloadCompletedEvent, DownloadFailedEvent } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import type { DownloadContexts } from './DownloadContexts';

export interface DownloadListeners {
  onDownloadCompleted(event: DownloadCompletedEvent): void;
  onDownloadFailed?(event: DownloadFailedEvent): void;
}

interface Needs {
  core: TransferCore;
  contexts: DownloadContexts;
  tracker: TransferAttemptTracker;
  listeners: DownloadListeners;
}

const log = createLogger('TransferService');

/** The host's reports, the answer to a start and the scheduler all see how a download ends. One of them tells it. */
export class DownloadReports {
  private readonly completed = new Set<string>();
  private readonly failed = new Set<string>();

  constructor(private readonly needs: Needs) {
    needs.core.follow({
      removed: taskIds => {
        for (const taskId of taskIds) this.forget(taskId);
      },
    });
  }

  /** Nothing for a download that goes on. */
  tellEnd(snapshot: TransferTaskSnapshot, stage = stageOfErrorCode(snapshot.errorCode)): void {
    const { id: taskId, name: fileName, totalBytes: fileSize, isDir, ttfbMs, ...about } = snapshot;
    const event = { taskId, fileName, fileSize, isDir, ttfbMs };
    if (about.status === 'completed') {
      const localFilePath = about.localFilePath ?? this.needs.contexts.localPaths.get(taskId);
      this.notifyDownloadCompletedOnce({ ...event, localFilePath });
    } else if (about.status === 'failed') {
      const { errorCode, errorReason, errorMessage, failure, failureDiag } = about;
      this.notifyDownloadFailedOnce({
        ...event,
        errorCode,
        errorReason,
        errorMessage: errorMessage ?? undefined,
        failure,
        stage,
        failureDiag,
      });
    }
  }

  notifyDownloadFailedOnce(event: DownloadFailedEvent): void {
    const { taskId, isDir, ...failure } = event;
    if (this.failed.has(taskId)) return;
    this.failed.add(taskId);
    const { tracker, listeners } = this.needs;
    if (!isDir) tracker.settleFailure(taskId, failure);
    this.tell('onDownloadFailed', () => listeners.onDownloadFailed?.(event));
  }

  /** The task is tried anew, so that its end may be told again, or gone. */
  forget(taskId: string): void {
    this.completed.delete(taskId);
    this.failed.delete(taskId);
  }

  dispose(): void {
    this.completed.clear();
    this.failed.clear();
  }

  private notifyDownloadCompletedOnce(event: DownloadCompletedEvent): void {
    const { taskId, fileName, fileSize, isDir, ttfbMs } = event;
    if (this.completed.has(taskId)) return;
    this.completed.add(taskId);
    const { tracker, listeners } = this.needs;
    if (!isDir) {
      const transferMode = fileSize === 0 ? 'empty_file' : undefined;
      tracker.settleSuccess(taskId, { fileName, fileSize, transferMode, ttfbMs });
    }
    // The other reports of this turn come first.
    setTimeout(() => this.tell('onDownloadCompleted', () => listeners.onDownloadCompleted(event)));
  }

  private tell(name: string, call: () => void): void {
    try {
      call();
    } catch (error) {
      log.error(`[TransferService] ${name} threw:`, error);
    }
  }
}
