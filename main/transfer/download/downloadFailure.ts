import { diagHostOf, normalizeDiagIp } from '../../../common/diagAddresses';
import type { HostFailureCode } from '../../../common/hostFailure';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadFinish } from '../../../engine';
import { eventWords, mapEngineErrorCode } from '../failures';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import type { DownloadRecord } from './DownloadRecord';

type FailEvent = Extract<TransferEngineEvent, { type: 'fail' }>;

/** The engine asks for the task to be made anew. */
export const recreateCode = 30501;

const httpFailures: Record<number, HostFailureCode> = {
  400: 'download/link-expired',
  403: 'download/link-refused',
  404: 'download/file-gone',
  451: 'download/not-allowed',
};

/** For people; nothing when a status says nothing to them. */
export const httpFailureOf = (status: number | undefined): HostFailureCode | undefined =>
  status === undefined ? undefined : httpFailures[status];

/** By what the engine's own code and text have meant. */
const localFailures: Record<number, HostFailureCode> = {
  [TransferErrorCode.LOCAL_DISK_FULL]: 'disk/full',
  [TransferErrorCode.LOCAL_IO_DENIED]: 'disk/refused',
  [TransferErrorCode.ENGINE_RECREATE_LIMIT]: 'target/changed',
  [TransferErrorCode.ENGINE_IO_FAILED]: 'download/not-saved',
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
  const failure =
    localFailures[ret] ?? httpFailureOf(httpStatus) ?? (answered ? 'download/bad-answer' : undefined);
  const words = failure ? eventWords(failure) : { msg: errMsg };
  return {
    type: 'fail',
    error: { ret, ...words, engineCode: errCode, httpStatus, ...placeOf(record) },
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
