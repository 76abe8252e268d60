import { channels } from '../../bridge/channels';
import type { DownloadStartInput } from '../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../common/transferTask';
import { record, texts } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import type { Monitor } from '../monitor/Monitor';
import { type DownloadStartQueue, queueUnavailable } from './DownloadStartQueue';
import type { DownloadService } from './download/DownloadService';
import { toDownloadStartInput } from './download/downloadInputs';
import { makeDownloadStartSnapshot, type PageDownloads } from './download/PageDownloads';
import { buildDownloadFailureDiag } from './failures';
import { isSmallFile } from './smallFile';
import type { TransferMembership } from './TransferMembership';

const log = createMainLogger('download-handler');
const tag = '[download-handler]';

interface DownloadHandlerNeeds {
  registry: BridgeRegistry;
  engines: { getDownloadService(): DownloadService };
  downloads: PageDownloads;
  downloadStartQueue: DownloadStartQueue;
  transferMembership: TransferMembership;
  monitor: Monitor;
}

/** Serves the pages' downloads, and hears of the account's membership. */
export function registerDownloadHandlers(needs: DownloadHandlerNeeds): void {
  const { registry, engines, downloads, downloadStartQueue, transferMembership, monitor } = needs;
  const { download, transfer } = channels;

  const getPoolSize = () => {
    try {
      return engines.getDownloadService().poolSize;
    } catch (error) {
      log.warn(`${tag} getPoolSize before SDK init:`, error);
      return 0;
    }
  };
  const applyQueueLimit = (limit: unknown): boolean => {
    if (!Number.isSafeInteger(limit) || Number(limit) < 1) return false;
    const poolSize = getPoolSize();
    if (poolSize < 1) return false;
    downloadStartQueue.setLimit(Math.min(Number(limit), poolSize));
    return true;
  };

  registry.handle(download.getPoolSize, getPoolSize);
  registry.handle(download.start, (page, input) => downloads.start(page, toDownloadStartInput(input)));
  registry.handle(download.setQueueLimit, (_page, limit) => void applyQueueLimit(limit));
  registry.handle(download.withdrawQueued, (page, withdrawal) => {
    const { status, ids } = record(withdrawal);
    if (status !== 'paused' && status !== 'canceled') return;
    downloadStartQueue.withdraw(page, status, ids === undefined ? undefined : texts(ids));
  });
  registry.listen(download.forgetTargets, (_page, taskIds) => void downloads.forgetTargets(texts(taskIds)));
  registry.handle(download.queue, async (page, queued) => {
    const { expiresAt, limit } = record(queued);
    const input = toDownloadStartInput(queued.input);
    const snapshot = makeRefusal(input);
    if (!Number.isFinite(expiresAt) || !applyQueueLimit(limit)) {
      return withDiag(queueUnavailable(snapshot), input);
    }
    const queuedAt = performance.now();
    const answer = await downloadStartQueue.enqueue({
      owner: page,
      snapshot,
      expiresAt: Number(expiresAt),
      start(release) {
        if (isSmallFile(input.downloadInfo)) {
          monitor.recordTransferPerf('download', 'smallMainQueue', performance.now() - queuedAt);
        }
        return downloads.start(page, input, release);
      },
    });
    return answer?.status === 'failed' ? withDiag(answer, input) : answer;
  });

  registry.handle(transfer.setVipState, async (_page, state) => {
    transferMembership.set(state);
    try {
      await engines.getDownloadService().setVipSpeedUp(transferMembership.get().isVip);
    } catch (error) {
      log.warn(`${tag} setVipState before SDK init:`, error);
    }
  });
}

/** What the page keeps when its start comes to nothing: all that it knew of the target. */
function makeRefusal(input: DownloadStartInput): TransferTaskSnapshot {
  const { resumeLocalFilePath, downloadOverwriteIdentity, downloadCheckpointVersion } = input;
  return {
    ...makeDownloadStartSnapshot(input),
    localFilePath: resumeLocalFilePath,
    downloadTargetAssigned: Boolean(resumeLocalFilePath),
    downloadOverwriteIdentity,
    downloadCheckpointVersion,
  };
}

const withDiag = (
  snapshot: TransferTaskSnapshot,
  { downloadInfo: { downloadUrl, downloadIp } }: DownloadStartInput,
): TransferTaskSnapshot => ({
  ...snapshot,
  failureDiag: snapshot.failureDiag ?? buildDownloadFailureDiag(undefined, downloadUrl, downloadIp),
});
