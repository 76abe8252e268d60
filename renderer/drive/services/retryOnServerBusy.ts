import { createLogger } from '../../foundation/log';
import { retOf } from './archiveErrors';
import { archiveRetCodes } from './archiveLimits';

const log = createLogger('DiskPreviewService');

const compressRetryPolicy = { maxRetries: 3, baseDelayMs: 1000 };

/** A long list takes the service some time, and is ready when it is asked for again. */
export async function retryOnServerBusy<Result>(call: () => Promise<Result>): Promise<Result> {
  const { maxRetries, baseDelayMs } = compressRetryPolicy;
  for (let retries = 0; ; retries += 1) {
    try {
      return await call();
    } catch (error) {
      if (retOf(error) !== archiveRetCodes.SERVER_BUSY || retries === maxRetries) throw error;
      log.warn('[DiskPreviewService] the service is busy with an archive');
      await new Promise(resolve => setTimeout(resolve, baseDelayMs * 2 ** retries));
    }
  }
}
