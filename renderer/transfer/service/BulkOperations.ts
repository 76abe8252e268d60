import { OneByOne } from '../../../common/OneByOne';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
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
import { trimmedHistory } from '../persistence/trimHistory';
import type { TransferAttemptTracker } from '../tracking/TransferAttemptTracker';
import { bucketOf, type TransferState, transferActions } from '../transferSlice';
import type { UploadIntake } from '../upload/UploadIntake';
import type { UploadRequeue } from '../upload/UploadRequeue';
import type { UploadRetries } from '../upload/UploadRetries';
import type { UploadScheduler } from '../upload/UploadScheduler';
import type { TaskControls } from './TaskControls';
import type { TransferCore } from './TransferCore';

interface Needs {
  platform: PlatformAdapter;
  core: TransferCore;
  controls: TaskControls;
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
  /** A failed task was removed by its user. */
  onTaskDismissed(taskId: string, journeyId?: string): void;
}

const log = createLogger('TransferService');

/** The page draws in between. */
const tasksAtOnce = 20;
const pausesInFlight = 8;

const hasStatus =
  (...statuses: TransferTaskStatus[]) =>
  ({ status }: TransferTaskSnapshot) =>
    statuses.includes(status);

const isFailed = hasStatus('failed', 'canceled');
const isActive = hasStatus('running', 'preparing', 'queued', 'paused');
const isNoEdit = ({ nativeEditFileId }: TransferTaskSnapshot) => !nativeEditFileId;
const breath = () => new Promise(resolve => setTimeout(resolve));

/** What a person does with all tasks at once. Each such wish waits until the one before it is done. */
export class BulkOperations {
  private readonly turns = new OneByOne();
  private isReloading = false;

  constructor(private readonly needs: Needs) {}

  async retryAllFailed(direction?: TransferDirection): Promise<void> {
    const state = this.state();
    const { uploadRetries, downloadRetries, offline } = this.needs;
    if (direction !== 'download') {
      // One by one, thousands would take a minute.
      const others = await uploadRetries.retryUploads(state.uploads.filter(isFailed));
      await this.each(others, 'retryAllFailed: retryUpload', ({ id }) => uploadRetries.retryUpload(id));
    }
    if (direction === 'upload') return;
    const failed = state.downloads.filter(isFailed);
    await this.each(
      this.withoutDescendantsOfRetryingFolders(state.downloads, failed, failed),
      'retryAllFailed: retryDownload',
      ({ id }) => downloadRetries.retryDownload(id),
    );
    const failedOffline = state.offline.filter(isFailed);
    await this.each(failedOffline, 'retryAllFailed: continueOfflineTask', task => offline.retry(task));
    // Polling ended when nothing ran any more.
    if (failedOffline.length) offline.startPolling();
  }

  startAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.start(direction));
  }

  pauseAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.pause(direction));
  }

  /** Before the page is loaded anew. Saved edits go on by themselves then, unless somebody has paused them. */
  pauseForReload(): Promise<void> {
    this.isReloading = true;
    return this.turns.take(() => this.pause(undefined, isNoEdit));
  }

  /** The page goes now. What a busy machine has left of that pause is done without waiting for the host. */
  finishPauseForReload(): void {
    const state = this.state();
    if (!this.isReloading) return;
    const left = [...state.uploads.filter(isNoEdit), ...state.downloads].filter(
      hasStatus('running', 'queued', 'preparing'),
    );
    // Uploads end there with the page.
    for (const { id, direction, status } of left)
      if (direction === 'download' && status === 'running')
        void this.needs.platform.download.pause(id).catch(() => {});
    this.showPaused(left);
  }

  cancelAll(direction?: TransferDirection): Promise<void> {
    return this.turns.take(() => this.cancel(direction));
  }

  clearAllFailed(): void {
    const { onTaskDismissed, tracker, scheduler } = this.needs;
    const state = this.state();
    for (const direction of ['upload', 'download'] as const) {
      const failed = state[bucketOf(direction)].filter(
        task => isFailed(task) && !scheduler.hasMoreToCome(task.id),
      );
      for (const { id } of failed.filter(hasStatus('failed'))) onTaskDismissed(id, tracker.getJourneyId(id));
      this.forget(direction, failed);
    }
    this.removeOffline(state.offline.filter(isFailed), 'clearAllFailed');
  }

  clearAllCompleted(): void {
    const state = this.state();
    this.forget('upload', state.uploads.filter(hasStatus('completed')));
    this.forget('download', state.downloads.filter(hasStatus('completed')));
    this.removeOffline(state.offline.filter(hasStatus('completed')), 'clearAllCompleted');
  }

  /** The list keeps as many finished tasks as the next run would find. */
  trimHistory(direction: TransferDirection): void {
    const tasks = this.state()[bucketOf(direction)];
    this.forget(direction, [...trimmedHistory(tasks)]);
  }

  private forget(direction: TransferDirection, tasks: readonly TransferTaskSnapshot[]): void {
    const { controls, tracker, core } = this.needs;
    const ids = tasks.map(({ id }) => id);
    for (const id of ids) {
      tracker.forgetTask(id);
      controls.cleanupTaskResources(id, direction);
    }
    if (ids.length) core.dispatch(transferActions.tasksRemoved({ ids, bucket: bucketOf(direction) }));
  }

  /** Their rows go as the service answers. */
  private removeOffline(tasks: TransferTaskSnapshot[], operation: string): void {
    for (const { id } of tasks) {
      void this.attempt(`${operation}: removeOfflineTask(${id})`, () => this.needs.offline.remove(id));
    }
  }

  private async start(direction?: TransferDirection): Promise<void> {
    const { scheduler, uploadScheduler, intake, requeue, downloadContexts, controls, progress } = this.needs;
    if (direction !== 'download') {
      uploadScheduler.resume();
      intake.resumeIntakes();
    }
    const pausing = new Set<string>();
    if (direction !== 'upload') {
      for (const id of downloadContexts.pauses.keys()) pausing.add(id);
      downloadContexts.pauses.clear();
      progress.remember();
      scheduler.resume();
    }

    const state = this.state();
    const pausedUploads = direction === 'download' ? [] : state.uploads.filter(hasStatus('paused'));
    const pausedDownloads =
      direction === 'upload' ? [] : state.downloads.filter(task => this.isLeftPaused(task, pausing));
    for (const { id } of pausedDownloads) {
      const restored = downloadContexts.restored.get(id);
      if (restored) restored.paused = false;
    }
    if (pausedUploads.length)
      await this.attempt('startAll: requeue', () => requeue.requeue(pausedUploads, 'paused'));
    // Before the downloads, which may take long: what fails meanwhile says in its row first what another try would do.
    const retried =
      direction !== 'download' &&
      this.attempt('startAll: retryAllFailed', () => this.retryAllFailed('upload'));
    const failed = state.downloads.filter(isFailed);
    await this.each(
      this.withoutDescendantsOfRetryingFolders(state.downloads, pausedDownloads, failed),
      'startAll: resume',
      ({ id }) => controls.resume(id, 'download'),
    );
    await retried;
    if (direction !== 'upload') await this.retryAllFailed('download');
  }

  /** The scheduler has not gone on with it by itself. */
  private isLeftPaused(task: TransferTaskSnapshot, pausing: ReadonlySet<string>): boolean {
    const isUnfinished = hasStatus('queued', 'preparing', 'running', 'paused')(task);
    if (!isUnfinished || (task.status !== 'paused' && !pausing.has(task.id))) return false;
    const held = this.needs.scheduler.getTaskStatus(task.id);
    return held === undefined || held === 'submitted' || held === 'downloading';
  }

  private async pause(
    direction?: TransferDirection,
    isMeant = (_upload: TransferTaskSnapshot) => true,
  ): Promise<void> {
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
    if (direction !== 'download') {
      await this.pausePreparing(isMeant);
      await this.pauseRunning('upload', this.state().uploads.filter(hasStatus('running')).filter(isMeant));
    }
    if (direction === 'upload') return;
    const running = this.state().downloads.filter(
      task => inScope(task) && (hasStatus('running')(task) || this.isSubmitted(task.id)),
    );
    await this.pauseRunning('download', running);
    this.showPaused(
      this.state().downloads.filter(task => inScope(task) && hasStatus('queued', 'preparing')(task)),
    );
  }

  /** Uploads that have not begun to move: they leave their scheduler, and a start queues them anew. */
  private async pausePreparing(isMeant: (upload: TransferTaskSnapshot) => boolean): Promise<void> {
    const { platform, core, uploadScheduler } = this.needs;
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
  }

  private showPaused(tasks: TransferTaskSnapshot[]): void {
    if (!tasks.length) return;
    for (const { id } of tasks) this.needs.tracker.pause(id);
    const paused = tasks.map(task => ({ ...task, status: 'paused' as const }));
    this.needs.core.dispatch(transferActions.tasksUpserted(paused));
  }

  private async pauseRunning(direction: TransferDirection, tasks: TransferTaskSnapshot[]): Promise<void> {
    const { controls, tracker } = this.needs;
    for (const { id } of tasks) tracker.pause(id);
    await inFlight(tasks, async ({ id }) => {
      const rows = this.state()[bucketOf(direction)];
      const isRunning = rows.find(row => row.id === id)?.status === 'running';
      if (!isRunning && !(direction === 'download' && this.isSubmitted(id))) return;
      await this.attempt(`pauseAll: pause(${id}, ${direction})`, () => controls.pause(id, direction));
    });
  }

  private async cancel(direction?: TransferDirection): Promise<void> {
    const { hostQueue, scheduler, uploadScheduler, intake, downloadIntake, tracker, controls } = this.needs;
    const state = this.state();
    const uploads = direction === 'download' ? [] : state.uploads.filter(isActive);
    const canceled = (direction === 'upload' ? [] : activeWithContents(state.downloads)).map(task => ({
      id: task.id,
      isOver: !isActive(task),
      isSameAttempt: task.isDir || task.parentId ? undefined : scheduler.captureTaskAttempt(task.id),
    }));
    if (direction !== 'download') {
      for (const { id } of uploads) tracker.settleCancelled(id, 'cancel_upload');
      intake.cancelIntakes();
      uploadScheduler.pause();
      uploadScheduler.cancelAll();
    }
    if (direction !== 'upload') {
      for (const { id } of canceled) {
        for (const descendant of scheduler.getDescendantTaskIds(id))
          tracker.settleCancelled(descendant, 'cascade_parent');
        tracker.settleCancelled(id, 'cancel');
      }
      downloadIntake.cancelIntakes();
      scheduler.cancelAll();
      await hostQueue.withdraw('canceled');
    }
    const arriving = uploads.filter(({ id }) => controls.mayArrive(id));
    await this.remove(
      'upload',
      uploads.filter(upload => !arriving.includes(upload)),
    );
    // A download that was started anew meanwhile stays.
    await this.remove('download', canceled, ({ isSameAttempt }) => isSameAttempt?.() !== false);
    await Promise.all(arriving.map(({ id }) => controls.removeTask(id, 'upload')));
  }

  private async remove<Task extends { id: string; isOver?: boolean }>(
    direction: TransferDirection,
    tasks: readonly Task[],
    isWanted: (task: Task) => boolean = () => true,
  ): Promise<void> {
    const removed: string[] = [];
    for (const [at, task] of tasks.entries()) {
      if (isWanted(task)) {
        this.needs.controls.deactivateTask(task.id, direction, !task.isOver);
        removed.push(task.id);
      }
      if (at % tasksAtOnce === tasksAtOnce - 1) await breath();
    }
    if (removed.length)
      this.needs.core.dispatch(transferActions.tasksRemoved({ ids: removed, bucket: bucketOf(direction) }));
  }

  /** A folder that is queued anew finds all that is in it by itself. */
  private withoutDescendantsOfRetryingFolders(
    all: readonly TransferTaskSnapshot[],
    candidates: TransferTaskSnapshot[],
    pool: readonly TransferTaskSnapshot[],
  ): TransferTaskSnapshot[] {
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
    const parents = new Map(all.map(({ id, parentId }) => [id, parentId]));
    return candidates.filter(({ id }) => {
      let parent = parents.get(id);
      for (let child = id; parent && child.startsWith(`${parent}-`); parent = parents.get(child)) {
        if (folders.has(parent)) return false;
        child = parent;
      }
      return true;
    });
  }

  /** It waits in the host's queue. */
  private isSubmitted(taskId: string): boolean {
    return this.needs.scheduler.getTaskStatus(taskId) === 'submitted';
  }

  private state(): TransferState {
    return this.needs.core.getTransferStateView();
  }

  private async each(
    tasks: readonly TransferTaskSnapshot[],
    action: string,
    work: (task: TransferTaskSnapshot) => Promise<unknown>,
  ): Promise<void> {
    for (const [at, task] of tasks.entries()) {
      await this.attempt(`${action}(${task.id})`, () => work(task));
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

/** A folder goes with all that lies in it: what is done there, too. In the list it stands before that. */
function activeWithContents(downloads: readonly TransferTaskSnapshot[]): TransferTaskSnapshot[] {
  const ids = new Set<string | undefined>();
  return downloads.filter(task => {
    const isChosen = isActive(task) || (task.parentId !== undefined && ids.has(task.parentId));
    if (isChosen) ids.add(task.id);
    return isChosen;
  });
}

async function inFlight<Task>(tasks: readonly Task[], work: (task: Task) => Promise<void>): Promise<void> {
  const left = tasks.values();
  const worker = async () => {
    for (const task of left) await work(task);
  };
  await Promise.all(Array.from({ length: Math.min(pausesInFlight, tasks.length) }, worker));
}
