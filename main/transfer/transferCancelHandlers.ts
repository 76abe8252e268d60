import { channels } from '../../bridge/channels';
import { isRecord } from '../../common/isRecord';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { DownloadStartQueue } from './DownloadStartQueue';
import type { PageDownloads } from './download/PageDownloads';
import type { PageUploads } from './upload/PageUploads';

const log = createMainLogger('transfer-cancel-handler');

interface TransferCancelNeeds {
  registry: BridgeRegistry;
  downloads: PageDownloads;
  downloadStartQueue: DownloadStartQueue;
  uploads: PageUploads;
}

/** Lets pages pause and cancel their transfers. */
export function registerTransferCancelHandlers(needs: TransferCancelNeeds): void {
  const { registry, downloads, downloadStartQueue, uploads } = needs;
  const { download, upload } = channels;

  const attempt = (what: string, taskId: string, action: () => void) => {
    try {
      action();
      log.info(`[cancel-handler] ${what}: ${taskId}`);
    } catch (error) {
      log.error(`[cancel-handler] ${what} failed: ${taskId}`, error);
    }
  };

  registry.handle(download.pause, (page, taskId) => {
    downloadStartQueue.withdraw(page, 'paused', [text(taskId)]);
    attempt('download paused', taskId, () =>
      downloadStartQueue.releaseAfterStop(taskId, downloads.pause(taskId)),
    );
  });
  registry.handle(download.cancel, (page, task) => {
    const { taskId, suppressOwnProgress } = isRecord(task) ? task : { taskId: task };
    const id = text(taskId);
    downloadStartQueue.withdraw(page, 'canceled', [id]);
    attempt('download canceled', id, () =>
      downloadStartQueue.releaseAfterStop(id, downloads.cancel(id, suppressOwnProgress ? page : undefined)),
    );
  });

  registry.handle(upload.pause, (_page, taskId) =>
    attempt('upload paused', text(taskId), () => uploads.pause(taskId)),
  );
  registry.handle(upload.cancel, async (_page, taskId) => {
    const isThere = await uploads.cancel(text(taskId));
    log.info(`[cancel-handler] upload ${isThere ? 'came before its cancel' : 'canceled'}: ${taskId}`);
    return isThere;
  });
}
