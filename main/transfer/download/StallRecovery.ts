import type { HostFailureCode } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { FailureDiag } from '../../../common/transferTask';
import { createMainLogger } from '../../log/logger';
import { eventWords } from '../failures';
import type { StallReason } from '../StallWatchdog';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { sha1Of } from './checkpointVersion';
import type { DownloadRecord } from './DownloadRecord';

const log = createMainLogger('download-service');
const mostRecoveries = 8;

/** What a link says of its content now. */
export interface ResumeHead {
  /** It is still what the download has begun with. */
  aligned: boolean;
  statusCode?: number;
}

interface Needs {
  isOnline(): boolean;
  /** Answers when the engine has let go of the files; nothing when it holds none. */
  stopNativeTask(record: DownloadRecord): Promise<boolean> | undefined;
  checkResumeHead(record: DownloadRecord, signal: AbortSignal): Promise<ResumeHead>;
  /** Creates and starts the engine's task again, on the same target. */
  restart(record: DownloadRecord): void;
  /** Notes how the requests of this start went, and answers their last HTTP error. */
  reportRequests(record: DownloadRecord): number | undefined;
  /** What an HTTP error means to people; nothing for one that tells them nothing. */
  httpFailureOf(status: number | undefined): HostFailureCode | undefined;
  /** Where the bytes came from. */
  sourceOf(record: DownloadRecord): FailureDiag;
  finish(record: DownloadRecord, event: TransferEngineEvent): void;
}

/** Goes on with a download that has stalled, once for each piece of progress, if its link still has the same content. */
export class StallRecovery {
  constructor(private readonly needs: Needs) {}

  /** Ends with a running download, with its "fail" event, or with neither when it was stopped meanwhile. */
  async recover(record: DownloadRecord, reason: StallReason = 'idle'): Promise<void> {
    const { needs } = this;
    let httpStatus = needs.reportRequests(record);
    const mayRecover = this.mayRecover(record);
    const stopped = needs.stopNativeTask(record);
    if (mayRecover) {
      record.stallRecoveryBurstCount++;
      record.stallRecoveryTotalCount++;
      record.stallRecoveryBaseBytes = record.lastDownloadedBytes;
      const run = new AbortController();
      record.stallRecovery = run;
      const stopConfirmed = (await stopped) !== false;
      if (run.signal.aborted) return;
      const head = stopConfirmed ? await needs.checkResumeHead(record, run.signal) : { aligned: false };
      if (run.signal.aborted) return;
      record.stallRecovery = undefined;
      if (head.statusCode !== undefined && head.statusCode >= 400) httpStatus = head.statusCode;
      log.info('[download] stall recovery', {
        stopConfirmed,
        aligned: head.aligned,
        headStatus: head.statusCode,
        burstCount: record.stallRecoveryBurstCount,
        totalCount: record.stallRecoveryTotalCount,
      });
      if (head.aligned) return needs.restart(record);
    }
    const httpFailure = needs.httpFailureOf(httpStatus);
    const stalled =
      reason === 'start_timeout' ? TransferErrorCode.WATCHDOG_START_TIMEOUT : TransferErrorCode.WATCHDOG_IDLE;
    needs.finish(record, {
      type: 'fail',
      error: {
        ...needs.sourceOf(record),
        ret: httpFailure && httpStatus !== undefined ? httpStatus : stalled,
        ...eventWords(httpFailure ?? 'download/stalled'),
        httpStatus,
      },
      ttfbMs: record.firstByteMs,
    });
  }

  private mayRecover(record: DownloadRecord): boolean {
    const { downloadInfo } = record.createParams;
    const { fileSize } = downloadInfo;
    return (
      record.nativeTaskId !== undefined &&
      record.stallRecoveryBurstCount === 0 &&
      record.stallRecoveryTotalCount < mostRecoveries &&
      Number.isSafeInteger(fileSize) &&
      fileSize > 0 &&
      sha1Of(downloadInfo) !== undefined &&
      this.needs.isOnline()
    );
  }
}
