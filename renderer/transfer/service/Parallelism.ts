/*
 * Keeps the limits for uploads and downloads and hands them to the schedulers and the host queue.
 * A setting is stored as requested, then turned into a limit; for downloads the native pool caps
 * it, for uploads a difference is just logged. While a side is automatic, `applySmartParallelism`
 * moves its limit with the pending work, up to what was requested. A throttle holds uploads at one
 * without touching their stored limit.
 */
import { isTerminalTransferStatus } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { DownloadScheduler } from '../download/DownloadScheduler';
import type { HostQueue } from '../download/HostQueue';
import type { TransferDirection } from '../model/records';
import { computeSmartParallelism } from '../model/smartParallelism';
import { bucketOf } from '../transferSlice';
import type { UploadScheduler } from '../upload/UploadScheduler';
import type { TransferCore } from './TransferCore';

const log = createLogger('TransferService');

interface Needs {
  core: TransferCore;
  scheduler: DownloadScheduler;
  uploadScheduler: UploadScheduler;
  hostQueue: HostQueue;
  maxDownload?: number;
  maxUpload?: number;
}

/** What a setting of 0 or less asks for. */
const automaticLimit = 10;
const highestPool = 10;
/** Preparing is done a little ahead. */
const preparedAhead = 2;

interface Side {
  /** What was asked for, and what came of it. */
  requested: number;
  /**
   * For uploads this is kept up to date even while the throttle is on.
   */
  limit: number;
  isThrottled: boolean;
  /** The limit follows the work that there is. */
  isAutomatic: boolean;
  /**
   * Undefined until the size is told, except for downloads, which start with 6.
   */
  poolSize?: number;
}

const side = (limit: number): Side => ({ requested: limit, limit, isThrottled: false, isAutomatic: true });
const isSize = (size: unknown): size is number =>
  typeof size === 'number' && size > 0 && Number.isFinite(size);

/** How many transfers run at once. */
export class Parallelism {
  private readonly downloads: Side;
  private readonly uploads: Side;
  private isUploadSettingKnown = false;

  constructor(private readonly needs: Needs) {
    // Both sides begin as automatic, even if a starting limit was given.
    this.downloads = { ...side(needs.maxDownload ?? 2), poolSize: 6 };
    this.uploads = side(needs.maxUpload ?? 2);
  }

  applyDownloadParallelism(value: number): void {
    const { downloads } = this;
    const { poolSize = highestPool } = downloads;
    downloads.isAutomatic = value <= 0;
    // Kept in full, so that a larger pool can still grant it later. With a pool of 6, a setting of
    // 8 runs 6; a setting of 0 asks for 10 and also runs 6.
    downloads.requested = value > 0 ? value : automaticLimit;
    const limit = Math.min(downloads.requested, poolSize);
    if (limit < downloads.requested) {
      log.warn(
        `[TransferService] 下载并行任务数 ${downloads.requested} 超过 native 线程池容量 ${poolSize}，已钳制为 ${limit}——超发会让超出的任务饿死；线程池在启动时建成且无法重建，重启应用后新设置才能扩池（M339-T6）`,
      );
    }
    this.limitDownloads(limit);
  }

  applyUploadParallelism(value: number): void {
    const { uploads } = this;
    uploads.isAutomatic = value <= 0;
    uploads.requested = value > 0 ? value : automaticLimit;
    this.limitUploads(uploads.requested);
    // Until then the limit is just the starting one, and comparing it with the pool would warn of
    // nothing real.
    this.isUploadSettingKnown = true;
    this.warnOfUploadPool();
  }

  setDownloadPoolCapacity(size: number): void {
    const { downloads } = this;
    log.info(
      `[TransferService] setDownloadPoolCapacity(${size}) prev=${downloads.poolSize} requested=${downloads.requested}`,
    );
    if (!isSize(size)) return;
    // 8.5 becomes 8, and 12 becomes 10.
    const poolSize = Math.min(Math.floor(size), highestPool);
    if (poolSize === downloads.poolSize) return;
    downloads.poolSize = poolSize;
    // An automatic side is passed on as -1, since its positive requested number would turn it into
    // a fixed setting. From the start, a pool of 8 thus gives 10 requested and a limit of 8.
    this.applyDownloadParallelism(downloads.isAutomatic ? -1 : downloads.requested);
  }

  setUploadPoolCapacity(size: number): void {
    if (!isSize(size)) return;
    this.uploads.poolSize = Math.floor(size);
    this.warnOfUploadPool();
  }

  applyUploadThrottle(isOn: boolean): void {
    const { uploads } = this;
    if (uploads.isThrottled === isOn) return;
    uploads.isThrottled = isOn;
    // Turning the throttle off restores the stored limit, including changes made meanwhile.
    this.needs.uploadScheduler.setMaxUpload(isOn ? 1 : uploads.limit);
  }

  /** More at once than there is to do would only split the line. */
  applySmartParallelism(direction: TransferDirection, skipWorkload = false): void {
    const { isAutomatic, requested, limit, poolSize } =
      direction === 'upload' ? this.uploads : this.downloads;
    // A number that the user has fixed is left alone.
    if (!isAutomatic) return;
    const fileCount = skipWorkload ? 0 : this.pendingWorkOf(direction);
    // A count of 0 means none or unknown, and then the full requested number applies. With 10
    // requested and 4 computed, the limit is 4.
    const wanted = fileCount
      ? Math.min(requested, computeSmartParallelism(direction, { fileCount }).n)
      : requested;
    if (direction === 'upload') {
      if (wanted !== limit) this.limitUploads(wanted);
    } else {
      const possible = Math.min(wanted, poolSize ?? highestPool);
      // An unchanged limit isn't sent out again.
      if (possible !== limit) this.limitDownloads(possible);
    }
  }

  private limitUploads(limit: number): void {
    const { uploads, needs } = this;
    uploads.limit = limit;
    if (!uploads.isThrottled) needs.uploadScheduler.setMaxUpload(limit);
    // Preparing goes on under the throttle: with a limit of 5, one upload runs and up to 7 are
    // prepared.
    needs.uploadScheduler.setMaxPrepare(limit + preparedAhead);
  }

  private limitDownloads(limit: number): void {
    const { scheduler, hostQueue } = this.needs;
    this.downloads.limit = limit;
    // The scheduler and the host queue must get the same number, or one would let through more
    // than the other. The host's answer isn't waited for.
    scheduler.setMaxDownload(limit);
    scheduler.setMaxPrefetch(limit + preparedAhead);
    void hostQueue.setLimit(limit);
  }

  /** 0 when nobody can tell: a folder may still be listed. */
  private pendingWorkOf(direction: TransferDirection): number {
    const tasks = this.needs.core.getTransferStateView()[bucketOf(direction)];
    const pending = tasks.filter(
      ({ kind, status }) => kind === 'normal' && !isTerminalTransferStatus(status),
    );
    return pending.some(({ isDir }) => isDir) ? 0 : pending.length;
  }

  private warnOfUploadPool(): void {
    const { limit, poolSize, isThrottled } = this.uploads;
    // Silent while throttled, as the difference is then intended.
    if (poolSize === undefined || !this.isUploadSettingKnown || isThrottled || limit === poolSize) return;
    log.warn(
      `[TransferService] 上传并行任务数 ${limit} 与 native 分片并发上限 ${poolSize} 不一致（不钳制：上传池纯 FIFO，超发只排队不饿死）。若持续不一致，查主进程 \`[upload] maxThreadCount\` / \`[upload] init ... pool=\` 日志`,
    );
  }
}
