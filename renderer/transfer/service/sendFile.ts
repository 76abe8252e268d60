import { extractUploadHost } from '../../../common/diagAddresses';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { UploadInfo } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { describeUploadError } from '../model/describeError';
import { errorMessageOf, TransferError, transferErrorCodeOf, uploadCanceled } from '../model/errors';
import { collectFailureDiag } from '../model/failureDiag';
import type { UploadFailedEvent, UploadParams, UploadTaskInput } from '../model/records';
import { transferActions } from '../transferSlice';
import { uploadBlockSize } from '../upload/HostSha';
import { targetDirMissingRets } from './CloudFolders';
import type { TransferParts } from './parts';

const log = createLogger('TransferService');

const grantExpired = 108388;
/** The file is not the one whose hash was told. */
const contentChanged = -89004;

export class GrantExpiredError extends TransferError {
  override name = 'GrantExpiredError';

  constructor() {
    const message = translate('上传凭证过期');
    super({ code: 'transfer/upload_token_expired', message, errorCode: grantExpired });
  }
}

/** Hands a file to the host's engine and follows it to its end. */
export function sendFile(
  parts: TransferParts,
  input: UploadTaskInput,
  params: UploadParams,
): Promise<TransferTaskSnapshot> {
  const { core, perf, uploadReports, deps } = parts;
  const { taskId, displayName, fileName, filePath, targetPath } = input;
  const { fileSize, instantResult } = params;
  const { pdirKey, ppdirKey } = params.target;
  const place = { localFilePath: filePath, targetPath, targetDirKey: pdirKey };
  const startedAt = performance.now();
  const failed = (about: Partial<UploadFailedEvent>) =>
    uploadReports.notifyUploadFailedOnce({ taskId, pdirKey, ppdirKey, fileName, fileSize, ...about });

  return new Promise((resolve, reject) => {
    let isOver = false;
    const settle = (end: () => void) => {
      if (isOver) return;
      isOver = true;
      core.handles.delete(taskId);
      core.progressHandlers.delete(taskId);
      end();
    };

    const complete = (frame: TransferTaskSnapshot) => {
      perf.record('upload', 'transfer', performance.now() - startedAt);
      perf.addBytes('upload', fileSize);
      perf.count('upload', 'done');
      const { fileId, fileMtime, fileCtime } = instantResult;
      uploadReports.notifyUploadCompletedOnce({
        taskId,
        pdirKey,
        ppdirKey,
        fileName: frame.name,
        fileId,
        fileSize,
        fileMtime,
        fileCtime,
        transferMode: 'normal',
      });
      resolve(frame);
    };

    const fail = ({ errorCode, errorReason, errorMessage, failureDiag }: TransferTaskSnapshot) => {
      perf.count('upload', 'fail');
      if (targetDirMissingRets.includes(errorCode)) parts.folders.invalidateUploadTarget(params.target);
      if (errorCode === contentChanged) forgetSha(parts, taskId);
      const message = errorMessage ?? translate('上传失败');
      failed({
        stage: 'transfer',
        errorCode,
        errorReason,
        errorMessage: message,
        failureDiag: collectFailureDiag(
          { failureDiag },
          { uploadHost: extractUploadHost(instantResult.serverName) },
        ),
      });
      log.warn('[upload-fail]', fileName, errorCode, message);
      const about = { errorCode, errorReason, stage: 'transfer' };
      reject(new TransferError({ code: 'transfer/upload_failed', message, ...about }));
    };

    const take = (frame: TransferTaskSnapshot) => {
      if (frame.status === 'failed' && frame.errorCode === grantExpired) {
        // Its row goes on running while a new grant is fetched.
        settle(() => {
          perf.count('upload', 'tokenExpired');
          reject(new GrantExpiredError());
        });
        return;
      }
      const shown = frame.status === 'failed' ? { ...frame, errorMessage: describe(frame) } : frame;
      core.dispatch(transferActions.taskUpserted(shown));
      if (frame.status === 'completed') settle(() => complete(frame));
      else if (frame.status === 'failed') settle(() => fail(shown));
    };

    const refuse = (error: unknown) => {
      perf.count('upload', 'startFail');
      const { code } = Object(error);
      const errorCode =
        transferErrorCodeOf(error) ??
        mapOsErrorToTransferCode(typeof code === 'string' ? code : undefined, 'upload') ??
        TransferErrorCode.ENGINE_START_FAILED;
      const message = translate('上传发起失败');
      const state = { status: 'failed', errorMessage: message, errorCode, ...place } as const;
      core.dispatch(
        transferActions.taskUpserted(parts.intake.makeUploadSnapshot(taskId, displayName, state)),
      );
      failed({
        stage: 'start_ipc',
        errorCode,
        errorMessage: errorMessageOf(error) || message,
        failureDiag: collectFailureDiag(error, { uploadHost: extractUploadHost(instantResult.serverName) }),
      });
      const about = { errorCode, stage: 'start_ipc', cause: error };
      reject(new TransferError({ code: 'transfer/upload_failed', message, ...about }));
    };

    core.progressHandlers.set(taskId, take);
    core.handles.set(taskId, {
      dispose: () =>
        settle(() => {
          perf.count('upload', 'cancel');
          reject(uploadCanceled());
        }),
    });
    deps.platform.upload
      .start({
        taskId,
        filePath,
        fileName,
        fileSize,
        uploadInfo: uploadInfoOf(params),
        extInfo: mediaFieldsOf(params.videoInfo),
      })
      .then(
        snapshot => {
          perf.record('upload', 'startInvoke', performance.now() - startedAt);
          if (!isOver && !core.pausedTasks.has(taskId)) take({ ...snapshot, ...place });
        },
        error => settle(() => refuse(error)),
      );
  });
}

/** A local reason hides the code of the engine, which explains more. */
const describe = ({ errorCode, errorMessage, errorReason, failureDiag }: TransferTaskSnapshot) =>
  describeUploadError(failureDiag?.engineCode ?? errorCode, errorMessage, translate('上传失败'), errorReason);

function forgetSha({ intake }: TransferParts, taskId: string): void {
  const context = intake.uploadContexts.get(taskId);
  if (!context) return;
  const { fileSha: _sha, fileShaList: _list, ...others } = context;
  intake.keepContext(taskId, others);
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
