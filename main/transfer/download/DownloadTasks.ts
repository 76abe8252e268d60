/*
 * Keeps the records of running downloads, to be found by file, by native task id and by target
 * path, and passes events to their callbacks. Progress goes through a throttle and reaches
 * `deliver` in batches, where the measured speed replaces the engine's. `finish` sends out waiting
 * progress, takes the record away and then tells the final event. A record's `targetPath` may
 * change only through `move`, since the index by path is built from it.
 */
import { createMainLogger } from '../../log/logger';
import { ProgressThrottle } from '../ProgressThrottle';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import type { DownloadRecord } from './DownloadRecord';
import { DownloadSpeeds } from './DownloadSpeeds';
import { pathComparisonKey } from './pathComparisonKey';

const log = createMainLogger('download-service');
const progressIntervalMs = 250;

type Progress = Extract<TransferEngineEvent, { type: 'process' }>['data'];

/** Every download from its creation to its end, and the only place where its owner hears of it. */
export class DownloadTasks {
  readonly speeds = new DownloadSpeeds();
  private readonly records = new Map<string, DownloadRecord>();
  private readonly byNativeId = new Map<number, DownloadRecord>();
  private readonly byTarget = new Map<string, DownloadRecord[]>();
  private readonly progress = new ProgressThrottle<{ record: DownloadRecord; data: Progress }>(
    progressIntervalMs,
    frames => this.deliver(frames),
  );

  all(): DownloadRecord[] {
    return [...this.records.values()];
  }

  get(fileId: string): DownloadRecord | undefined {
    return this.records.get(fileId);
  }

  ofNative(taskId: number): DownloadRecord | undefined {
    return this.byNativeId.get(taskId);
  }

  /** False once the task has ended or another one has taken its place. */
  isCurrent(record: DownloadRecord): boolean {
    // Compares the object and not the id, because a new task for the same file has the same
    // `fileId`.
    return this.records.get(record.fileId) === record;
  }

  /** Those that write there. */
  at(targetPath: string): readonly DownloadRecord[] {
    return this.byTarget.get(pathComparisonKey(targetPath)) ?? [];
  }

  add(record: DownloadRecord): void {
    this.forget(record.fileId);
    this.records.set(record.fileId, record);
    // Makes a new array, so a list that `at` has handed out before doesn't change under its
    // reader.
    this.byTarget.set(pathComparisonKey(record.targetPath), [...this.at(record.targetPath), record]);
  }

  move(record: DownloadRecord, targetPath: string): void {
    // Has to come before the new path is set: `forget` finds the index entry by the record's
    // present path, and the old one would stay behind.
    this.forget(record.fileId);
    record.targetPath = targetPath;
    this.add(record);
  }

  remove({ fileId }: DownloadRecord): void {
    this.forget(fileId);
    this.dropProgress(fileId);
  }

  bindNative(record: DownloadRecord, taskId: number): void {
    record.nativeTaskId = taskId;
    this.byNativeId.set(taskId, record);
  }

  unbindNative(record: DownloadRecord): void {
    if (record.nativeTaskId !== undefined) this.byNativeId.delete(record.nativeTaskId);
    record.nativeTaskId = undefined;
  }

  report(record: DownloadRecord, data: Progress): void {
    this.progress.push(record.fileId, { record, data });
  }

  /** Of what has been measured and not told yet. */
  dropProgress(fileId: string): void {
    this.progress.delete(fileId);
    this.speeds.clear(fileId);
  }

  /** Tells the one event that ends a task. What came before it is told first. */
  finish(record: DownloadRecord, event: Exclude<TransferEngineEvent, { type: 'process' }>): void {
    const isWanted = () => this.isCurrent(record) && !record.paused;
    if (!isWanted()) return;
    record.watchdog?.dispose();
    record.watchdog = undefined;
    // Must run while the record is still listed, as `deliver` skips records that aren't current.
    this.progress.flush();
    if (!isWanted()) return; // whoever heard of the progress has stopped it
    this.unbindNative(record);
    // The record goes before its owner is told, so that a callback can add the same file again
    // without the new task being removed here.
    this.remove(record);
    if (event.type === 'fail') log.error(`[download] fail file:${record.fileId} ret:${event.error.ret}`);
    tell(record, event);
  }

  clear(): void {
    this.records.clear();
    this.byTarget.clear();
    this.byNativeId.clear();
    this.progress.dispose();
  }

  /**
   * Leaves the native id and the waiting progress alone, so `move` can use it on a running task.
   */
  private forget(fileId: string): void {
    const record = this.records.get(fileId);
    if (!record) return;
    this.records.delete(fileId);
    const key = pathComparisonKey(record.targetPath);
    const others = this.at(record.targetPath).filter(other => other !== record);
    if (others.length) this.byTarget.set(key, others);
    else this.byTarget.delete(key);
  }

  private deliver(frames: { record: DownloadRecord; data: Progress }[]): void {
    for (const { record, data } of frames) {
      // A frame may have waited in the throttle while its task was removed or replaced.
      if (!this.isCurrent(record)) continue;
      // A measured 0 is kept, so a silent download shows no speed; the engine's figure serves only
      // while nothing is measured.
      const speed = this.speeds.throughputOf(record.fileId) ?? data.speed;
      tell(record, { type: 'process', data: { ...data, speed } });
    }
  }
}

function tell({ fileId, callback }: DownloadRecord, event: TransferEngineEvent): void {
  // An error in one callback must not keep the other frames of the batch from their owners.
  try {
    callback(event);
  } catch (error) {
    log.error(`[download] callback failed file:${fileId}, event:${event.type}:`, error);
  }
}
