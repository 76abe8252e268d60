import { createMainLogger } from '../../log/logger';
import { ProgressThrottle } from '../ProgressThrottle';
import type { EngineFrame, TransferEngineEvent } from '../TransferEngineEvent';
import type { DownloadRecord } from './DownloadRecord';
import { DownloadSpeeds } from './DownloadSpeeds';

const log = createMainLogger('download-service');
const progressIntervalMs = 250;

type Progress = Extract<TransferEngineEvent, { type: 'process' }>['data'];

/** Every download from its creation to its end, and the only place where its owner hears of it. */
export class DownloadTasks {
  readonly speeds = new DownloadSpeeds();
  private readonly records = new Map<string, DownloadRecord>();
  private readonly byNativeId = new Map<number, DownloadRecord>();
  private sink: ((frames: EngineFrame[]) => void) | undefined;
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
    return this.records.get(record.fileId) === record;
  }

  add(record: DownloadRecord): void {
    this.records.set(record.fileId, record);
  }

  remove({ fileId }: DownloadRecord): void {
    this.records.delete(fileId);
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

  setSink(sink: (frames: EngineFrame[]) => void): void {
    this.sink = sink;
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
    this.progress.flush();
    if (!isWanted()) return; // whoever heard of the progress has stopped it
    this.unbindNative(record);
    this.remove(record);
    if (event.type === 'fail') log.error(`[download] fail file:${record.fileId} ret:${event.error.ret}`);
    try {
      record.callback(event);
    } catch (error) {
      log.error(`[download] terminal callback failed file:${record.fileId}:`, error);
    }
  }

  clear(): void {
    this.records.clear();
    this.byNativeId.clear();
    this.progress.dispose();
  }

  private deliver(frames: { record: DownloadRecord; data: Progress }[]): void {
    const current = frames
      .filter(({ record }) => this.isCurrent(record))
      .map(({ record: { fileId, callback }, data }): EngineFrame => {
        const speed = this.speeds.throughputOf(fileId) ?? data.speed;
        return { callback, event: { type: 'process', data: { ...data, speed } } };
      });
    if (!current.length) return;
    try {
      this.sink?.(current);
    } catch (error) {
      log.error('[download] progress callback failed:', error);
    }
  }
}
