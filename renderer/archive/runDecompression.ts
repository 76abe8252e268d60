import type { DiskError } from '../drive/api/DiskError';
import { retOf } from '../drive/services/archiveErrors';
import type {
  DecompressInput,
  DecompressProgressInfo,
  DiskPreviewService,
} from '../drive/services/DiskPreviewService';

/** In milliseconds, before each reading of the progress. */
const decompressPollInterval = 2000;
/** So many readings in a row without progress mean that nothing comes any more. */
const decompressPollLimit = 60;

interface DecompressionOptions {
  previewService: Pick<DiskPreviewService, 'decompress' | 'queryProgress' | 'cancelDecompress'>;
  /** Ends it, also in the cloud. */
  signal: AbortSignal;
  /** Hears nothing after the signal. */
  tell: (progress: DecompressProgressInfo) => void;
}

/** Unpacks an archive in the cloud, and follows that to its end. */
export async function runDecompression(input: DecompressInput, options: DecompressionOptions): Promise<void> {
  const { previewService, signal, tell } = options;
  const taskId = await previewService.decompress(input);
  const cancel = () => void previewService.cancelDecompress(taskId).catch(() => {});
  if (signal.aborted) return cancel();
  signal.addEventListener('abort', cancel);
  try {
    let furthest = 0;
    for (let readings = 1; readings <= decompressPollLimit; readings += 1) {
      await new Promise(resolve => setTimeout(resolve, decompressPollInterval));
      if (signal.aborted) return;
      const progress = await read(previewService, taskId);
      if (signal.aborted) return;
      if (!progress) continue;
      tell(progress);
      if (progress.status === 'done' || progress.status === 'failed') return;
      if (progress.progress > furthest) readings = 0;
      furthest = Math.max(furthest, progress.progress);
    }
    // What is told to have failed must not appear later.
    cancel();
    tell({ status: 'failed', progress: 0 });
  } finally {
    signal.removeEventListener('abort', cancel);
  }
}

/** Nothing when no answer came: the next one may. A refusal is an answer. */
async function read(previewService: DecompressionOptions['previewService'], taskId: string) {
  try {
    return await previewService.queryProgress(taskId);
  } catch (error) {
    if ((retOf((error as DiskError).cause) ?? 0) > 0) throw error;
  }
}
