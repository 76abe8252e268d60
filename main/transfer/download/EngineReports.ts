/*
 * Receives the engine's callbacks and passes them to the download that owns the task. A callback
 * counts only while running finds a record that is neither paused nor being verified. Progress
 * goes to the task list, while an end leads to a restart, a failure or, with code 0, to
 * verification, since the engine's word alone doesn't complete a download.
 */
import type { DownloadCallbacks, DownloadFinish, DownloadProgress, TraceLine } from '../../../engine';
import { createMainLogger } from '../../log/logger';
import type { DownloadRecord } from './DownloadRecord';
import type { DownloadTasks } from './DownloadTasks';
import { engineFailure, recreateCode } from './downloadFailure';

const log = createMainLogger('download-service');
/**
 * Three recreations are allowed per record count; the fourth request is reported as a failure.
 */
const mostRecreations = 3;
const logIntervalMs = 1000;
const notable = /endgame|connection cap|rejected concurrent|reducing connections|request stalled/i;

interface Needs {
  tasks: DownloadTasks;
  verify(record: DownloadRecord): void;
  /** The same task on the same target, from what is there. */
  restart(record: DownloadRecord): void;
  /** Notes how the task's requests went, and answers their last HTTP error. */
  reportRequests(record: DownloadRecord, engineCode: number): number | undefined;
}

/** What the engine says of its tasks, as their downloads understand it. */
export class EngineReports implements DownloadCallbacks {
  /**
   * Keyed weakly by the record, so an entry needs no removal when its download is gone.
   */
  private readonly loggedAt = new WeakMap<DownloadRecord, number>();

  constructor(private readonly needs: Needs) {}

  onProgress({ taskId, downloadedSize, speed, exSpeed, adSpeed }: DownloadProgress): void {
    const record = this.running(taskId);
    if (!record) {
      log.debug('[download] progress for unknown task, dropped');
      return;
    }
    record.lastDownloadedBytes = downloadedSize;
    // Only bytes beyond the base prove that the recovery worked: with a base of 500, a report of
    // 500 changes nothing and 501 resets the burst count.
    if (record.stallRecoveryBaseBytes !== undefined && downloadedSize > record.stallRecoveryBaseBytes) {
      record.stallRecoveryBurstCount = 0;
      record.stallRecoveryBaseBytes = undefined;
    }
    this.logProgress(record, speed);
    this.needs.tasks.report(record, {
      processed: downloadedSize,
      speed,
      ex_speed: exSpeed,
      ad_speed: adSpeed,
    });
  }

  onFinish(finish: DownloadFinish): void {
    // These functions are called detached from needs, so they must not rely on `this`.
    const { tasks, verify, restart, reportRequests } = this.needs;
    const record = this.running(finish.taskId);
    if (!record) return;
    const { errCode, recoveryPath, content } = finish;
    if (errCode === recreateCode && record.autoRecreateCount < mostRecreations) {
      record.autoRecreateCount++;
      log.info(`[download] engine requested recreate (${recreateCode}), attempt=${record.autoRecreateCount}`);
      // The record lets go of the ended task before restart sets up the next one.
      tasks.unbindNative(record);
      restart(record);
    } else if (errCode !== 0) {
      tasks.finish(record, engineFailure(record, finish, reportRequests(record, errCode)));
    } else {
      // A success has its requests reported only if some of them were anomalous.
      if (record.httpDiagnostics?.anomalousGets) reportRequests(record, errCode);
      // Both fields must be set before verify, which uses them: recoveryPath names the replaced
      // original, and content spares a second look at a fresh file where it suffices.
      record.recoveryPath = record.guardedOverwrite ? recoveryPath : undefined;
      record.readBack = content;
      verify(record);
    }
  }

  onTraceLog({ target, message, level }: TraceLine): void {
    const line = `[download-trace] ${target}: ${message}`;
    if (level === 1) log.error(line);
    else if (level === 2) log.warn(line);
    else if (notable.test(message)) log.info(line);
    else log.debug(line);
  }

  onCancelled(report: unknown): void {
    log.debug('[download] cancelled', report);
  }

  /**
   * Late callbacks are dropped here, so they can't touch a download that was paused or whose file
   * is being checked.
   */
  private running(taskId: number): DownloadRecord | undefined {
    const record = this.needs.tasks.ofNative(taskId);
    return record && !record.paused && !record.verifyingFile ? record : undefined;
  }

  private logProgress(record: DownloadRecord, speed: number): void {
    const now = performance.now();
    // The default of -1000 lets the first report through even at time 0. After a line at 5000, one
    // at 5400 is skipped and one at 6000 is logged.
    if (now - (this.loggedAt.get(record) ?? -logIntervalMs) < logIntervalMs) return;
    this.loggedAt.set(record, now);
    const { fileId, lastDownloadedBytes } = record;
    const measured = Math.round(this.needs.tasks.speeds.throughputOf(fileId) ?? 0);
    log.debug(
      `[download] progress file:${fileId.slice(0, 48)} loaded=${lastDownloadedBytes} speed=${speed} measured=${measured}`,
    );
  }
}
