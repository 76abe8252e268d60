import { channels } from '../../../bridge/channels';
import { diagHostOf } from '../../../common/diagAddresses';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadStartInput } from '../../../common/transferInputs';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { inWords, reasonOf } from '../../foundation/errors';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import { emptyDownload } from '../model/emptyDownload';
import { extractTransferErrorCode, stageOfErrorCode } from '../model/errorCodes';
import { DownloadLinkExpiredError, errorMessageOf, TransferError } from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import { failedBy } from '../model/failures';
import { joinLocalPath } from '../model/localPaths';
import { isStoppedStatus } from '../model/selectors';
import type { TransferCore } from '../service/TransferCore';
import { classifyDownloadScene } from '../tracking/downloadScene';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { transferActions } from '../transferSlice';
import type { DownloadContexts } from './DownloadContexts';
import type { DownloadReports } from './DownloadReports';
import type { DownloadWaits } from './DownloadWaits';
import { withAssignedTarget, withEarlierTarget } from './downloadTarget';
import { isExpiredLink, isRefusedLink } from './HostDownloads';
import type { ResumeProgress } from './ResumeProgress';
import type { HostWait } from './records';
import type { TaskTree } from './TaskTree';

const smallestBlock = 2 * 1024 * 1024;
/** A resumed download may begin so much behind what was shown. */
const blocksBehind = 10;

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: DownloadContexts;
  waits: DownloadWaits;
  reports: DownloadReports;
  progress: ResumeProgress;
  tracker: TransferAttemptTracker;
  scheduled: TaskTree;
}

/** Whoever has the download started, and where it may wait. */
interface StartOptions {
  onFrame?(snapshot: TransferTaskSnapshot): void;
  wait?: HostWait;
}

/** One start of a task, as long as the host tells of it. */
interface Start {
  input: DownloadStartInput;
  onFrame: StartOptions['onFrame'];
  hasEnded: boolean;
  cancellation: AbortController;
}

/** Brings single files to the host, and what the host tells of them to their rows. */
export class DownloadHandOff {
  private readonly starts = new Map<string, Start>();

  constructor(private readonly needs: Needs) {}

  async start(
    given: DownloadStartInput,
    { onFrame, wait }: StartOptions = {},
  ): Promise<TransferTaskSnapshot> {
    const { core, contexts, waits } = this.needs;
    const { taskId } = given;
    this.forgetLastStart(taskId);
    const wasCutOff = contexts.cutOff.delete(taskId);
    const input = withEarlierTarget(given, contexts.starts.get(taskId), contexts.restored.get(taskId));
    this.followAttempt(input);
    const start: Start = { input, onFrame, hasEnded: false, cancellation: new AbortController() };
    this.starts.set(taskId, start);
    const handler = (frame: TransferTaskSnapshot) => this.takeFrame(start, frame);
    core.progressHandlers.set(taskId, handler);

    const isOver = () => start.cancellation.signal.aborted || core.progressHandlers.get(taskId) !== handler;
    const { filename: name, fileSize: totalBytes } = input.downloadInfo;
    const canceled = () => emptyDownload(taskId, 'canceled', { name, totalBytes });
    const forget = () => {
      core.progressHandlers.delete(taskId);
      waits.forgetEarlyTerminalFrame(taskId);
    };
    let answer: TransferTaskSnapshot | null;
    try {
      const sent = wasCutOff ? { ...input, requireExistingCheckpoint: true } : input;
      answer = await this.askHost(start, sent, wait);
    } catch (error) {
      if (isOver()) return canceled();
      forget();
      throw this.reportFailure(input, error);
    }
    // Nobody here may have wanted it: the account or the client ends, and the next run goes on with the row as it is.
    if (isOver() || answer?.status === 'canceled') return canceled();
    if (answer) return this.takeAnswer(input, answer);
    forget();
    if (wasCutOff) contexts.cutOff.add(taskId);
    throw new DownloadLinkExpiredError();
  }

  /** Ends all waits for the task's start or end. */
  settle(taskId: string, status: 'paused' | 'canceled'): void {
    if (status === 'canceled') this.starts.get(taskId)?.cancellation.abort();
    this.needs.waits.settle(taskId, status);
  }

  dispose(): void {
    for (const { cancellation } of this.starts.values()) cancellation.abort();
    this.starts.clear();
  }

  private forgetLastStart(taskId: string): void {
    const { core, contexts, waits, reports } = this.needs;
    core.pausedTasks.delete(taskId);
    contexts.pauses.delete(taskId);
    waits.forgetEarlyTerminalFrame(taskId);
    reports.forget(taskId);
  }

  private followAttempt({ taskId, origin, downloadInfo, resumeLocalFilePath }: DownloadStartInput): void {
    const { tracker, contexts } = this.needs;
    const { filename: fileName, fileSize, channelCount } = downloadInfo;
    const transferMode = resumeLocalFilePath ? 'resume' : fileSize === 0 ? 'empty_file' : 'normal';
    const inheritance = contexts.inheritances.get(taskId);
    contexts.inheritances.delete(taskId);
    if (!tracker.hasTask(taskId)) {
      const batchId = inheritance?.batchId ?? tracker.nextBatchId('dl-direct');
      tracker.startAttempt({
        taskId,
        direction: 'download',
        scene: inheritance?.scene ?? classifyDownloadScene({ origin }),
        batchId,
        batchSize: 1,
        fileName,
        fileSize,
        transferMode,
        channelCount,
        inheritance,
      });
      if (!inheritance?.batchId) tracker.sealBatch(batchId, 1);
    }
    tracker.markTransferStarted(taskId, { transferMode, channelCount, fileSize });
  }

  /** Null when the link died before its turn came, or nobody waits for the answer any more. */
  private async askHost(
    start: Start,
    input: DownloadStartInput,
    wait?: HostWait,
  ): Promise<TransferTaskSnapshot | null> {
    const { signal } = start.cancellation;
    const canceled = new Promise<null>(resolve =>
      signal.addEventListener('abort', () => resolve(null), { once: true }),
    );
    const { download } = channels;
    const { ipc } = this.needs.platform;
    return Promise.race([
      canceled,
      wait ? ipc.invoke(download.queue, { input, ...wait }) : ipc.invoke(download.start, input),
    ]);
  }

  private takeAnswer(input: DownloadStartInput, answer: TransferTaskSnapshot): TransferTaskSnapshot {
    const { core, contexts, progress, waits, reports } = this.needs;
    const { taskId, savePath, downloadInfo } = input;
    const isPaused = core.pausedTasks.has(taskId) && !isStoppedStatus(answer.status);
    const localFilePath =
      answer.localFilePath ?? (savePath && joinLocalPath(savePath, downloadInfo.filename));
    const snapshot = progress.hold({
      ...answer,
      status: isPaused ? 'paused' : answer.status,
      localFilePath,
      downloadTargetAssigned: Boolean(answer.downloadTargetAssigned && answer.localFilePath),
    });
    this.keepTarget(input, snapshot);
    core.handles.set(taskId, {
      dispose: () => {
        core.progressHandlers.delete(taskId);
        this.starts.delete(taskId);
        contexts.localPaths.delete(taskId);
        waits.forgetEarlyTerminalFrame(taskId);
      },
    });
    core.show(snapshot);
    reports.tellEnd(snapshot, stageOfErrorCode(snapshot.errorCode, 'start_ipc'));
    return snapshot;
  }

  private keepTarget(input: DownloadStartInput, told: TransferTaskSnapshot): void {
    const { core, contexts } = this.needs;
    if (told.localFilePath) contexts.localPaths.set(input.taskId, told.localFilePath);
    contexts.keepStart(input.taskId, withAssignedTarget(input, told, core.usesWindowsPaths()));
  }

  private reportFailure({ taskId, downloadInfo }: DownloadStartInput, error: unknown): TransferError {
    this.needs.reports.notifyDownloadFailedOnce({
      taskId,
      fileName: downloadInfo.filename,
      fileSize: downloadInfo.fileSize,
      errorCode: extractTransferErrorCode(error, TransferErrorCode.ENGINE_START_FAILED),
      errorMessage: errorMessageOf(error),
      failure: reasonOf(error),
      stage: 'start_ipc',
      failureDiag: collectFailureDiag(error, { downloadHost: diagHostOf(downloadInfo.downloadUrl) }),
    });
    return new TransferError({
      code: 'transfer/start_failed',
      ...inWords('task/not-started'),
      cause: error,
    });
  }

  private takeFrame(start: Start, told: TransferTaskSnapshot): void {
    const { core, contexts, progress, scheduled, waits, reports } = this.needs;
    const { id: taskId, status } = told;
    // Who cancels a task shows it as such, unless its file had come before the host heard of that.
    if (status === 'canceled' || (start.cancellation.signal.aborted && status !== 'completed')) return;
    // Reports may overtake the end.
    if (start.hasEnded && !isTerminalTransferStatus(status)) return;
    start.hasEnded = isTerminalTransferStatus(status);
    const knownPath = contexts.localPaths.get(taskId);
    const { localFilePath = knownPath } = told;
    // Something else has come to its name, and the host has found it another one.
    if (knownPath && localFilePath !== knownPath) this.keepTarget(start.input, told);
    const placed = localFilePath ? { ...told, localFilePath } : told;
    // A task of the safe box has only the link of its first start, which dies with the unlock.
    const isLost = start.input.origin === 'safebox' && isRefusedLink(told);
    const frame = isLost ? { ...placed, ...failedBy('download/void') } : placed;
    // That failure needn't be shown: the task gets a new link.
    const task = scheduled.get(taskId);
    const isExpired = task !== undefined && isExpiredLink(task, frame);
    const tolerance = blocksBehind * Math.max(start.input.downloadInfo.blockSize ?? 0, smallestBlock);
    const shown = progress.hold(frame, tolerance);
    if (!isExpired) core.dispatch(transferActions.taskUpserted(shown));
    start.onFrame?.(shown);
    if (isStoppedStatus(status)) waits.takeTerminalFrame(shown);
    if (!isExpired) reports.tellEnd(shown);
  }
}
