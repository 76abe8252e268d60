import path from 'node:path';
import type { NativeOpenStatus, NativeOpenTarget } from '../../common/nativeOpen';
import { createMainLogger } from '../log/logger';
import { completeDownloadInfo } from '../transfer/download/completeDownloadInfo';
import type { DownloadService } from '../transfer/download/DownloadService';
import { toDownloadInfo } from '../transfer/download/downloadInputs';
import { startFailure } from '../transfer/download/startFailure';
import { mapEngineErrorCode } from '../transfer/failures';
import type { TransferEngineEvent } from '../transfer/TransferEngineEvent';
import type { TransferMembership } from '../transfer/TransferMembership';
import { OpenFailure, statusWords } from './OpenFailure';

const log = createMainLogger('native-open');

const progressIntervalMs = 500;

interface Fetching {
  engines: { getDownloadService(): DownloadService };
  membership: TransferMembership;
  signal: AbortSignal;
  onStatus(status: NativeOpenStatus): void;
}

/** Downloads a cloud file into an empty folder and answers its path. However it ends, nothing writes there any more. */
export async function fetchWorkFile(
  target: NativeOpenTarget,
  folder: string,
  { engines, membership, signal, onStatus }: Fetching,
): Promise<string> {
  signal.throwIfAborted();
  const { fileId, fileName } = target;
  const tellProgress = progressOf(target, onStatus);
  let stop = async () => {};
  try {
    return await new Promise<string>((resolve, reject) => {
      try {
        const service = engines.getDownloadService();
        const info = toDownloadInfo({ ...target, filename: fileName, highPrority: 1 });
        const created = service.createDownload({
          taskId: `native-open-${path.basename(folder)}-${fileId}`,
          savePath: folder,
          downloadInfo: completeDownloadInfo(info, membership),
          allowOverwrite: true,
          callback(event) {
            if (event.type === 'process') tellProgress(event.data.processed ?? 0);
            else if (event.type === 'done') resolve(created.targetPath);
            else reject(new OpenFailure(wordsOf(event.error), codeOf(event.error)));
          },
        });
        stop = async () => void (await service.stopDownload(created.fileId, true));
        service.startDownload(created.fileId);
        log.info(`[native-open] download started: fileId=${fileId}, taskId=${created.fileId}`);
      } catch (error) {
        log.error('[native-open] downloadFile createDownload failed:', error);
        const { errorCode, failure } = startFailure(error);
        const words = statusWords('failure/with-reason', {
          what: { code: 'open/not-fetched' },
          reason: { code: failure },
        });
        reject(new OpenFailure(words, errorCode));
      }
      signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    });
  } catch (error) {
    await stop().catch(failure => log.warn('[native-open] cancelOpen stopDownload failed:', failure));
    throw error;
  }
}

/** Begins with 0, and then comes now and then. */
function progressOf({ fileId, fileSize }: NativeOpenTarget, onStatus: Fetching['onStatus']) {
  let toldAt = performance.now();
  onStatus({ fileId, status: 'downloading', progress: 0 });
  return (loadedBytes: number) => {
    const now = performance.now();
    if (now - toldAt < progressIntervalMs) return;
    toldAt = now;
    const progress = fileSize > 0 ? Math.min(100, Math.floor((loadedBytes / fileSize) * 100)) : 0;
    onStatus({ fileId, status: 'downloading', progress });
  };
}

type Failure = Extract<TransferEngineEvent, { type: 'fail' }>['error'];
const codeOf = ({ ret, msg }: Failure) => mapEngineErrorCode(ret, msg);
const wordsOf = ({ msg, failure }: Failure) =>
  msg ? { error: msg, failure } : statusWords('download/failed');
