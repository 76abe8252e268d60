import { channels } from '../../../bridge/channels';
import type { TransferTaskSnapshot } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { AppStore } from '../../foundation/store/appState';
import { Gathered } from '../Gathered';
import { rewriteDownloadVerifyError } from '../model/rewriteDownloadVerifyError';
import { isStoppedStatus } from '../model/selectors';
import type { TransferCore as Contract, TransferParts } from '../parts';
import { type TransferState, transferActions } from '../transferSlice';

const log = createLogger('TransferService');

type Action = Parameters<AppStore['dispatch']>[0];

/**
 * The one way into the store and out of the host's progress. What the host tells together reaches the store at once, and
 * finished tasks take the way over `CompletionFrames`.
 */
export class TransferCore implements Contract {
  readonly handles = new Map<string, { dispose(): void }>();
  readonly progressHandlers = new Map<string, (frame: TransferTaskSnapshot) => void>();
  readonly pausedTasks = new Set<string>();
  readonly rawDispatch: AppStore['dispatch'];
  /** Reports of the host's batch that is being handed out; none while there is no batch. */
  private buffer?: TransferTaskSnapshot[];
  private isFlushing = false;
  private readonly steps = new Gathered(steps => this.pass(transferActions.tasksUpserted(steps)));
  private readonly toldMissing = new Set<string>();
  private readonly stopListening: () => void;
  isDisposed = false;

  constructor(private readonly parts: TransferParts) {
    const { dispatch, platform } = parts.deps;
    this.rawDispatch = dispatch;
    this.stopListening = platform.progressBus.subscribeBatch(channels.transfer.progress, frames =>
      this.takeProgress(frames),
    );
  }

  /** Downloads wait in the host's queue instead of in this page. */
  get useNativeDownloadQueue(): boolean {
    return (this.parts.deps.schedulerOptions?.nativeQueueBuffer ?? 0) > 0;
  }

  readonly dispatch = ((action: Action): Action => {
    if (this.isDisposed) return action;
    const upserted = transferActions.taskUpserted.match(action) ? action.payload : undefined;
    // Nobody's action overtakes a report that came before it.
    if (!upserted && this.buffer && !this.isFlushing) this.flushProgress();
    if (upserted?.status === 'completed' && upserted.kind === 'normal') {
      this.parts.frames.deferCompletedFrame(upserted);
      this.parts.notices.trackUpserted(upserted);
      return action;
    }
    if (upserted && this.buffer && !this.isFlushing) {
      this.buffer.push(upserted);
      return action;
    }
    this.showSteps();
    return this.pass(action);
  }) as AppStore['dispatch'];

  show(snapshot: TransferTaskSnapshot): void {
    if (isStoppedStatus(snapshot.status)) this.dispatch(transferActions.taskUpserted(snapshot));
    else if (!this.isDisposed) this.steps.add(snapshot);
  }

  showSteps(): void {
    this.steps.flush();
  }

  getTransferStateView(): TransferState | undefined {
    this.showSteps();
    return this.parts.deps.getState?.().transfer;
  }

  usesWindowsPaths(): boolean {
    return this.parts.deps.platform.os.platform === 'win';
  }

  releaseHandle(taskId: string): void {
    this.handles.get(taskId)?.dispose();
    this.handles.delete(taskId);
  }

  release(taskId: string): void {
    this.releaseHandle(taskId);
    this.progressHandlers.delete(taskId);
  }

  async withdrawQueuedDownloads(status: 'paused' | 'canceled', ids?: string[]): Promise<void> {
    if (!this.useNativeDownloadQueue) return;
    try {
      await this.parts.deps.platform.ipc.invoke(channels.download.withdrawQueued, { status, ids });
    } catch (error) {
      log.error('[TransferService] 撤回主进程待启动下载失败:', error);
    }
  }

  isSubmittedDownload(taskId: string): boolean {
    return this.parts.scheduler?.getTaskStatus(taskId) === 'submitted';
  }

  /** From now on nothing reaches the store. */
  close(): void {
    this.isDisposed = true;
    this.steps.clear();
    this.stopListening();
  }

  /** Ends every wait of this page. */
  releaseAll(): void {
    for (const taskId of [...this.handles.keys()]) this.release(taskId);
    this.progressHandlers.clear();
  }

  private pass(action: Action): Action {
    const rewritten = this.parts.frames.rewriteCompletedFrame(action);
    const answer = this.rawDispatch(rewritten as never);
    this.follow(rewritten);
    return answer;
  }

  private takeProgress(frames: TransferTaskSnapshot[]): void {
    if (frames.length < 2 || this.buffer) {
      for (const frame of frames) this.handleProgress(frame);
      return;
    }
    this.buffer = [];
    try {
      for (const frame of frames) this.handleProgress(frame);
    } finally {
      try {
        this.flushProgress();
      } finally {
        this.buffer = undefined;
      }
    }
  }

  private flushProgress(): void {
    const gathered = this.buffer?.splice(0);
    if (!gathered?.length) return;
    this.isFlushing = true;
    try {
      this.dispatch(transferActions.tasksUpserted(gathered));
    } finally {
      this.isFlushing = false;
    }
  }

  private handleProgress(frame: TransferTaskSnapshot): void {
    const { id, status, loadedBytes, totalBytes, localFilePath } = frame;
    if (this.pausedTasks.has(id)) return;
    const handler = this.progressHandlers.get(id);
    if (!handler) {
      if (!this.toldMissing.has(id)) {
        log.warn(
          `[TransferService] handleProgress: 无 handler, id=${id}, status=${status}, loaded=${loadedBytes}/${totalBytes}`,
        );
      }
      this.toldMissing.add(id);
      return;
    }
    this.toldMissing.delete(id);
    const { downloads } = this.parts;
    const path = localFilePath ?? downloads.downloadLocalPaths.get(id);
    handler(rewriteDownloadVerifyError(path === localFilePath ? frame : { ...frame, localFilePath: path }));
  }

  /** What the store has taken concerns the notices, too. */
  private follow(action: unknown): void {
    const { frames, notices, downloads } = this.parts;
    const upserted = (snapshot: TransferTaskSnapshot) => {
      notices.trackUpserted(snapshot);
      frames.replayPendingTerminalFrame(snapshot);
    };
    if (transferActions.taskUpserted.match(action)) upserted(action.payload);
    else if (transferActions.tasksUpserted.match(action)) action.payload.forEach(upserted);
    else if (transferActions.taskRemoved.match(action)) notices.trackRemoved([action.payload.id]);
    else if (transferActions.tasksRemoved.match(action)) notices.trackRemoved(action.payload.ids);
    else if (transferActions.downloadTasksRestarted.match(action)) notices.trackRestarted(action.payload);
    else if (transferActions.reset.match(action) || transferActions.hydrate.match(action)) {
      downloads.quitDownloadIds.clear();
      this.parts.emptyFolders.forget();
      notices.reset();
      frames.clearDoneTimers();
    }
  }
}
