import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { inWords } from '../../foundation/errors';
import { getTransferPerfReporter } from '../../telemetry/perfReporter';
import { extractTransferErrorCode, stageOfErrorCode } from '../model/errorCodes';
import { DownloadLinkExpiredError, TransferError } from '../model/errors';
import type { PrioritySemaphore } from '../model/PrioritySemaphore';
import { dropLink, hasFixedLink, isFresh } from './links';
import type { ScheduledDownload, SchedulerDeps } from './records';
import type { IsCurrent, TaskStates } from './TaskStates';

const mostExpiredLinks = 2;
const expiredCodes = new Set<number | undefined>([400, 403, 200_400, 200_403]);

/** The link has died, perhaps while it was used. */
export const isRefusedLink = ({ status, errorCode, failureDiag }: TransferTaskSnapshot): boolean =>
  status === 'failed' && (expiredCodes.has(errorCode) || expiredCodes.has(failureDiag?.httpStatus));

/** A new link may help. */
export const isExpiredLink = (task: ScheduledDownload, snapshot: TransferTaskSnapshot): boolean =>
  isRefusedLink(snapshot) && !task.canceled && !hasFixedLink(task) && task.expiredLinks < mostExpiredLinks;

/** Hands files that have a link to the host, and follows them to their end. */
export class HostDownloads {
  constructor(
    private readonly states: TaskStates,
    private readonly slots: PrioritySemaphore,
    private readonly deps: Pick<SchedulerDeps, 'startDownload' | 'onPackCompleted'>,
    /** So many more downloads may wait on the host. */
    private readonly queueLength: number,
    private readonly resume: (task: ScheduledDownload) => void,
  ) {}

  /** True when the task needs a new link. */
  async run(task: ScheduledDownload, isCurrent: IsCurrent): Promise<boolean> {
    await this.slots.acquire();
    try {
      if (!this.states.goesOn(task, isCurrent)) return false;
      // The wait may have been long.
      if (task.status !== 'ready' || !isFresh(task)) return true;
      return await this.download(task, isCurrent);
    } finally {
      this.slots.release();
      if (isCurrent()) {
        const isResumed = task.resumeAfterPause && task.status === 'paused';
        task.resumeAfterPause = false;
        if (isResumed) this.resume(task);
      }
    }
  }

  private async download(task: ScheduledDownload, isCurrent: IsCurrent): Promise<boolean> {
    const { states, queueLength } = this;
    const { input, expiresAt } = task.link!;
    const wait = queueLength ? { expiresAt, limit: this.slots.limit - queueLength } : undefined;
    const perf = getTransferPerfReporter();
    const startedAt = performance.now();
    states.move(task, wait ? 'submitted' : 'downloading');
    if (!wait) states.showSoon(task);
    let snapshot: TransferTaskSnapshot;
    try {
      const onFrame = (frame: TransferTaskSnapshot) => this.takeFrame(task, isCurrent, frame);
      snapshot = await this.deps.startDownload(input, onFrame, wait);
    } catch (error) {
      if (!isCurrent()) return false;
      if (error instanceof DownloadLinkExpiredError) {
        this.awaitNewLink(task);
        return true;
      }
      perf.count('download', 'fail');
      const errorCode = extractTransferErrorCode(error, TransferErrorCode.ENGINE_START_FAILED);
      states.fail(task, { error, errorCode, failStage: 'start_ipc' });
      return false;
    }
    if (task.canceled) perf.count('download', 'cancel');
    if (!isCurrent()) return false;
    if (isExpiredLink(task, snapshot)) {
      task.expiredLinks++;
      this.awaitNewLink(task);
      states.show(task);
      return true;
    }
    this.end(task, snapshot);
    if (task.status === 'done') {
      perf.record('download', 'download', performance.now() - startedAt);
      perf.count('download', 'done');
    } else if (task.status === 'failed') perf.count('download', 'fail');
    return false;
  }

  /** The row has been told by the host already. */
  private takeFrame(task: ScheduledDownload, isCurrent: IsCurrent, frame: TransferTaskSnapshot): void {
    if (!isCurrent() || frame.status === 'canceled' || isExpiredLink(task, frame)) return;
    if (frame.downloadTargetAssigned) task.localFilePath = frame.localFilePath;
    this.states.setLoaded(task, frame.loadedBytes);
    if (task.status !== 'submitted' || frame.status !== 'running') return;
    this.states.move(task, 'downloading');
    this.states.count(task);
  }

  private awaitNewLink(task: ScheduledDownload): void {
    dropLink(task);
    if (task.resumeAfterPause) {
      task.pauseRequested = false;
      task.continueWhilePaused = this.states.isPaused;
    }
    this.states.move(task, 'waiting');
  }

  private end(task: ScheduledDownload, snapshot: TransferTaskSnapshot): void {
    const { status, errorCode, errorMessage, failure } = snapshot;
    const { states } = this;
    if (status === 'canceled') {
      // The host lets go of everything when the account or the client ends. Nobody here has given the task up: its row
      // stays as it is, and a start of all goes on with it.
      states.move(task, 'paused');
      return;
    }
    if (status === 'completed') {
      task.link = undefined;
      states.move(task, 'done');
      if (task.input.packItems) this.deps.onPackCompleted(task.input.taskId);
    } else if (status === 'paused') states.move(task, 'paused');
    else {
      const words = errorMessage ? { message: errorMessage, failure } : inWords('download/failed');
      const error = new TransferError({ code: 'transfer/download_failed', ...words });
      Object.assign(task, { error, errorCode, failStage: stageOfErrorCode(errorCode) });
      states.move(task, 'failed');
    }
    states.count(task);
  }
}
