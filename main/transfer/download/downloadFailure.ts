import { diagHostOf, normalizeDiagIp } from '../../../common/diagAddresses';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadFinish } from '../../../engine';
import { mapEngineErrorCode } from '../failures';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import type { DownloadRecord } from './DownloadRecord';

type FailEvent = Extract<TransferEngineEvent, { type: 'fail' }>;

/** The engine asks for the task to be made anew. */
export const recreateCode = 30501;

const httpTexts: Record<number, string> = {
  400: '下载地址已失效，请重试',
  403: '下载地址已失效或无访问权限，请重试',
  404: '文件不存在或下载地址已失效',
  451: '该文件因合规限制暂不支持下载',
};

/** For people; nothing when a status says nothing to them. */
export const formatDownloadHttpError = (status: number | undefined): string | undefined =>
  status === undefined ? undefined : httpTexts[status];

/** By what the engine's own code and text have meant. */
const localTexts: Record<number, string> = {
  [TransferErrorCode.LOCAL_DISK_FULL]: '磁盘空间不足，请清理空间后重试',
  [TransferErrorCode.LOCAL_IO_DENIED]: '无法写入保存目录，请检查权限或更换保存目录',
  [TransferErrorCode.ENGINE_RECREATE_LIMIT]: '下载目标已变更，请重试',
  [TransferErrorCode.ENGINE_IO_FAILED]: '下载文件保存失败，请检查保存目录和磁盘空间后重试',
};

/** How the engine's failure is told. `lastHttpError` is the status that the task has met last. */
export function engineFailure(
  record: DownloadRecord,
  { errCode, errMsg }: DownloadFinish,
  lastHttpError: number | undefined,
): FailEvent {
  const answered = statusOf(errCode);
  const httpStatus = answered ?? lastHttpError;
  const ret =
    errCode === recreateCode ? TransferErrorCode.ENGINE_RECREATE_LIMIT : mapEngineErrorCode(errCode, errMsg);
  // What the engine says of an answer is for whoever reads the log.
  const text = answered ? '下载服务器响应异常，请稍后重试' : errMsg;
  const msg = localTexts[ret] ?? formatDownloadHttpError(httpStatus) ?? text;
  return {
    type: 'fail',
    error: { ret, msg, engineCode: errCode, httpStatus, ...placeOf(record) },
    ttfbMs: record.firstByteMs,
  };
}

/** Where the task has loaded from, as far as it may be told. */
export function placeOf({ createParams: { downloadInfo }, lastDownloadIp }: DownloadRecord) {
  return {
    downloadHost: diagHostOf(downloadInfo.downloadUrl),
    downloadIp: normalizeDiagIp(lastDownloadIp) ?? normalizeDiagIp(downloadInfo.downloadIp),
  };
}

function statusOf(code: number): number | undefined {
  const status = code >= 200_000 ? code - 200_000 : code;
  return status >= 400 && status < 600 ? status : undefined;
}
