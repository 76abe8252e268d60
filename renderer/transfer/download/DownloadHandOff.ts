import { channels } from '../../../bridge/channels';
import { diagHostOf } from '../../../common/diagAddresses';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadStartInput } from '../../../common/transferInputs';
import { isTerminalTransferStatus, type TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { emptyDownload } from '../model/emptyDownload';
import { extractTransferErrorCode, stageOfErrorCode } from '../model/errorCodes';
import { DownloadLinkExpiredError, errorMessageOf, TransferError } from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import { joinLocalPath } from '../model/localPaths';
import type { DownloadTaskInput, RestoredDownload } from '../model/records';
import { rewriteDownloadVerifyError } from '../model/rewriteDownloadVerifyError';
import { isStoppedStatus } from '../model/selectors';
import type { DownloadHandOff as Contract, TransferParts } from '../parts';
import { classifyDownloadScene } from '../tracking/downloadScene';
import { transferActions } from '../transferSlice';
import { withAssignedTarget, withEarlierTarget } from './downloadTarget';

const smallestBlock = 2 * 1024 * 1024;
/** A resumed download may begin so much behind what was shown. */
const blocksBehind = 10;

/** One start of a task, as long as the host tells of it. */
interface Start {
  input: DownloadStartInput;
  hasEnded: boolean;
  cancellation: AbortController;
}

/** Brings single files to the host, and what the host tells of them to their rows. */
export class DownloadHandOff implements Contract {
  readonly downloadContexts = new Map<string, DownloadStartInput>();
  readonly downloadPendingInputs = new Map<string, DownloadTaskInput>();
  readonly restoredDownloads = new Map<string, RestoredDownload>();
  readonly downloadLocalPaths = new Map<string, string>();
  readonly quitDownloadIds = new Set<string>();
  private readonly starts = new Map<string, Start>();

  constructor(private readonly parts: TransferParts) {}

  async startDownload(given: DownloadStartInput, deadline?: number): Promise<TransferTaskSnapshot> {
    const { core, downloadWaits } = this.parts;
    const { taskId } = given;
    this.forgetLastStart(taskId);
    const wasCutOff = this.quitDownloadIds.delete(taskId);
    const input = withEarlierTarget(
      given,
      this.downloadContexts.get(taskId),
      this.restoredDownloads.get(taskId),
    );
    this.followAttempt(input);
    const start: Start = { input, hasEnded: false, cancellation: new AbortController() };
    this.starts.set(taskId, start);
    const handler = (frame: TransferTaskSnapshot) => this.takeFrame(start, frame);
    core.progressHandlers.set(taskId, handler);

    const isOver = () => start.cancellation.signal.aborted || core.progressHandlers.get(taskId) !== handler;
    const { filename: name, fileSize: totalBytes } = input.downloadInfo;
    const canceled = () => emptyDownload(taskId, 'canceled', { name, totalBytes });
    const forget = () => {
      core.progressHandlers.delete(taskId);
      downloadWaits.forgetEarlyTerminalFrame(taskId);
    };
    let answer: TransferTaskSnapshot | null;
    try {
      const sent = wasCutOff ? { ...input, requireExistingCheckpoint: true } : input;
      answer = await this.askHost(start, sent, deadline);
    } catch (error) {
      if (isOver()) return canceled();
      forget();
      throw this.reportFailure(input, error);
    }
    // Nobody here may have wanted it: the account or the client ends, and the next run goes on with the row as it is.
    if (isOver() || answer?.status === 'canceled') return canceled();
    if (answer) return this.takeAnswer(input, answer);
    forget();
    if (wasCutOff) this.quitDownloadIds.add(taskId);
    throw new DownloadLinkExpiredError();
  }

  cancelStart(taskId: string): void {
    this.starts.get(taskId)?.cancellation.abort();
  }

  forgetPending(taskId: string): void {
    this.downloadPendingInputs.delete(taskId);
    this.parts.deps.persistenceCallbacks?.removeDownloadPending(taskId);
  }

  dispose(): void {
    for (const { cancellation } of this.starts.values()) cancellation.abort();
    const { starts, downloadContexts, downloadPendingInputs, restoredDownloads, downloadLocalPaths } = this;
    for (const map of [
      starts,
      downloadContexts,
      downloadPendingInputs,
      restoredDownloads,
      downloadLocalPaths,
    ])
      map.clear();
    this.quitDownloadIds.clear();
  }

  private forgetLastStart(taskId: string): void {
    const { core, controls, downloadWaits, downloadReports } = this.parts;
    core.pausedTasks.delete(taskId);
    controls.pendingDownloadPauses.delete(taskId);
    downloadWaits.forgetEarlyTerminalFrame(taskId);
    downloadReports.forget(taskId);
  }

  private followAttempt({ taskId, origin, downloadInfo, resumeLocalFilePath }: DownloadStartInput): void {
    const { tracker, downloadRetries } = this.parts;
    const { filename: fileName, fileSize, channelCount } = downloadInfo;
    const transferMode = resumeLocalFilePath ? 'resume' : fileSize === 0 ? 'empty_file' : 'normal';
    const inheritance = downloadRetries.pendingDownloadInheritanceByTaskId.get(taskId);
    downloadRetries.pendingDownloadInheritanceByTaskId.delete(taskId);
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
    deadline?: number,
  ): Promise<TransferTaskSnapshot | null> {
    const { scheduler, deps } = this.parts;
    const { signal } = start.cancellation;
    const canceled = new Promise<null>(resolve =>
      signal.addEventListener('abort', () => resolve(null), { once: true }),
    );
    const { download } = channels;
    const { ipc } = deps.platform;
    return Promise.race([
      canceled,
      deadline === undefined
        ? ipc.invoke(download.start, input)
        : ipc.invoke(download.queue, { input, expiresAt: deadline, limit: scheduler!.maxDownload }),
    ]);
  }

  private takeAnswer(input: DownloadStartInput, answer: TransferTaskSnapshot): TransferTaskSnapshot {
    const { core, progress, downloadWaits, downloadReports, deps } = this.parts;
    const { taskId, savePath, downloadInfo } = input;
    const isPaused = core.pausedTasks.has(taskId) && !isStoppedStatus(answer.status);
    const localFilePath =
      answer.localFilePath ?? (savePath && joinLocalPath(savePath, downloadInfo.filename));
    const snapshot = rewriteDownloadVerifyError(
      progress.hold({
        ...answer,
        status: isPaused ? 'paused' : answer.status,
        localFilePath,
        downloadTargetAssigned: Boolean(answer.downloadTargetAssigned && answer.localFilePath),
      }),
    );
    if (localFilePath) this.downloadLocalPaths.set(taskId, localFilePath);
    const context = withAssignedTarget(input, snapshot, core.usesWindowsPaths());
    this.downloadContexts.set(taskId, context);
    deps.persistenceCallbacks?.setDownloadContext(taskId, context);
    core.handles.set(taskId, {
      dispose: () => {
        core.progressHandlers.delete(taskId);
        this.starts.delete(taskId);
        this.downloadLocalPaths.delete(taskId);
        downloadWaits.forgetEarlyTerminalFrame(taskId);
      },
    });
    core.dispatch(transferActions.taskUpserted(snapshot));
    downloadReports.tellEnd(snapshot, stageOfErrorCode(snapshot.errorCode, 'start_ipc'));
    return snapshot;
  }

  private reportFailure({ taskId, downloadInfo }: DownloadStartInput, error: unknown): TransferError {
    this.parts.downloadReports.notifyDownloadFailedOnce({
      taskId,
      fileName: downloadInfo.filename,
      fileSize: downloadInfo.fileSize,
      errorCode: extractTransferErrorCode(error, TransferErrorCode.ENGINE_START_FAILED),
      errorMessage: errorMessageOf(error),
      stage: 'start_ipc',
      failureDiag: collectFailureDiag(error, { downloadHost: diagHostOf(downloadInfo.downloadUrl) }),
    });
    return new TransferError({
      code: 'transfer/start_failed',
      message: translate('任务启动失败'),
      cause: error,
    });
  }

  private takeFrame(start: Start, frame: TransferTaskSnapshot): void {
    const { core, progress, scheduler, downloadWaits, downloadReports } = this.parts;
    const { id: taskId, status } = frame;
    // Who cancels a task shows it as such.
    if (status === 'canceled' || start.cancellation.signal.aborted) return;
    // Reports may overtake the end.
    if (start.hasEnded && !isTerminalTransferStatus(status)) return;
    start.hasEnded = isTerminalTransferStatus(status);
    const isExpired = status === 'failed' && scheduler?.canRefreshExpiredLink(taskId, frame) === true;
    const tolerance = blocksBehind * Math.max(start.input.downloadInfo.blockSize ?? 0, smallestBlock);
    const shown = progress.hold(frame, tolerance);
    if (!isExpired) core.dispatch(transferActions.taskUpserted(shown));
    scheduler?.notifyTaskProgress(taskId, shown.loadedBytes);
    if (isStoppedStatus(status)) downloadWaits.takeTerminalFrame(shown);
    if (!isExpired) downloadReports.tellEnd(shown);
  }
}
