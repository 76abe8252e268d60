import { OneByOne } from '../../../common/OneByOne';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { batchesOf } from '../../drive/services/batches';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { DownloadContexts } from '../download/DownloadContexts';
import type { DownloadIntake } from '../download/DownloadIntake';
import type { DownloadRetries } from '../download/DownloadRetries';
import type { DownloadScheduler } from '../download/DownloadScheduler';
import type { HostQueue } from '../download/HostQueue';
import type { ResumeProgress } from '../download/ResumeProgress';
import type { TransferDirection } from '../model/records';
import type { OfflineDownloads } from '../offline/OfflineDownloads';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { bucketOf, type TransferState, transferActions } from '../transferSlice';
import { isNewChoice } from '../upload/Replacements';
import type { UploadIntake } from '../upload/UploadIntake';
import type { UploadRequeue } from '../upload/UploadRequeue';
import type { UploadRetries } from '../upload/UploadRetries';
import type { UploadScheduler } from '../upload/UploadScheduler';
import type { ListClearing } from './ListClearing';
import type { TaskControls } from './TaskControls';
import type { TransferCore } from './TransferCore';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  controls: TaskControls;
  clearing: ListClearing;
  progress: ResumeProgress;
  tracker: TransferAttemptTracker;
  intake: UploadIntake;
  requeue: UploadRequeue;
  uploadRetries: UploadRetries;
  uploadScheduler: UploadScheduler;
  downloadContexts: DownloadContexts;
  downloadIntake: DownloadIntake;
  downloadRetries: DownloadRetries;
  hostQueue: HostQueue;
  scheduler: DownloadScheduler;
  offline: OfflineDownloads;
}

const log = createLogger('TransferService');

type Tasks = readonly TransferTaskSnapshot[];
type IsMeant = (task: TransferTaskSnapshot) => boolean;

/** The page draws in between. */
const tasksAtOnce = 20;
const rowsAtOnce = 500;
const pausesInFlight = 8;

const hasStatus =
  (...statuses: TransferTaskStatus[]): IsMeant =>
  ({ status }) =>
    statuses.includes(status);

const isFailed = hasStatus('failed', 'canceled');
const isPaused = hasStatus('paused');
const isUnderWay = hasStatus('running', 'preparing', 'queued');
const isActive: IsMeant = task => isUnderWay(task) || isPaused(task);
const isAny: IsMeant = () => true;
/** Neither an edit nor an empty folder, which is made by a single request. */
const isPlainFile: IsMeant = ({ nativeEditFileId, isDir }) => !nativeEditFileId && !isDir;
const breath = () => new Promise(resolve => setTimeout(resolve));

/**
 * What a person does with all tasks at once, or with those that are selected. Each such wish waits until the one before it
 * is done. Whatever is not selected goes on, also what has no row yet.
 */
export class BulkOperations {
  private readonly turns = new OneByOne();
  /** Failed uploads that wait to be tried again one by one. Most are empty folders. */
  private readonly toRetry = new Set<string>();
  private isRetrying = false;
  private isReloading = false;

  constructor(private readonly needs: Needs) {}

  retryAllFailed(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.retryFailed(direction));
  }

  startAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.start(direction));
  }

  startSelected(ids: readonly string[]): Promise<void> {
    return this.withSelected(ids, async isSelected => {
      const { uploads, downloads } = this.state();
      await this.startUploads(uploads.filter(isSelected));
      const chosen = downloads.filter(isSelected);
      const failed = chosen.filter(isFailed);
      await this.resumeDownloads(chosen.filter(isPaused), failed);
      await this.retryDownloads(failed);
    });
  }

  pauseAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.pause(direction));
  }

  /** Of a folder, only the files that are selected themselves. */
  pauseSelected(ids: readonly string[]): Promise<void> {
    const { core, scheduler } = this.needs;
    return this.withSelected(ids, async isSelected => {
      await this.pauseUploads(isSelected);
      const files = this.state().downloads.filter(
        task => isSelected(task) && isUnderWay(task) && !task.isDir,
      );
      const notOnHost = new Set(files.filter(({ id }) => scheduler.pauseTask(id)));
      for (const { id } of notOnHost) core.pausedTasks.add(id);
      this.showPaused([...notOnHost]);
      await this.pauseOnHost(
        'download',
        files.filter(task => !notOnHost.has(task)),
      );
    });
  }

  /** Before the page is loaded anew. Saved edits go on by themselves then, unless somebody has paused them. */
  pauseForReload(): Promise<void> {
    this.isReloading = true;
    return this.turns.take(() => this.pause(undefined, isPlainFile));
  }

  /** The page goes now. What a busy machine has left of that pause is done without waiting for the host. */
  finishPauseForReload(): void {
    const state = this.state();
    if (!this.isReloading) return;
    const left = [...state.uploads.filter(isPlainFile), ...state.downloads].filter(isUnderWay);
    // Uploads end there with the page.
    for (const { id, direction, status } of left)
      if (direction === 'download' && status === 'running')
        void this.needs.platform.download.pause(id).catch(() => {});
    this.showPaused(left);
  }

  /** Canceled tasks leave the list. */
  cancelAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.cancel(direction));
  }

  /** Canceled tasks stay in the list. */
  cancelSelected(ids: readonly string[]): Promise<void> {
    const { controls, clearing, uploadScheduler } = this.needs;
    return this.withSelected(ids, async isSelected => {
      const { uploads, downloads, offline } = this.state();
      clearing.removeOffline(offline.filter(isSelected));
      this.stopRetries(isSelected);

      const chosen = uploads.filter(isActive).filter(isSelected);
      // None of them begins while others are canceled, and none waits for one that may have arrived already.
      for (const { id } of chosen) uploadScheduler.cancel(id);
      const ends: Promise<void>[] = [];
      await inParts(chosen, part => {
        ends.push(this.attempt('cancelSelected', () => controls.cancelUploads(part)));
      });

      const folders = new Set<string | undefined>(
        downloads.filter(task => task.isDir && isSelected(task)).map(({ id }) => id),
      );
      const outermost = downloads.filter(task => isSelected(task) && !folders.has(task.parentId));
      await inParts(outermost, part => controls.cancelDownloads(part.map(({ id }) => id)));
      await Promise.all(ends);
    });
  }

  /** Knows the selected tasks by their journeys: an upload that is started anew has another id. */
  private withSelected(ids: readonly string[], work: (isSelected: IsMeant) => Promise<void>): Promise<void> {
    const { tracker } = this.needs;
    const selected = new Set(ids.map(id => tracker.journeyOf(id)));
    return this.turns.take(() => work(({ id }) => selected.has(tracker.journeyOf(id))));
  }

  private async start(direction?: TransferDirection): Promise<void> {
    const { scheduler, uploadScheduler, intake, downloadContexts, progress } = this.needs;
    let started: Promise<void> | undefined;
    if (direction !== 'download') {
      uploadScheduler.resume();
      intake.resumeIntakes();
      started = this.attempt('startAll: uploads', () => this.startUploads(this.state().uploads));
    }
    if (direction !== 'upload') {
      const pausing = new Set(downloadContexts.pauses.keys());
      downloadContexts.pauses.clear();
      progress.remember();
      scheduler.resume();
      const { downloads } = this.state();
      const left = downloads.filter(task => this.isLeftPaused(task, pausing));
      await this.resumeDownloads(left, downloads.filter(isFailed));
    }
    await started;
    if (direction !== 'upload') await this.retryFailed('download');
  }

  private async retryFailed(direction?: TransferDirection): Promise<void> {
    const state = this.state();
    if (direction !== 'download') await this.retryUploads(state.uploads.filter(isFailed));
    if (direction === 'upload') return;
    await this.retryDownloads(state.downloads.filter(isFailed));
    void this.retryOffline(state.offline.filter(isFailed));
  }

  /** The service does these, and no other wish waits for its answers. */
  private async retryOffline(failed: Tasks): Promise<void> {
    const { offline } = this.needs;
    for (const task of failed)
      await this.attempt(`retryAllFailed: continueOfflineTask(${task.id})`, () => offline.retry(task));
    // Polling ended when nothing ran any more.
    if (failed.length) offline.startPolling();
  }

  /** The scheduler has not gone on with it by itself. */
  private isLeftPaused(task: TransferTaskSnapshot, pausing: ReadonlySet<string>): boolean {
    if (!isPaused(task) && !(isUnderWay(task) && pausing.has(task.id))) return false;
    const held = this.needs.scheduler.getTaskStatus(task.id);
    return held === undefined || held === 'submitted' || held === 'downloading';
  }

  /** Paused uploads go on, and failed ones are tried again. */
  private async startUploads(uploads: Tasks): Promise<void> {
    const paused = uploads.filter(isPaused);
    await this.attempt('startAll: requeue', () => this.needs.requeue.requeueInParts(paused, 'paused'));
    await this.retryUploads(uploads.filter(isFailed));
  }

  private async retryUploads(failed: Tasks): Promise<void> {
    for (const { id } of await this.needs.uploadRetries.retryUploads(failed)) this.toRetry.add(id);
    // No other wish waits until the service has made all empty folders.
    if (!this.isRetrying) void this.retryOneByOne();
  }

  private async retryOneByOne(): Promise<void> {
    this.isRetrying = true;
    for (const id of this.toRetry) {
      this.toRetry.delete(id);
      const row = this.needs.core.rowOf(id, 'upload');
      // A newer upload may have taken its place meanwhile.
      if (!row || isNewChoice(row)) continue;
      await this.attempt(`retryAllFailed: retryUpload(${id})`, () =>
        this.needs.uploadRetries.retryUpload(id),
      );
      await breath();
    }
    this.isRetrying = false;
  }

  /** Uploads that haven't had their turn stay as they are. */
  private stopRetries(isMeant: IsMeant): void {
    for (const { id } of this.state().uploads.filter(isMeant)) this.toRetry.delete(id);
  }

  /** `failed` are those that will be tried again after this. */
  private async resumeDownloads(paused: Tasks, failed: Tasks): Promise<void> {
    const { controls, downloadContexts } = this.needs;
    for (const { id } of paused) {
      const restored = downloadContexts.restored.get(id);
      if (restored) restored.paused = false;
    }
    await inParts(this.withoutDescendantsOfRetryingFolders(paused, failed), part => {
      const others = controls.resumeDownloads(part.map(({ id }) => id));
      return this.each(others, 'startAll: resume', id => controls.resume(id, 'download'));
    });
  }

  private async retryDownloads(failed: Tasks): Promise<void> {
    const { downloadRetries } = this.needs;
    await inParts(this.withoutDescendantsOfRetryingFolders(failed, failed), part => {
      const others = downloadRetries.retryDownloads(part);
      return this.each(others, 'retryAllFailed: retryDownload', id => downloadRetries.retryDownload(id));
    });
  }

  private async pause(direction?: TransferDirection, isMeant = isAny): Promise<void> {
    const { hostQueue, scheduler, uploadScheduler, intake, downloadIntake } = this.needs;
    const state = this.state();
    const known = new Set(state.downloads.filter(isActive).map(({ id }) => id));
    const inScope = ({ id }: TransferTaskSnapshot) => !hostQueue.isUsed || known.has(id);

    if (direction !== 'download') {
      intake.pauseIntakes();
      uploadScheduler.pause();
    }
    if (direction !== 'upload') {
      downloadIntake.pauseIntakes();
      scheduler.pause();
      const waiting = [...known].filter(id => this.isSubmitted(id));
      if (waiting.length) await hostQueue.withdraw('paused', waiting);
    }
    if (direction !== 'download') await this.pauseUploads(isMeant);
    if (direction === 'upload') return;
    const running = this.state().downloads.filter(
      task => inScope(task) && (hasStatus('running')(task) || this.isSubmitted(task.id)),
    );
    await this.pauseOnHost('download', running);
    this.showPaused(
      this.state().downloads.filter(task => inScope(task) && hasStatus('queued', 'preparing')(task)),
    );
  }

  /** Uploads that have not begun to move leave their scheduler, and a start queues them anew. */
  private async pauseUploads(isMeant: IsMeant): Promise<void> {
    const { platform, core, uploadScheduler } = this.needs;
    this.stopRetries(isMeant);
    const waiting = this.state().uploads.filter(hasStatus('queued', 'preparing')).filter(isMeant);
    const onHost = waiting.filter(({ id, status }) => status === 'preparing' && core.handles.has(id));
    for (const { id } of onHost) {
      core.pausedTasks.add(id);
      core.release(id);
    }
    for (const { id } of waiting) uploadScheduler.cancel(id);
    this.showPaused(waiting);
    await inFlight(onHost, ({ id }) =>
      this.attempt(`pauseAll: pause preparing(${id})`, () => platform.upload.pause(id)),
    );
    await this.pauseOnHost('upload', this.state().uploads.filter(hasStatus('running')).filter(isMeant));
  }

  private showPaused(tasks: Tasks): void {
    if (!tasks.length) return;
    for (const { id } of tasks) this.needs.tracker.pause(id);
    const paused = tasks.map(task => ({ ...task, status: 'paused' as const }));
    this.needs.core.dispatch(transferActions.tasksUpserted(paused));
  }

  private async pauseOnHost(direction: TransferDirection, tasks: Tasks): Promise<void> {
    const { core, controls, tracker } = this.needs;
    for (const { id } of tasks) tracker.pause(id);
    await inFlight(tasks, async ({ id }) => {
      const row = core.rowOf(id, direction);
      if (!(row && isUnderWay(row)) && !(direction === 'download' && this.isSubmitted(id))) return;
      await this.attempt(`pauseAll: pause(${id}, ${direction})`, () => controls.pause(id, direction));
    });
  }

  private async cancel(direction?: TransferDirection): Promise<void> {
    const { hostQueue, scheduler, uploadScheduler, intake, downloadIntake, tracker, controls } = this.needs;
    const state = this.state();
    const uploads = direction === 'download' ? [] : state.uploads.filter(isActive);
    const downloads = direction === 'upload' ? [] : activeWithContents(state.downloads);
    const attempts = new Map(
      downloads
        .filter(({ isDir, parentId }) => !isDir && !parentId)
        .map(({ id }) => [id, scheduler.captureTaskAttempt(id)]),
    );
    if (direction !== 'download') {
      this.toRetry.clear();
      for (const { id } of uploads) tracker.settleCancelled(id, 'cancel_upload');
      intake.cancelIntakes();
      uploadScheduler.pause();
      uploadScheduler.cancelAll();
    }
    // Before all other rows go, which takes a while: what arrives all the same keeps its row.
    const arriving = new Set(uploads.filter(({ id }) => controls.mayArrive(id)));
    const ends = Array.from(arriving, ({ id, status }) =>
      this.attempt(`cancelAll: removeTask(${id})`, () => controls.removeTask(id, 'upload', status)),
    );
    if (direction !== 'upload') {
      for (const { id } of downloads) {
        for (const descendant of scheduler.getDescendantTaskIds(id))
          tracker.settleCancelled(descendant, 'cascade_parent');
        tracker.settleCancelled(id, 'cancel');
      }
      downloadIntake.cancelIntakes();
      scheduler.cancelAll();
      await hostQueue.withdraw('canceled');
    }
    await this.remove(
      'upload',
      uploads.filter(upload => !arriving.has(upload)),
    );
    // A download that was started anew meanwhile stays.
    await this.remove('download', downloads, ({ id }) => attempts.get(id)?.() !== false);
    await Promise.all(ends);
  }

  private async remove(direction: TransferDirection, tasks: Tasks, isMeant = isAny): Promise<void> {
    const removed: string[] = [];
    for (const [at, task] of tasks.entries()) {
      if (isMeant(task)) {
        this.needs.controls.deactivateTask(task.id, direction, task);
        removed.push(task.id);
      }
      if (at % tasksAtOnce === tasksAtOnce - 1) await breath();
    }
    if (removed.length)
      this.needs.core.dispatch(transferActions.tasksRemoved({ ids: removed, bucket: bucketOf(direction) }));
  }

  /** A folder that is queued anew finds all that is in it by itself. */
  private withoutDescendantsOfRetryingFolders(candidates: Tasks, pool: Tasks): Tasks {
    const { scheduler, downloadContexts } = this.needs;
    const folders = new Set(
      pool
        .filter(
          ({ id }) =>
            scheduler.getTaskStatus(id) === undefined && downloadContexts.pending.get(id)?.item.isDir,
        )
        .map(({ id }) => id),
    );
    if (!folders.size) return candidates;
    const parents = new Map(this.state().downloads.map(({ id, parentId }) => [id, parentId]));
    return candidates.filter(({ id }) => {
      let parent = parents.get(id);
      for (let child = id; parent && child.startsWith(`${parent}-`); parent = parents.get(child)) {
        if (folders.has(parent)) return false;
        child = parent;
      }
      return true;
    });
  }

  /** The download waits in the host's queue. */
  private isSubmitted(taskId: string): boolean {
    return this.needs.scheduler.getTaskStatus(taskId) === 'submitted';
  }

  private state(): TransferState {
    return this.needs.core.getTransferStateView();
  }

  private async each(
    ids: readonly string[],
    action: string,
    work: (id: string) => Promise<unknown>,
  ): Promise<void> {
    for (const [at, id] of ids.entries()) {
      await this.attempt(`${action}(${id})`, () => work(id));
      if (at % tasksAtOnce === tasksAtOnce - 1) await breath();
    }
  }

  /** One task that refuses stops no other. */
  private async attempt(action: string, work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      log.error(`[TransferService] ${action} failed:`, error);
    }
  }
}

/** A folder goes with all that lies in it, which stands after it in the list, and also with what is done there. */
function activeWithContents(downloads: Tasks): Tasks {
  const ids = new Set<string | undefined>();
  return downloads.filter(task => {
    const isChosen = isActive(task) || (task.parentId !== undefined && ids.has(task.parentId));
    if (isChosen) ids.add(task.id);
    return isChosen;
  });
}

/** Works on so many tasks together that the list changes seldom, and the page can draw in between. */
async function inParts(tasks: Tasks, work: (part: Tasks) => unknown): Promise<void> {
  for (const part of batchesOf(tasks, rowsAtOnce)) {
    await work(part);
    await breath();
  }
}

async function inFlight<Task>(tasks: readonly Task[], work: (task: Task) => Promise<void>): Promise<void> {
  const left = tasks.values();
  const worker = async () => {
    for (const task of left) await work(task);
  };
  await Promise.all(Array.from({ length: Math.min(pausesInFlight, tasks.length) }, worker));
}
