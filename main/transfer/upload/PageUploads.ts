import path from 'node:path';
import { HostFailure } from '../../../common/hostFailure';
import { giveUpAfter } from '../../../common/limit';
import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { ShaStartAnswer, ShaStartInput, UploadStartInput } from '../../../common/transferInputs';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import type { ShellPage } from '../../../shell/types';
import { createMainLogger } from '../../log/logger';
import { eventWordsOf, snapshotFailure } from '../failures';
import type { TransferBroadcast } from '../TransferBroadcast';
import type { TransferEngineEvent } from '../TransferEngineEvent';
import type { TransferMembership } from '../TransferMembership';
import type { TransferPowerSave } from '../TransferPowerSave';
import type { UploadRegistration, UploadService } from './UploadService';
import { UploadStatistics } from './UploadStatistics';
import type { UploadOrder } from './uploadOrders';
import { afterShaEvent, afterUploadEvent, makeUploadStartSnapshot, startFailure } from './uploadSnapshots';

const log = createMainLogger('upload-handler');

interface PageUploadsNeeds {
  /** Throws while there is none, or none any more. */
  engines: { getUploadService(): UploadService };
  membership: TransferMembership;
  broadcast: TransferBroadcast;
  powerSave: TransferPowerSave;
  /** A local copy of a cloud file that is being edited must stay while its upload needs it. */
  rememberEditPath(file: string): void;
}

/** As long as pages wait for an answer of the service. */
const longestLeaveMs = 15_000;

interface Run {
  page: ShellPage;
  service: UploadService;
  name: string;
  filePath: string;
  /** Paused while the service was taking the file over. */
  isLeft?: true;
  fileId: string;
  /** Hear whether the file is in the cloud when the run is over. */
  awaiting: ((isThere: boolean) => void)[];
}

/** The client quits, and the page is about to close: a failure would be told, and nobody had one. */
const isClosing = (error: unknown) => error instanceof HostFailure && error.code === 'upload/closing';
const noAnswer = new Promise<never>(() => {});

/** The uploads that pages have asked for, by the pages' own task ids. */
export class PageUploads {
  private readonly runs = new Map<string, Run>();
  private readonly followed = new WeakSet<ShellPage>();
  private readonly statistics = new UploadStatistics();

  constructor(private readonly needs: PageUploadsNeeds) {}

  async start(page: ShellPage, input: UploadStartInput): Promise<TransferTaskSnapshot> {
    const { taskId, filePath, fileSize, fileMark, goesFirst, uploadInfo } = input;
    const started = makeUploadStartSnapshot(taskId, input.fileName, fileSize);
    this.statistics.countSent();
    try {
      const channelCount = this.needs.membership.resolveUploadChannelCount(uploadInfo.channelCount);
      const { service, fileId } = await this.begin(
        page,
        started,
        filePath,
        (service, order) =>
          service.createUpload({
            ...order,
            fileSize,
            fileMark,
            goesFirst,
            uploadInfo: { ...uploadInfo, channelCount },
          }),
        event => afterUploadEvent(event, started, uploadInfo),
      );
      service.startUpload(fileId);
      log.info('[upload-handler] started task:', taskId);
      return started;
    } catch (error) {
      if (isClosing(error)) return noAnswer;
      log.error('[upload-handler] start failed:', error);
      return { ...started, ...(await startFailure(error, input)) };
    }
  }

  async startSha(page: ShellPage, input: ShaStartInput): Promise<ShaStartAnswer> {
    const { taskId, filePath, fileSize, blockSize } = input;
    const started = makeUploadStartSnapshot(taskId, path.basename(filePath), fileSize);
    this.statistics.countHashed();
    try {
      const { service, fileId } = await this.begin(
        page,
        started,
        filePath,
        (service, order) => service.createEncrypt(order),
        event => afterShaEvent(event, started),
      );
      service.startEncrypt(fileId, blockSize);
      log.info('[upload-handler] sha started task:', taskId);
      return { fileId, snapshot: started };
    } catch (error) {
      if (isClosing(error)) return noAnswer;
      log.error('[upload-handler] sha start failed:', error);
      const errorCode = TransferErrorCode.ENGINE_START_FAILED;
      const why = snapshotFailure('hash/failed', eventWordsOf(error));
      return { fileId: '', snapshot: { ...started, status: 'failed', errorCode, ...why } };
    }
  }

  stopSha(taskId: string, fileId: string): void {
    if (this.runs.get(taskId)?.fileId === fileId) this.stop(taskId);
  }

  /**
   * The host keeps nothing of it: the page goes on with a new start. What the service is just taking over, it may list all
   * the same. The next run of the file waits for that, so that the page can see what has come of it.
   */
  pause(taskId: string): void {
    const run = this.runs.get(taskId);
    if (run?.service.isCommitting(run.fileId)) {
      run.isLeft = true;
      giveUpAfter(longestLeaveMs, () => this.runs.get(taskId) === run && this.stop(taskId));
    } else this.stop(taskId);
  }

  /** True when the file is in the cloud all the same. */
  async cancel(taskId: string): Promise<boolean> {
    const run = this.runs.get(taskId);
    if (!run) return false;
    if (run.service.isCommitting(run.fileId)) return new Promise(resolve => run.awaiting.push(resolve));
    this.needs.broadcast.broadcast({ ...makeUploadStartSnapshot(taskId, run.name, 0), status: 'canceled' });
    this.stop(taskId);
    return false;
  }

  /** When the account ends. */
  stopAll(): void {
    for (const taskId of this.runs.keys()) this.stop(taskId);
  }

  /** Answers when the engine has the task. Its page hears what `after` makes of each event. */
  private async begin(
    page: ShellPage,
    started: TransferTaskSnapshot,
    filePath: string,
    create: (service: UploadService, order: UploadOrder) => UploadRegistration,
    after: (event: TransferEngineEvent) => Partial<TransferTaskSnapshot>,
  ): Promise<Run> {
    const { engines, broadcast, powerSave } = this.needs;
    const taskId = started.id;
    this.needs.rememberEditPath(filePath);
    this.stop(taskId);
    const service = engines.getUploadService();
    const isCurrent = () => this.runs.get(taskId) === run;
    const { fileId, ready } = create(service, {
      taskId,
      filePath,
      assertOwner() {
        if (!isCurrent() || page.destroyed || engines.getUploadService() !== service)
          throw new HostFailure('upload/ended');
      },
      callback: event => {
        if (!isCurrent()) return;
        if (!run.isLeft) broadcast.broadcast({ ...started, ...after(event) });
        if (event.type !== 'process') this.release(taskId, event.type === 'done');
      },
    });
    const left = [...this.runs.values()]
      .filter(other => other.isLeft && other.filePath === filePath)
      .map(({ awaiting }) => new Promise(resolve => awaiting.push(resolve)));
    const run: Run = { page, service, name: started.name, filePath, fileId, awaiting: [] };
    this.runs.set(taskId, run);
    this.follow(page);
    broadcast.register(taskId, page);
    powerSave.track(taskId, page);
    try {
      await ready;
      await Promise.all(left);
      if (!isCurrent()) throw new HostFailure('upload/ended');
      return run;
    } catch (error) {
      if (isCurrent()) this.release(taskId);
      throw error;
    }
  }

  /**
   * A page that was loaded anew shows its uploads as cut off, and sends them again or something newer. What is still on
   * its way must not arrive after that.
   */
  private follow(page: ShellPage): void {
    if (this.followed.has(page)) return;
    this.followed.add(page);
    page.navigated.on(() => {
      for (const [taskId, run] of this.runs) if (run.page === page) this.stop(taskId);
    });
  }

  private stop(taskId: string): void {
    const run = this.runs.get(taskId);
    if (!run) return;
    run.service.stopUpload(run.fileId);
    run.service.stopEncrypt(run.fileId);
    this.release(taskId);
  }

  private release(taskId: string, isThere = false): void {
    for (const tell of this.runs.get(taskId)?.awaiting ?? []) tell(isThere);
    this.runs.delete(taskId);
    this.needs.broadcast.unregister(taskId);
    this.needs.powerSave.untrack(taskId);
  }
}
