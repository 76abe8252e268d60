import { extractUploadHost } from '../../../common/diagAddresses';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { UploadInfo } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { replacedIsGone, replacedIsOther } from '../../../common/wire/harbelOrdiskClient';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';
import { followHostTask } from '../followHostTask';
import { describeUploadError } from '../model/describeError';
import {
  ContentChangedError,
  contentChanged,
  TransferError,
  transferErrorCodeOf,
  uploadCanceled,
} from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import { failedBy, failedUpload, failedWith, inError } from '../model/failures';
import type { UploadFailedEvent, UploadParams, UploadTaskInput } from '../model/records';
import type { TransferCore } from '../service/TransferCore';
import { transferActions } from '../transferSlice';
import { targetDirMissingRets } from './CloudFolders';
import { uploadBlockSize } from './HostSha';
import { type UploadContexts, withoutHash } from './UploadContexts';
import type { UploadReports } from './UploadReports';
import { uploadRow } from './uploadRow';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  contexts: UploadContexts;
  reports: UploadReports;
  perf: TransferPerfReporter;
}

const log = createLogger('TransferService');

const grantExpired = 108388;

/** The service's permission is void: it has expired, or its folder is gone. A new one may do. */
export class GrantVoidError extends TransferError {
  override name = 'GrantVoidError';

  constructor(frame: TransferTaskSnapshot) {
    const { errorCode } = frame;
    const why = errorCode === grantExpired ? failedBy('upload/grant-expired') : describe(frame);
    super({ code: 'transfer/upload_token_expired', ...inError(why), errorCode });
  }
}

const isGrantVoid = ({ status, errorCode }: TransferTaskSnapshot): boolean =>
  status === 'failed' &&
  [grantExpired, replacedIsOther, replacedIsGone, ...targetDirMissingRets].includes(errorCode);

/** Hands a file to the host's engine and follows it to its end. */
export const sendFile = (
  needs: Needs,
  input: UploadTaskInput,
  params: UploadParams,
): Promise<TransferTaskSnapshot> => new FileOnItsWay(needs, input, params).send();

class FileOnItsWay {
  private readonly startedAt = performance.now();
  private readonly uploadHost: string | undefined;

  constructor(
    private readonly needs: Needs,
    private readonly input: UploadTaskInput,
    private readonly params: UploadParams,
  ) {
    this.uploadHost = extractUploadHost(params.instantResult.serverName);
  }

  send(): Promise<TransferTaskSnapshot> {
    const { needs, input, params } = this;
    const { core, contexts, perf, platform } = needs;
    const { taskId, fileName, filePath, nativeEditFileId } = input;
    const { fileSize, videoInfo } = params;
    const fileMark = contexts.get(taskId)?.fileMark;

    return new Promise((resolve, reject) => {
      const take = (frame: TransferTaskSnapshot) => {
        if (frame.status === 'failed' && frame.errorCode === contentChanged) {
          forgetSha(needs, taskId);
          task.end(() => reject(new ContentChangedError()));
          return;
        }
        if (isGrantVoid(frame)) {
          // Its row goes on running while a new grant is fetched.
          task.end(() => {
            perf.count('upload', 'tokenExpired');
            reject(new GrantVoidError(frame));
          });
          return;
        }
        core.show(
          this.rowOf({
            ...frame,
            // The host tells no size with the end of a canceled upload.
            totalBytes: frame.totalBytes || fileSize,
            ...(frame.status === 'failed' && describe(frame)),
          }),
        );
        if (frame.status === 'completed')
          task.end(() => {
            this.tellCompleted(frame);
            resolve(frame);
          });
        else if (frame.status === 'failed') task.end(() => reject(this.failed(frame)));
      };
      const task = followHostTask(core, taskId, take, () => {
        perf.count('upload', 'cancel');
        reject(uploadCanceled());
      });
      const extInfo = mediaFieldsOf(videoInfo);
      platform.upload
        .start({
          taskId,
          filePath,
          fileName,
          fileSize,
          fileMark,
          goesFirst: Boolean(nativeEditFileId),
          uploadInfo: uploadInfoOf(params),
          extInfo,
        })
        .then(
          snapshot => {
            perf.record('upload', 'startInvoke', performance.now() - this.startedAt);
            if (!task.isOver && !core.pausedTasks.has(taskId)) take(snapshot);
          },
          error => task.end(() => reject(this.refused(error))),
        );
    });
  }

  /** The host knows only the name on the disk, which may not be shown, and no target. */
  private rowOf(state: Partial<TransferTaskSnapshot>): TransferTaskSnapshot {
    const { input, params } = this;
    const { taskId: id, displayName: name } = input;
    const { fileId: targetFileId } = params.instantResult;
    return uploadRow({ ...input, ...params.target }, input.filePath, { ...state, id, name, targetFileId });
  }

  private tellCompleted({ name }: TransferTaskSnapshot): void {
    const { perf, reports } = this.needs;
    const { instantResult } = this.params;
    perf.record('upload', 'transfer', performance.now() - this.startedAt);
    perf.count('upload', 'done');
    const { fileId, fileMtime, fileCtime, filename: cloudName } = instantResult;
    const about = { fileId, fileMtime, fileCtime, cloudName, transferMode: 'normal' } as const;
    reports.notifyUploadCompletedOnce({ ...this.identity, fileName: name, ...about });
  }

  private failed(frame: TransferTaskSnapshot): TransferError {
    const { needs, uploadHost } = this;
    const { errorCode, errorReason, failureDiag } = frame;
    needs.perf.count('upload', 'fail');
    const why = describe(frame);
    const about = { stage: 'transfer', errorCode, errorReason };
    const diag = collectFailureDiag({ failureDiag }, { uploadHost });
    this.tellFailed({ ...about, ...why, failureDiag: diag });
    log.warn('[upload-fail]', this.input.displayName, errorCode, why.errorMessage);
    return failedUpload(why, about);
  }

  /** The engine hasn't even begun. */
  private refused(cause: unknown): TransferError {
    const { core, perf } = this.needs;
    perf.count('upload', 'startFail');
    const errorCode =
      transferErrorCodeOf(cause) ??
      mapOsErrorToTransferCode(Object(cause).code, 'upload') ??
      TransferErrorCode.ENGINE_START_FAILED;
    const why = failedBy('upload/not-handed-over');
    core.dispatch(transferActions.taskUpserted(this.rowOf({ status: 'failed', ...why, errorCode })));
    const about = { stage: 'start_ipc', errorCode };
    const failureDiag = collectFailureDiag(cause, { uploadHost: this.uploadHost });
    this.tellFailed({ ...about, ...failedWith(cause, 'upload/not-handed-over'), failureDiag });
    return failedUpload(why, { cause, ...about });
  }

  private tellFailed(about: Partial<UploadFailedEvent>): void {
    this.needs.reports.notifyUploadFailedOnce({ ...this.identity, ...about });
  }

  private get identity() {
    const { taskId, fileName } = this.input;
    const { fileSize, target } = this.params;
    return { taskId, pdirKey: target.pdirKey, ppdirKey: target.ppdirKey, fileName, fileSize };
  }
}

/** A local reason hides the code of the engine, which explains more. */
const describe = (frame: TransferTaskSnapshot) =>
  describeUploadError(
    { ...frame, errorCode: frame.failureDiag?.engineCode ?? frame.errorCode },
    'upload/failed',
  );

function forgetSha({ contexts }: Needs, taskId: string): void {
  const context = contexts.get(taskId);
  if (context) contexts.keep(taskId, withoutHash(context));
}

const uploadInfoOf = ({ fileShaList, instantResult }: UploadParams): UploadInfo => ({
  checkKey: instantResult.uploadToken ?? '',
  fileSha1: fileShaList,
  serverName: instantResult.serverName ?? '',
  serverIp: instantResult.insideUploadIp ?? '',
  serverPort: instantResult.serverPort ?? 80,
  channelCount: instantResult.channelCount,
  extChannelCount: 0,
  blockSize: uploadBlockSize,
  uploadEx: instantResult.uploadExtInfo ?? '',
});

const mediaFields = ['latitude', 'longitude', 'takeTime', 'width', 'height'];
const mediaFieldsOf = (info: Record<string, unknown>) =>
  Object.fromEntries(Object.entries(info).filter(([name]) => mediaFields.includes(name)));
