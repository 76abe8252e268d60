import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { UploadCompletedEvent, UploadFailedEvent } from '../model/records';
import type { UploadReports as Contract, TransferParts } from '../parts';
import type { TransferMode } from '../tracking/records';
import { transferActions } from '../transferSlice';
import { isForSafeBox } from './uploadNames';

const log = createLogger('TransferService');

/** Tells each end of an upload once. */
export class UploadReports implements Contract {
  private readonly completed = new Set<string>();
  private readonly failed = new Set<string>();
  /** By the very snapshot that shows the end. */
  private readonly instant = new WeakMap<TransferTaskSnapshot, UploadCompletedEvent>();
  /** The folders of a batch that are still looked through. */
  private readonly expandingDirs = new Map<string, Set<string>>();

  constructor(private readonly parts: TransferParts) {}

  notifyUploadCompletedOnce(event: UploadCompletedEvent): void {
    const { taskId, fileName, fileSize, transferMode } = event;
    if (this.completed.has(taskId)) return;
    this.completed.add(taskId);
    const { tracker, intake, deps } = this.parts;
    tracker.settleSuccess(taskId, { fileName, fileSize, transferMode });
    const intent = intake.uploadContexts.get(taskId)?.input;
    const isSafeBox = event.isSafeBox ?? (intent && isForSafeBox(intent) ? true : undefined);
    setTimeout(() => this.call('onUploadCompleted', () => deps.onUploadCompleted?.({ ...event, isSafeBox })));
  }

  notifyUploadFailedOnce(event: UploadFailedEvent): void {
    const { taskId, stage = 'transfer', transferMode, pdirKey: _dir, ppdirKey: _parent, ...about } = event;
    if (this.failed.has(taskId)) return;
    this.failed.add(taskId);
    const { tracker, deps } = this.parts;
    tracker.settleFailure(taskId, {
      ...about,
      stage: stage === 'start' ? 'start_ipc' : stage,
      transferMode: (transferMode as TransferMode | undefined) ?? 'unknown',
    });
    this.call('onUploadFailed', () => deps.onUploadFailed?.(event));
  }

  noteInstantUpload(snapshot: TransferTaskSnapshot, event: UploadCompletedEvent): void {
    this.instant.set(snapshot, event);
  }

  completeInstantUpload(snapshot: TransferTaskSnapshot): boolean {
    const event = this.instant.get(snapshot);
    if (!event) return false;
    this.instant.delete(snapshot);
    const { core, perf } = this.parts;
    core.dispatch(transferActions.taskUpserted(snapshot));
    perf.count('upload', 'done');
    this.notifyUploadCompletedOnce(event);
    return true;
  }

  noteExpandingDir(batchId: string, folderTaskId: string): void {
    const folders = this.expandingDirs.get(batchId) ?? new Set();
    this.expandingDirs.set(batchId, folders.add(folderTaskId));
  }

  sealDirBatch(folderTaskId: string): void {
    const { tracker, scheduler } = this.parts;
    const batchId = tracker.getBatchIdForParent(folderTaskId);
    if (!batchId) return;
    const folders = this.expandingDirs.get(batchId);
    if (folders) {
      for (const id of [folderTaskId, ...(scheduler?.getDescendantTaskIds(folderTaskId) ?? [])])
        folders.delete(id);
      if (folders.size) return;
      this.expandingDirs.delete(batchId);
    }
    tracker.sealBatch(batchId);
    tracker.abandonEmptyBatch(batchId);
  }

  dispose(): void {
    this.completed.clear();
    this.failed.clear();
    this.expandingDirs.clear();
  }

  private call(name: string, tell: () => void): void {
    try {
      tell();
    } catch (error) {
      log.error(`[TransferService] ${name} threw:`, error);
    }
  }
}
