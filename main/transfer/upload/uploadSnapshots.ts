import type { HostFailureCode } from '../../../common/hostFailure';
import { mapOsErrorToTransferCode, TransferErrorCode } from '../../../common/transferErrorCode';
import type { UploadInfo, UploadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import {
  buildUploadFailureDiag,
  eventWordsOf,
  osErrnoOf,
  snapshotFailure,
  UploadEngineError,
} from '../failures';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import { sourceFailure } from './sourceFailure';

export const makeUploadStartSnapshot = (
  id: string,
  name: string,
  totalBytes: number,
): TransferTaskSnapshot => ({
  id,
  kind: 'normal',
  direction: 'upload',
  name,
  totalBytes,
  loadedBytes: 0,
  status: 'running',
  errorMessage: null,
  createdAt: Date.now(),
});

export function afterUploadEvent(
  event: TransferEngineEvent,
  { totalBytes }: TransferTaskSnapshot,
  { serverName }: UploadInfo,
): Partial<TransferTaskSnapshot> {
  if (event.type === 'done') return { status: 'completed', loadedBytes: totalBytes };
  if (event.type === 'fail') return failureOf(event, 'upload/failed', serverName);
  return { loadedBytes: event.data.processed ?? 0, bytesPerSec: event.data.speed ?? 0 };
}

export function afterShaEvent(
  event: TransferEngineEvent,
  { totalBytes }: TransferTaskSnapshot,
): Partial<TransferTaskSnapshot> {
  if (event.type === 'fail') return failureOf(event, 'hash/failed');
  if (event.type === 'process') return { loadedBytes: event.data.processed ?? 0 };
  const { file_sha = '', file_sha_list = [], file_size = 0, file_mark: fileMark } = event.data;
  const sha = { fileSha: file_sha, fileShaList: file_sha_list, fileSize: file_size, fileMark };
  return { status: 'completed', loadedBytes: totalBytes, sha };
}

function failureOf(
  { error }: TransferEngineEvent & { type: 'fail' },
  fallback: HostFailureCode,
  serverName?: string,
): Partial<TransferTaskSnapshot> {
  return {
    status: 'failed',
    ...snapshotFailure(fallback, error),
    errorCode: error.ret,
    errorReason: error.reason,
    failureDiag: buildUploadFailureDiag(error, serverName),
  };
}

export async function startFailure(
  error: unknown,
  { filePath, uploadInfo }: UploadStartInput,
): Promise<Partial<TransferTaskSnapshot>> {
  const engineCode = error instanceof UploadEngineError ? error.errorCode : undefined;
  const osErrno = osErrnoOf(error);
  const source = await sourceFailure(filePath, engineCode ?? osErrno);
  return {
    status: 'failed',
    ...snapshotFailure('upload/failed', { ...eventWordsOf(error), ...source }),
    errorCode:
      source.ret ??
      engineCode ??
      mapOsErrorToTransferCode(osErrno, 'upload') ??
      TransferErrorCode.ENGINE_CREATE_FAILED,
    errorReason: source.reason,
    failureDiag: buildUploadFailureDiag({ engineCode, osErrno }, uploadInfo?.serverName),
  };
}
