import { channels } from '../../bridge/channels';
import { text } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { Monitor } from '../monitor/Monitor';
import { contentMark } from './upload/contentMark';
import type { PageUploads } from './upload/PageUploads';
import type { UploadService } from './upload/UploadService';
import { toShaStartInput, toUploadStartInput } from './upload/uploadInputs';

const log = createMainLogger('upload-handler');

interface UploadHandlerNeeds {
  registry: BridgeRegistry;
  monitor: Monitor;
  engines: { getUploadService(): UploadService };
  uploads: PageUploads;
}

/** Serves uploads to pages: first a file's hashes, then its bytes with the service's grant. */
export function registerUploadHandlers(needs: UploadHandlerNeeds): void {
  const { registry, monitor, engines, uploads } = needs;
  const { upload, transfer } = channels;

  registry.listen(transfer.perf, (_page, reports) => monitor.ingestTransferPerf(reports));

  registry.handle(upload.start, (page, input) => uploads.start(page, toUploadStartInput(input)));
  registry.handle(upload.shaStart, (page, input) => uploads.startSha(page, toShaStartInput(input)));
  registry.handle(upload.shaStop, (_page, { taskId, fileId }) => uploads.stopSha(taskId, fileId));

  registry.handle(upload.contentMark, (_page, filePath) => contentMark(text(filePath)));

  registry.handle(upload.getPoolSize, () => {
    try {
      return engines.getUploadService().poolSize;
    } catch (error) {
      log.warn('[upload-handler] getPoolSize before SDK init:', error);
      return 0;
    }
  });
  registry.handle(upload.supportsByteRateLimit, () => Boolean(engines.getUploadService()));
  registry.handle(upload.supportsVideoInfo, () => false);
  registry.handle(upload.getVideoInfo, () => ({}));
}
