import type { DownloadLink } from '../../../common/downloadLink';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadSource } from '../../drive/services/DiskDownloadService';
import { inWords } from '../../foundation/errors';
import { createLogger } from '../../foundation/log';
import { getTransferPerfReporter } from '../../telemetry/perfReporter';
import { extractTransferErrorCode } from '../model/errorCodes';
import { TransferError } from '../model/errors';
import type { PrioritySemaphore } from '../model/PrioritySemaphore';
import type { FrameFeed } from './FrameFeed';
import { downloadInputOf, dropLink, isFresh, linkLifetime } from './links';
import type { ScheduledDownload, SchedulerDeps } from './records';
import type { IsCurrent, TaskStates } from './TaskStates';
import type { TaskTree } from './TaskTree';

const log = createLogger('DownloadScheduler');

interface Member {
  task: ScheduledDownload;
  isCurrent: IsCurrent;
}

/** Looks up where files can be fetched from, shortly before it is needed, and for many files at once. */
export class LinkRequests {
  constructor(
    private readonly tree: TaskTree,
    private readonly states: TaskStates,
    private readonly feed: FrameFeed,
    private readonly slots: PrioritySemaphore,
    private readonly links: SchedulerDeps['diskDownloadService'],
    private readonly batchSize: number,
  ) {}

  /** When it ends the task is ready, or has ended, or waits for the next try. */
  async run(task: ScheduledDownload, isCurrent: IsCurrent): Promise<void> {
    const { states, slots } = this;
    if (this.takeLink(task)) return;
    if (task.status !== 'prefetching') states.change(task, 'prefetching');
    await slots.acquire();
    try {
      if (!states.goesOn(task, isCurrent) || this.takeLink(task)) return;
      if (!task.linkRequest) {
        await this.request(this.claimBatch(task, isCurrent));
        return;
      }
    } finally {
      slots.release();
    }
    // Another task's request brings the link of this one, too, and has a slot already.
    await task.linkRequest;
  }

  /** True when a link was there already. */
  private takeLink(task: ScheduledDownload): boolean {
    if (!isFresh(task)) {
      this.dropOldLink(task);
      return false;
    }
    if (task.status === 'ready') return true;
    this.states.move(task, 'ready');
    this.states.showSoon(task);
    return true;
  }

  private dropOldLink(task: ScheduledDownload): void {
    if (!task.link) return;
    const minutes = Math.round((Date.now() - task.link.expiresAt + linkLifetime) / 60_000);
    log.warn(
      `[DownloadScheduler] runPrefetch: downloadInput 已过期（取链后 ${minutes} 分钟），重新取地址: ${task.input.item.name}`,
    );
    dropLink(task);
  }

  /** The task and others that need a link from the same place, in the order in which they came. */
  private claimBatch(task: ScheduledDownload, isCurrent: IsCurrent): Member[] {
    const batch: Member[] = [{ task, isCurrent }];
    if (task.input.packItems) return batch;
    const place = placeOf(task.input.source);
    this.feed.together(() => {
      for (const other of this.tree.all()) {
        if (batch.length >= this.batchSize) break;
        if (other === task || !this.needsLink(other) || placeOf(other.input.source) !== place) continue;
        dropLink(other);
        if (other.status !== 'prefetching') this.states.change(other, 'prefetching');
        const { attempt } = other;
        batch.push({ task: other, isCurrent: () => other.attempt === attempt });
      }
    });
    return batch;
  }

  private needsLink(task: ScheduledDownload): boolean {
    const { status, canceled, linkRequest, input } = task;
    const isBefore = status === 'waiting' || status === 'prefetching' || status === 'ready';
    if (!isBefore || canceled || linkRequest || input.item.isDir || input.packItems) return false;
    return !isFresh(task) && !this.states.shallPause(task);
  }

  private request(batch: Member[]): Promise<void> {
    const request = this.ask(batch);
    for (const { task } of batch) task.linkRequest = request;
    return request;
  }

  private async ask(batch: Member[]): Promise<void> {
    const perf = getTransferPerfReporter();
    const startedAt = performance.now();
    const giveOut = (give: (task: ScheduledDownload, isCurrent: IsCurrent) => void) =>
      this.feed.together(() => {
        for (const { task, isCurrent } of batch) {
          if (!isCurrent()) continue;
          task.linkRequest = undefined;
          give(task, isCurrent);
        }
      });
    let links: DownloadLink[];
    try {
      links = await this.fetch(batch.map(({ task }) => task));
    } catch (error) {
      perf.count('download', 'prefetchFail');
      const errorCode = extractTransferErrorCode(error, TransferErrorCode.PREFETCH_FAILED);
      giveOut((task, isCurrent) => {
        if (this.states.goesOn(task, isCurrent))
          this.states.fail(task, { error, errorCode, failStage: 'fetch_link' });
      });
      return;
    }
    perf.record('download', 'prefetch', performance.now() - startedAt);
    const byFile = new Map(links.filter(link => link.downloadUrl).map(link => [link.fileId, link]));
    giveOut((task, isCurrent) => this.give(task, isCurrent, byFile.get(task.input.item.key)));
  }

  private async fetch(tasks: ScheduledDownload[]): Promise<DownloadLink[]> {
    const { item, packItems, source } = tasks[0]!.input;
    if (!packItems) {
      const items = tasks.map(({ input }) => input.item);
      return (await this.links.fetchDownloadInfo(items, source)).fileList;
    }
    const { downloadUrl, cookie, zipFileName } = await this.links.fetchPackDownloadInfo(packItems);
    const link: DownloadLink = {
      fileId: item.key,
      fileName: `${decodeURIComponent(zipFileName)}.zip`,
      fileSize: 0,
      downloadUrl,
      cookie,
      downloadIp: '',
      fileSha1: '',
      speedLimit: 0,
      highPrority: 2,
      channelCount: 1,
      blockSize: 0,
    };
    return [link];
  }

  private give(task: ScheduledDownload, isCurrent: IsCurrent, link?: DownloadLink): void {
    const { input } = task;
    if (link) {
      task.link = { input: downloadInputOf(input, link), expiresAt: Date.now() + linkLifetime };
      if (input.packItems) task.input = { ...input, item: { ...input.item, name: link.fileName } };
    }
    if (!this.states.goesOn(task, isCurrent)) return;
    if (link) this.states.change(task, 'ready');
    else {
      const error = new TransferError({ code: 'transfer/no_link', ...inWords('download/no-link') });
      this.states.fail(task, {
        error,
        errorCode: TransferErrorCode.PREFETCH_FAILED,
        failStage: 'fetch_link',
      });
    }
  }
}

/** Files from one place can be asked for together. */
const placeOf = (source?: DownloadSource) =>
  source && source.type !== 'disk' ? JSON.stringify(source) : 'disk';
