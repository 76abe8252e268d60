import type { Loose } from '../../../common/wire/command';
import type { FileUploadAnswer } from '../../../common/wire/harbelOrdiskClient';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { ApiError, inWords, RequestProtocolError } from '../../foundation/errors';
import { UploadError } from '../model/errors';
import type { InstantUploadRequest, InstantUploadResult } from '../model/records';
import type { TransferApi } from './TransferApi';

export const uploadServiceToken = createServiceToken<InstantUploadService>('UploadService');

/** Asks whether a file's content is in the cloud already; if not, the answer grants an upload. */
export class InstantUploadService {
  constructor(private readonly needs: { transferApi: Pick<TransferApi, 'checkInstantUpload'> }) {}

  async checkInstantUpload(request: InstantUploadRequest): Promise<InstantUploadResult> {
    try {
      return readAnswer(await this.needs.transferApi.checkInstantUpload(request));
    } catch (error) {
      throw toUploadError(error);
    }
  }

  checkInstantUploadBatch(requests: InstantUploadRequest[]): Promise<InstantUploadResult[]> {
    return Promise.all(requests.map(request => this.checkInstantUpload(request)));
  }
}

function toUploadError(cause: unknown): UploadError {
  const isRefusal = cause instanceof RequestProtocolError;
  const { traceId, httpStatus, status } = Object(cause);
  return new UploadError({
    ...(isRefusal ? { message: cause.message } : inWords('upload/check-failed')),
    ret: isRefusal ? cause.ret : undefined,
    traceId: isRefusal || cause instanceof ApiError ? traceId : undefined,
    httpStatus: isRefusal ? httpStatus : cause instanceof ApiError && status > 0 ? status : undefined,
    cause,
  });
}

function readAnswer(answer: Loose<FileUploadAnswer>): InstantUploadResult {
  const file = {
    fileId: answer.file_id,
    fileCtime: answer.file_ctime,
    fileMtime: answer.file_mtime,
    fileVersion: answer.file_version,
    filename: answer.filename,
    libId: answer.lib_id,
    remainSpace: answer.remain_space,
    remainFlowSize: answer.remain_flow_size,
    couponCount: answer.coupon_count,
  };
  if (answer.file_exist) return { instantSuccess: true, fileKey: answer.file_key, ...file };
  return {
    instantSuccess: false,
    uploadToken: answer.check_key,
    serverName: answer.server_name,
    serverPort: answer.server_port,
    httpsServerName: answer.https_server_name,
    httpsServerPort: answer.https_server_port,
    insideUploadIp: answer.inside_upload_ip,
    outsideUploadIp: answer.outside_upload_ip,
    channelCount: answer.channel_count,
    uploadSpeed: answer.upload_speed,
    uploadExtInfo: answer.upload_ext_info,
    uploadFlowFlag: answer.upload_flow_flag,
    flowFileSize: answer.flow_file_size,
    pdirMtime: answer.pdir_mtime,
    ...file,
  };
}
