import { channels } from '../../../bridge/channels';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { ApiError, NetworkOfflineError } from '../../foundation/errors';
import { createLogger } from '../../foundation/log';
import { isOfflineError } from '../../foundation/network/useAsyncAction';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { describeUploadError } from '../model/describeError';
import {
  ContentChangedError,
  isCanceledError,
  type TransferError,
  transferErrorCodeOf,
  transferErrorReasonOf,
  UploadError,
  uploadCanceled,
} from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import { failedBy, failedUpload, failedWith, type Words } from '../model/failures';
import type {
  IsCurrentStep,
  NetworkPhaseGate,
  UploadFailedEvent,
  UploadParams,
  UploadPrepareResult,
  UploadTarget,
  UploadTaskInput,
} from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import type { CloudFolders } from './CloudFolders';
import { runSha } from './HostSha';
import { type InstantChecks, isTargetGone } from './InstantChecks';
import type { MediaProbe } from './MediaProbe';
import { GrantVoidError, sendFile } from './sendFile';
import type { UploadContexts } from './UploadContexts';
import type { UploadReports } from './UploadReports';

const log = createLogger('TransferService');

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: UploadContexts;
  folders: CloudFolders;
  instant: InstantChecks;
  media: MediaProbe;
  reports: UploadReports;
  tracker: TransferAttemptTracker;
  perf: TransferPerfReporter;
}

/** Where a file is replaced, each older upload that arrives makes the grant void. Nobody has that many on their way. */
const mostRenewals = 10;
/** A grant that is refused later may have run out while the file waited for its turn on a slow line. */
const soonMs = 60_000;

type Content = Pick<UploadParams, 'fileSha' | 'fileShaList' | 'fileSize'>;

/** The two steps of each upload: getting ready, and sending. After each wait it may be canceled or paused. */
export class UploadSteps {
  constructor(private readonly needs: Needs) {}

  async prepare(
    input: UploadTaskInput,
    gate: NetworkPhaseGate,
    isCurrent: IsCurrentStep,
  ): Promise<UploadPrepareResult> {
    const { tracker, folders, media, perf } = this.needs;
    const { taskId, filePath } = input;
    const startedAt = performance.now();
    const check = this.checkOf(taskId, isCurrent);
    tracker.markExecStarted(taskId);
    const target = await folders.ensureUploadTarget(input, check);
    check();
    const looked = media.look(filePath);
    const content = await this.contentOf(input, target, check);
    const videoInfo = await looked;
    check();
    await gate.enterNetworkPhase();
    check();
    const params = { ...content, target, videoInfo, instantResult: { instantSuccess: false } };
    const prepared = await this.getGrant(input, params, check);
    perf.record('upload', 'prepare', performance.now() - startedAt);
    return prepared;
  }

  async send(
    input: UploadTaskInput,
    prepared: UploadPrepareResult,
    isCurrent: IsCurrentStep,
  ): Promise<TransferTaskSnapshot> {
    const { taskId } = input;
    const check = this.checkOf(taskId, isCurrent);
    let params = prepared.uploadParams!;
    const { fileSize, instantResult } = params;
    this.needs.tracker.markTransferStarted(taskId, {
      transferMode: 'normal',
      fileSize,
      channelCount: instantResult.channelCount,
    });
    const isReplacing = this.needs.contexts.get(taskId)?.input.fileExistOption === 1;
    for (let renewals = 0; ; renewals++) {
      const startedAt = performance.now();
      try {
        return await sendFile(this.needs, input, params);
      } catch (error) {
        const isSoon = performance.now() - startedAt < soonMs;
        const most = isReplacing || !isSoon ? mostRenewals : 1;
        if (!(error instanceof GrantVoidError) || renewals >= most) throw error;
        check();
        log.info(`[TransferService] grant of ${taskId} is void, asking for a new one: ${error.errorCode}`);
        // It may have waited for long.
        const content = await this.contentOf(input, params.target, check);
        const renewed = await this.renewGrant(input, { ...params, ...content }, check);
        if (renewed?.completedSnapshot) return renewed.completedSnapshot;
        check();
        if (!renewed?.uploadParams) throw error;
        params = renewed.uploadParams;
      }
    }
  }

  private getGrant(
    input: UploadTaskInput,
    params: UploadParams,
    check: () => void,
  ): Promise<UploadPrepareResult> {
    return this.ask(input, params, check).catch(error =>
      this.failInstantCheck(input, params.target, params.fileSize, error, check),
    );
  }

  /** Whether the service has the content. If not, it grants an upload. */
  private async ask(
    input: UploadTaskInput,
    params: UploadParams,
    check: () => void,
  ): Promise<UploadPrepareResult> {
    const { contexts, instant } = this.needs;
    const { fileSize } = params;
    const { target, result } = await instant.ask(input, params.target, params, check);
    if (!result.instantSuccess)
      return { instantSuccess: false, fileSize, uploadParams: { ...params, target, instantResult: result } };
    if (await this.hasChanged(input)) {
      // The drive has got what the file was before. After a pause, what it holds now is sent when the upload goes on.
      check();
      throw new ContentChangedError();
    }
    if (!contexts.has(input.taskId)) throw uploadCanceled(); // it has gone on as another task
    return instant.completed(input, target, fileSize, result);
  }

  /** Since it was hashed. A deleted file hasn't changed. */
  private async hasChanged({ taskId, filePath }: UploadTaskInput): Promise<boolean> {
    const { platform, contexts } = this.needs;
    const markNow = await platform.ipc.invoke(channels.upload.contentMark, filePath);
    return Boolean(markNow) && markNow !== contexts.get(taskId)?.fileMark;
  }

  private checkOf(taskId: string, isCurrent: IsCurrentStep): () => void {
    const { core, contexts } = this.needs;
    return () => {
      const isWanted = isCurrent() && contexts.has(taskId) && !core.pausedTasks.has(taskId);
      if (core.isDisposed || !isWanted) throw uploadCanceled();
    };
  }

  /** What lies on the disk now. Its hash is kept with the task, for as long as nobody changes the file. */
  private async contentOf(input: UploadTaskInput, target: UploadTarget, check: () => void): Promise<Content> {
    const { platform, contexts, perf } = this.needs;
    const { taskId, filePath, fileSize, expectedSourceSha } = input;
    const { fileSha, fileShaList, fileSize: knownSize = 0, fileMark } = contexts.get(taskId) ?? {};
    if (fileSha && fileShaList?.length && fileMark) {
      const markNow = await platform.ipc.invoke(channels.upload.contentMark, filePath);
      check();
      if (markNow === fileMark) {
        perf.count('upload', 'shaCached');
        return { fileSha, fileShaList, fileSize: knownSize };
      }
    }
    const startedAt = performance.now();
    const frame = await runSha(this.needs, taskId, filePath, fileSize).catch(error => {
      if (isCanceledError(error)) {
        perf.count('upload', 'cancel');
        throw error;
      }
      check();
      throw this.failSha(input, target, {
        errorCode:
          transferErrorCodeOf(error) ??
          mapOsErrorToTransferCode(Object(error).code, 'upload') ??
          TransferErrorCode.SOURCE_READ_FAILED,
        ...failedWith(error, 'hash/failed'),
        failureDiag: collectFailureDiag(error),
      });
    });
    check();
    if (frame.status === 'failed') {
      const { errorCode = TransferErrorCode.SOURCE_READ_FAILED, errorReason, failureDiag } = frame;
      const why = describeUploadError({ ...frame, errorCode: undefined }, 'hash/failed');
      throw this.failSha(input, target, { errorCode, errorReason, ...why, failureDiag });
    }
    perf.record('upload', 'sha', performance.now() - startedAt);
    const { fileMark: markRead, ...content } = frame.sha!;
    if (expectedSourceSha && expectedSourceSha.toLowerCase() !== content.fileSha.toLowerCase())
      throw failedUpload(failedBy('source/changed'));
    // A newer save of an edited file may have come meanwhile.
    const latest = contexts.get(taskId);
    if (latest)
      contexts.keep(taskId, {
        ...latest,
        ...content,
        fileSize: content.fileSize || undefined,
        fileMark: markRead,
      });
    return content;
  }

  private failSha(
    input: UploadTaskInput,
    target: UploadTarget,
    about: Words & Pick<UploadFailedEvent, 'errorCode' | 'errorReason' | 'failureDiag'>,
  ): TransferError {
    this.needs.perf.count('upload', 'shaFail');
    this.report(input, target, input.fileSize ?? 0, { stage: 'sha', ...about });
    const { errorCode, errorReason } = about;
    return failedUpload(about, { errorCode, errorReason, stage: 'sha' });
  }

  private failInstantCheck(
    input: UploadTaskInput,
    target: UploadTarget,
    fileSize: number,
    error: unknown,
    check: () => void,
  ): never {
    const { perf } = this.needs;
    if (isCanceledError(error)) {
      perf.count('upload', 'cancel');
      throw error;
    }
    if (error instanceof ContentChangedError) throw error;
    check();
    perf.count('upload', 'instantFail');
    throw this.failCheck(input, target, fileSize, error, 'instant_check');
  }

  private failCheck(
    input: UploadTaskInput,
    target: UploadTarget,
    fileSize: number,
    error: unknown,
    stage: 'instant_check' | 'refresh_token',
  ): TransferError {
    const errorCode = error instanceof UploadError ? error.ret : transferErrorCodeOf(error);
    const errorReason = transferErrorReasonOf(error);
    const told = failedWith(error, 'upload/failed');
    const failureDiag = collectFailureDiag(error);
    this.report(input, target, fileSize, { stage, errorCode, errorReason, ...told, failureDiag });
    const { cause } = Object(error);
    const why =
      cause instanceof ApiError
        ? failedWith(isOfflineError(cause) ? new NetworkOfflineError() : cause, 'upload/failed')
        : describeUploadError({ ...told, errorCode }, 'upload/failed');
    return failedUpload(why, { errorCode, errorReason, stage, cause: error });
  }

  /** A grant lives for ten minutes until its first use. Answers nothing when there is no new one to be had. */
  private async renewGrant(
    input: UploadTaskInput,
    params: UploadParams,
    check: () => void,
  ): Promise<UploadPrepareResult | undefined> {
    const { perf } = this.needs;
    try {
      const renewed = await this.ask(input, params, check);
      if (!renewed.instantSuccess && !renewed.uploadParams?.instantResult.uploadToken)
        throw failedUpload(failedBy('upload/check-failed'));
      return renewed;
    } catch (error) {
      if (isCanceledError(error) || error instanceof ContentChangedError || transferErrorReasonOf(error))
        throw error;
      check();
      perf.count('upload', 'instantFail');
      if (isTargetGone(error))
        throw this.failCheck(input, params.target, params.fileSize, error, 'refresh_token');
      log.warn('[TransferService] refreshUploadToken failed, will not retry:', error);
      return undefined;
    }
  }

  private report(
    { taskId, fileName }: UploadTaskInput,
    { pdirKey, ppdirKey }: UploadTarget,
    fileSize: number,
    about: Partial<UploadFailedEvent>,
  ): void {
    this.needs.reports.notifyUploadFailedOnce({
      taskId,
      pdirKey,
      ppdirKey,
      fileName,
      fileSize,
      ...about,
    });
  }
}
