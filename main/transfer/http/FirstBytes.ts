import type { Monitor } from '../../monitor/Monitor';
import type { DownloadRecord } from '../download/DownloadRecord';
import { isSmallFile } from '../smallFile';
import type { DownloadPerfWindow } from './DownloadPerfWindow';
import type { RequestOrder } from './SessionRequest';

const isSmall = (task: DownloadRecord): boolean => isSmallFile(task.createParams.downloadInfo);

/** Measures how long people wait for the beginning of a file, and where the time of small ones goes. */
export class FirstBytes {
  constructor(private readonly needs: { monitor: Monitor; perf: DownloadPerfWindow }) {}

  noteBytes(task: DownloadRecord): void {
    if (task.firstByteMs !== undefined || task.firstByteFrom === undefined) return;
    const now = Date.now();
    task.firstByteMs = Math.max(0, now - task.firstByteFrom);
    this.needs.perf.record('firstByte', task.firstByteMs);
    if (!isSmall(task)) return;
    this.needs.monitor.recordTransferPerf('download', 'smallFirstByte', task.firstByteMs);
    task.smallFirstByteAt = now;
  }

  noteEnd({ task, diagnostics }: RequestOrder): void {
    if (task && isSmall(task) && task.httpDiagnostics === diagnostics) task.smallBodyFinishedAt = Date.now();
  }

  noteFinish({ smallFirstByteAt, smallBodyFinishedAt }: DownloadRecord): void {
    if (smallBodyFinishedAt === undefined) return;
    const record = (name: string, from: number, to: number) =>
      this.needs.monitor.recordTransferPerf('download', name, to - from);
    if (smallFirstByteAt !== undefined) record('smallBodyTransfer', smallFirstByteAt, smallBodyFinishedAt);
    record('smallBodyToSdkFinish', smallBodyFinishedAt, Date.now());
  }
}
