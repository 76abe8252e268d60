import type { DiskItem } from '../../../common/diskItem';
import type { DownloadLink, PackDownloadInfo } from '../../../common/downloadLink';
import { createServiceToken } from '../../foundation/container/ServiceContainer';
import { inWords, RateLimitError, RequestProtocolError } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { createLogger } from '../../foundation/log';
import { getTransferPerfReporter } from '../../telemetry/perfReporter';
import type { DiskApi, FileRef } from '../api/DiskApi';
import { DiskError } from '../api/DiskError';
import { isGone } from '../api/isGone';
import type { ShareEntry, ShareKeyView } from '../api/shares';
import { batchesOf, runBatches, Slots } from './batches';
import { packZipName } from './packZipName';
import { type VipState, withChannels } from './withChannels';

const log = createLogger('DiskDownloadService');

const batchSize = 10;
const requestsInFlight = 6;
const firstCooldown = 5000;
const longestCooldown = 300_000;
const retriesAfterRateLimit = 5;

/** What a download needs to know of an item. */
export type DownloadItem = Pick<DiskItem, 'key' | 'parentKey' | 'name' | 'isDir'>;

/** Where the links come from. */
export type DownloadSource =
  | { type: 'disk' }
  | { type: 'shareDir'; owner: { shareRootDirUin: string; shareRootDirKey: string } }
  | { type: 'protocol'; context: { fileOwner: string; pwd: string; shareKey: string } };

export type ShareKeyItem = ShareEntry & { modifyTime: number };

export interface ShareKeyResolution extends ShareKeyView {
  fileList: ShareKeyItem[];
  dirList: ShareKeyItem[];
}

export interface DiskDownloadServiceNeeds {
  diskApi: DiskApi;
  getVipState(): VipState | undefined;
  /** Ends when the service has what was saved here in these documents, or in those of these folders. */
  awaitSaves(items: readonly DownloadItem[]): Promise<void>;
}

export const diskDownloadServiceToken = createServiceToken<DiskDownloadService>('DiskDownloadService');

/** Finds out where files can be downloaded from. All who ask share its limits. */
export class DiskDownloadService {
  private readonly requests = new Slots(requestsInFlight);
  private cooldownUntil = 0;
  private nextCooldown = firstCooldown;

  constructor(private readonly needs: DiskDownloadServiceNeeds) {}

  /** The links of the files among the items, in their order. */
  async fetchDownloadInfo(
    items: readonly DownloadItem[],
    source: DownloadSource = { type: 'disk' },
    downloadType?: number,
    onProgress?: (done: number, total: number) => void,
  ): Promise<{ fileList: DownloadLink[] }> {
    const files = items.filter(item => !item.isDir);
    if (files.length) await this.needs.awaitSaves(files);
    const links: DownloadLink[][] = [];
    const startedAt = performance.now();
    let done = 0;
    await runBatches(batchesOf(files, batchSize), async (batch, index) => {
      const found = await this.fetchBatchWithCooldown(batch, source, downloadType);
      links[index] = found;
      done += found.length;
      onProgress?.(done, files.length);
    });
    if (files.length) {
      getTransferPerfReporter().record('download', 'fetchLinkAll', performance.now() - startedAt);
    }
    return { fileList: links.flat() };
  }

  async fetchPackDownloadInfo(items: readonly DownloadItem[]): Promise<PackDownloadInfo> {
    await this.needs.awaitSaves(items);
    try {
      const packed = items.map(({ key, isDir, name, parentKey }) => ({ key, isDir, name, parentKey }));
      return await this.needs.diskApi.getPackDownloadInfo({ items: packed, zipFileName: packZipName(items) });
    } catch (cause) {
      throw new DiskError({ code: 'disk/download_pack_failed', ...inWords('download/no-pack-info'), cause });
    }
  }

  /** What lies behind a share key. */
  async resolveShareKey(shareKey: string): Promise<ShareKeyResolution> {
    try {
      const view = await this.needs.diskApi.clipBoardView({ transKey: shareKey });
      return {
        ...view,
        fileList: view.fileList.map(toShareKeyItem),
        dirList: view.dirList.map(toShareKeyItem),
      };
    } catch (cause) {
      const message = translate('解析外链失败');
      throw new DiskError({ code: 'disk/share_key_resolve_failed', message, cause });
    }
  }

  async listShareDirPage(page: {
    dirKey: string;
    dirName: string;
    shareKey: string;
    start: number;
    count: number;
  }): Promise<{ items: ShareKeyItem[]; hasMore: boolean; nextOffset: number }> {
    try {
      const ask = () => this.needs.diskApi.shareDirList(page);
      const first = await ask();
      // The page before wasn't called the last one. The service may have broken off here, and go on when asked again.
      const isStuck = page.start > 0 && !first.count && !first.hasMore;
      const { items, count, hasMore } = isStuck ? await ask() : first;
      // Where all entries of a page are gone, the same page would come again.
      const nextOffset = page.start + (items.length || count);
      return { items: items.map(toShareKeyItem), hasMore, nextOffset };
    } catch (cause) {
      const why = isLinkOver(cause) ? 'share/ended' : 'share/not-listed';
      throw new DiskError({ code: 'disk/share_dir_list_failed', ...inWords(why), cause });
    }
  }

  /** When the service has had enough of one request, all others wait with it. */
  private async fetchBatchWithCooldown(
    batch: DownloadItem[],
    source: DownloadSource,
    downloadType: number | undefined,
  ): Promise<DownloadLink[]> {
    const perf = getTransferPerfReporter();
    for (let retry = 1; ; retry++) {
      try {
        return await this.requests.run(async () => {
          await this.waitRateLimitCooldown();
          const startedAt = performance.now();
          const links = await this.fetchDownloadInfoBatch(batch, source, downloadType);
          this.nextCooldown = firstCooldown;
          perf.record('download', 'fetchLink', performance.now() - startedAt);
          return links;
        });
      } catch (cause) {
        if (cause instanceof RateLimitError && retry <= retriesAfterRateLimit) {
          const pause = this.enterRateLimitCooldown();
          perf.count('download', 'rateLimitHit');
          log.warn(
            `[DiskDownloadService] fetchDownloadInfo: 限流(${cause.ret})，退避 ${pause}ms 后重试本批（第 ${retry}/${retriesAfterRateLimit} 次，${batch.length} 项）`,
          );
          continue;
        }
        perf.count('download', 'fetchLinkFail');
        log.error('[DiskDownloadService] fetchDownloadInfo failed', cause);
        const why = source.type === 'protocol' && isLinkOver(cause) ? 'share/ended' : 'download/no-info';
        throw new DiskError({ code: 'disk/download_info_failed', ...inWords(why), cause });
      }
    }
  }

  private async waitRateLimitCooldown(): Promise<void> {
    // It may have been prolonged meanwhile.
    for (
      let rest = this.cooldownUntil - performance.now();
      rest > 0;
      rest = this.cooldownUntil - performance.now()
    ) {
      await new Promise(resolve => setTimeout(resolve, rest));
    }
  }

  private enterRateLimitCooldown(): number {
    const pause = this.nextCooldown;
    this.cooldownUntil = performance.now() + pause;
    this.nextCooldown = Math.min(pause * 2, longestCooldown);
    return pause;
  }

  private async fetchDownloadInfoBatch(
    batch: DownloadItem[],
    source: DownloadSource,
    downloadType: number | undefined,
  ): Promise<DownloadLink[]> {
    const files = batch.map(({ key, parentKey, name }) => ({ fileId: key, parentKey, fileName: name }));
    const { fileList } = await this.askForLinks(files, source, downloadType);
    // Read now: the membership may have changed.
    const vip = this.needs.getVipState();
    return fileList.map(link => withChannels(link, vip));
  }

  private askForLinks(files: FileRef[], source: DownloadSource, downloadType: number | undefined) {
    const { diskApi } = this.needs;
    switch (source.type) {
      case 'shareDir':
        return diskApi.shareDirBatchDownload({ files, owner: source.owner, downloadType });
      case 'protocol':
        return diskApi.shareBatchDownload({ files, context: source.context, downloadType });
      case 'disk':
        return diskApi.getDownloadInfo({ files });
    }
  }
}

const wrongCode = 1902;

/** Somebody has taken the share back, or changed its code. */
const isLinkOver = (cause: unknown) =>
  isGone(cause) || (cause instanceof RequestProtocolError && cause.ret === wrongCode);

const toShareKeyItem = (entry: ShareEntry): ShareKeyItem => ({ ...entry, modifyTime: 0 });
