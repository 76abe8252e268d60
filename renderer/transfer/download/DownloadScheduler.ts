import { TransferErrorCode } from '../../../common/transferErrorCode';
import type { DownloadItem } from '../../drive/services/DiskDownloadService';
import { inWords } from '../../foundation/errors';
import { isOnlineDoc } from '../../foundation/helpers/fileTypes';
import { createLogger } from '../../foundation/log';
import { TransferError } from '../model/errors';
import { PrioritySemaphore } from '../model/PrioritySemaphore';
import type { AddTaskOptions, DownloadTaskInput } from '../model/records';
import { EmptyFiles } from './EmptyFiles';
import { FolderExpansion } from './FolderExpansion';
import { FrameFeed } from './FrameFeed';
import { HostDownloads } from './HostDownloads';
import { LinkRequests } from './LinkRequests';
import { dropLink, fixedLink, hasFixedLink } from './links';
import { PendingSelections, selectionKeyOf } from './PendingSelections';
import type {
  DownloadSchedulerOptions,
  ScheduledDownload,
  ScheduledDownloadStatus,
  SchedulerDeps,
} from './records';
import { folderStatusOf } from './snapshots';
import { type IsCurrent, TaskStates } from './TaskStates';
import { TaskTree } from './TaskTree';

const log = createLogger('DownloadScheduler');

const isOver = ({ status }: ScheduledDownload) => status === 'done' || status === 'failed';

/**
 * Leads each download through its steps. A folder is listed and becomes a task for everything in it; a file gets a link
 * and goes to the host. So many tasks may be in each of these steps at a time.
 */
export class DownloadScheduler {
  private readonly selections = new PendingSelections();
  private readonly feed: FrameFeed;
  private readonly states: TaskStates;
  private readonly linkSlots: PrioritySemaphore;
  private readonly hostSlots: PrioritySemaphore;
  private readonly hostQueueLength: number;
  private readonly folders: FolderExpansion;
  private readonly emptyFiles: EmptyFiles;
  private readonly links: LinkRequests;
  private readonly hostDownloads: HostDownloads;
  private isDisposed = false;

  constructor(
    {
      maxPrefetch = 4,
      maxDownload = 2,
      maxExpand = 2,
      nativeQueueBuffer = 0,
      prefetchBatchSize = 20,
    }: DownloadSchedulerOptions,
    private readonly deps: SchedulerDeps,
    private readonly tree = new TaskTree(),
  ) {
    const { selections } = this;
    const feed = new FrameFeed(deps);
    const states = new TaskStates(tree, feed, selections);
    this.feed = feed;
    this.states = states;
    this.hostQueueLength = nativeQueueBuffer;
    this.linkSlots = new PrioritySemaphore(maxPrefetch);
    this.hostSlots = new PrioritySemaphore(maxDownload + nativeQueueBuffer);
    this.folders = new FolderExpansion(states, new PrioritySemaphore(maxExpand), deps, (inputs, options) =>
      this.addTasks(inputs, options),
    );
    this.emptyFiles = new EmptyFiles(states, deps);
    this.links = new LinkRequests(
      tree,
      states,
      feed,
      this.linkSlots,
      deps.diskDownloadService,
      prefetchBatchSize,
    );
    this.hostDownloads = new HostDownloads(states, this.hostSlots, deps, nativeQueueBuffer, task =>
      this.resumeTask(task.input.taskId),
    );
  }

  setMaxDownload(limit: number): void {
    this.hostSlots.resize(limit + this.hostQueueLength);
  }

  setMaxPrefetch(limit: number): void {
    this.linkSlots.resize(limit);
  }

  /** False for a task that is here already, and for a selection whose first link is still looked up. */
  addTask(input: DownloadTaskInput, options: AddTaskOptions = {}): boolean {
    const { taskId, item, packItems } = input;
    const { continueWhilePaused = false, replayChildren, onInitialLink, legacyZipInput } = options;
    const isHeld = replayChildren === true && this.deps.wasDownloadPaused(taskId);
    const selection = packItems ?? (onInitialLink && [item]);
    const task: ScheduledDownload = {
      input,
      status: 'paused',
      canceled: false,
      attempt: 0,
      pauseRequested: isHeld,
      continueWhilePaused,
      resumeAfterPause: false,
      selectionKey: selection && selectionKeyOf(selection),
      onInitialLink,
      link: legacyZipInput && fixedLink(legacyZipInput),
      expiredLinks: 0,
      loadedBytes: 0,
      below: { totalBytes: 0, loadedBytes: 0, counts: {} },
      listed: { version: '', keys: new Set() },
    };
    if (this.isDisposed || this.tree.get(taskId) || !this.selections.reserve(task)) {
      onInitialLink?.(undefined);
      return false;
    }
    this.tree.add(task);
    if (!isHeld) this.states.move(task, 'waiting');
    this.deps.onTaskEnqueued(input, legacyZipInput !== undefined);
    this.states.show(task);
    if (!isHeld) this.start(task);
    return true;
  }

  addTasks(inputs: DownloadTaskInput[], options?: AddTaskOptions): void {
    this.feed.together(() => {
      for (const input of inputs) this.addTask(input, options);
    });
  }

  /** Whatever the work changes reaches the list at once. */
  together(work: () => void): void {
    this.feed.together(work);
  }

  /** What the host has already goes on: it is paused there. */
  pause(): void {
    this.states.isPaused = true;
    for (const task of this.tree.all()) {
      task.continueWhilePaused = false;
      this.selections.settle(task);
    }
  }

  /** Also what was paused by itself. */
  resume(): void {
    const held = [...this.tree.all()].filter(({ status }) => status === 'paused');
    const files = held.filter(({ input }) => !input.item.isDir);
    if (files.length) this.deps.onTasksResumed(files.map(({ input }) => input.taskId));
    this.feed.together(() => {
      this.states.isPaused = false;
      for (const task of this.tree.all()) task.pauseRequested = false;
      for (const task of held) this.start(task);
    });
  }

  /** False when the host has the task, and for folders. */
  pauseTask(taskId: string): boolean {
    const task = this.tree.get(taskId);
    if (!task || task.input.item.isDir || task.canceled) return false;
    task.resumeAfterPause = false;
    const { status } = task;
    const isHere = status === 'prefetching' || status === 'ready' || status === 'paused';
    if (!isHere && status !== 'submitted') return false;
    task.pauseRequested = true;
    task.continueWhilePaused = false;
    if (!isHere) return false;
    this.selections.settle(task);
    this.feed.flush();
    return true;
  }

  /** With `afterRunning`, one that the host is still pausing goes on as soon as it has. */
  resumeTask(taskId: string, afterRunning = false): boolean {
    const task = this.tree.get(taskId);
    if (!task || task.canceled) return false;
    const { status, input } = task;
    if (status === 'downloading' || status === 'submitted') {
      if (afterRunning) task.resumeAfterPause = true;
      return afterRunning;
    }
    if (status === 'done' || status === 'failed') return false;
    task.pauseRequested = false;
    task.continueWhilePaused = this.states.isPaused;
    if (status === 'paused') this.start(task);
    else if (input.item.isDir || status === 'waiting') return false;
    else this.states.show(task);
    return true;
  }

  /** With all that lies in the folder. */
  cancel(taskId: string): void {
    const task = this.tree.get(taskId);
    if (task) this.cancelAmong([task, ...this.tree.below(taskId)]);
  }

  cancelAll(): void {
    this.cancelAmong(this.tree.all());
  }

  /** Of a folder, all that has failed in it. False when the task has not failed. */
  retryTask(taskId: string, beforeStart?: () => void): boolean {
    const task = this.tree.get(taskId);
    if (!task || (task.input.item.isDir ? folderStatusOf(task) : task.status) !== 'failed') return false;
    beforeStart?.();
    this.feed.together(() => {
      for (const each of [task, ...this.tree.below(taskId)]) this.retry(each);
    });
    return true;
  }

  /** A folder needs what lies in it, and the other way round: they go together, when nothing of it moves any more. */
  forget(taskId: string): void {
    const task = this.tree.get(taskId);
    if (!task || task.input.parentTaskId !== undefined) return;
    if (!task.input.item.isDir) {
      this.discard(task);
      this.tree.remove(task);
      return;
    }
    const all = [task, ...this.tree.below(taskId)];
    if (all.every(isOver)) for (const each of all) this.tree.remove(each);
  }

  /** Also of a folder that has failed itself, a part may still be on its way. */
  hasMoreToCome(folderId: string): boolean {
    return ![...this.tree.below(folderId)].every(isOver);
  }

  dispose(): void {
    this.isDisposed = true;
    this.states.dispose();
    for (const task of this.tree.all()) this.discard(task);
    this.tree.clear();
  }

  getTaskStatus(taskId: string): ScheduledDownloadStatus | undefined {
    return this.tree.get(taskId)?.status;
  }

  isDirTask(taskId: string): boolean {
    return this.tree.get(taskId)?.input.item.isDir === true;
  }

  /** Each folder before what lies in it. */
  getDescendantTaskIds(taskId: string): string[] {
    return Array.from(this.tree.below(taskId), ({ input }) => input.taskId);
  }

  get isPaused(): boolean {
    return this.states.isPaused;
  }

  hasActiveTasks(): boolean {
    return this.tree.activeCount > 0;
  }

  hasPendingSelection(items: readonly DownloadItem[]): boolean {
    return this.selections.has(items);
  }

  /** Answers whether the task has been started anew or forgotten since. */
  captureTaskAttempt(taskId: string): () => boolean {
    const task = this.tree.get(taskId);
    const attempt = task?.attempt;
    return () => this.tree.get(taskId) === task && task?.attempt === attempt;
  }

  private start(task: ScheduledDownload): void {
    const attempt = ++task.attempt;
    task.linkRequest = undefined;
    task.resumeAfterPause = false;
    this.states.move(task, 'waiting');
    void this.run(task, () => task.attempt === attempt && !task.canceled);
  }

  private async run(task: ScheduledDownload, isCurrent: IsCurrent): Promise<void> {
    await this.takeSteps(task, isCurrent);
    if (this.isDisposed || this.hasActiveTasks()) return;
    this.states.showFolders();
    try {
      this.deps.onIdle();
    } catch (error) {
      log.error('[DownloadScheduler] onIdle threw:', error);
    }
  }

  private async takeSteps(task: ScheduledDownload, isCurrent: IsCurrent): Promise<void> {
    const { states } = this;
    const { item, packItems, savePath } = task.input;
    if (!states.goesOn(task, isCurrent)) return;
    if (item.isDir) {
      await this.folders.run(task, isCurrent);
      return;
    }
    if (isOnlineDoc(item)) {
      const error = new TransferError({
        code: 'transfer/online_doc',
        ...inWords('download/online-document'),
      });
      const errorCode = TransferErrorCode.ONLINE_DOC_UNSUPPORTED;
      states.fail(task, { error, errorCode, failStage: 'fetch_link' });
      return;
    }
    const seemsEmpty = item.size === 0 && !packItems && !hasFixedLink(task);
    if (seemsEmpty && savePath && !(await this.emptyFiles.run(task, savePath, isCurrent))) return;
    for (let isMissingLink = true; isMissingLink && states.goesOn(task, isCurrent); ) {
      await this.links.run(task, isCurrent);
      if (states.goesOn(task, isCurrent) && task.status === 'ready')
        isMissingLink = await this.hostDownloads.run(task, isCurrent);
    }
  }

  private retry(task: ScheduledDownload): void {
    if (task.status !== 'failed' || !this.selections.reserve(task)) return;
    Object.assign(task, { canceled: false, error: undefined, errorCode: undefined, failStage: undefined });
    for (const folder of this.tree.above(task)) if (folder.status === 'done') folder.canceled = false;
    task.pauseRequested = false;
    task.continueWhilePaused = this.states.isPaused;
    task.expiredLinks = 0;
    dropLink(task);
    this.states.move(task, 'waiting');
    this.deps.onTaskRetry(task.input.taskId);
    this.states.show(task);
    this.start(task);
  }

  private cancelAmong(tasks: Iterable<ScheduledDownload>): void {
    this.feed.together(() => {
      for (const task of tasks) {
        const { status, canceled } = task;
        task.canceled = true;
        this.selections.settle(task);
        if (canceled || status === 'done' || status === 'failed') continue;
        this.states.change(task, 'failed');
        if (status === 'expanding') this.deps.onDirExpandSettled(task.input.taskId);
      }
      // Their rows may be gone in a moment, and must not come back.
      this.states.showFolders();
    });
  }

  /** Whatever is under way for the task changes nothing any more. */
  private discard(task: ScheduledDownload): void {
    task.canceled = true;
    task.attempt++;
    this.states.move(task, 'failed');
  }
}
