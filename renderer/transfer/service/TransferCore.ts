import { channels } from '../../../bridge/channels';
import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';
import { createLogger } from '../../foundation/log';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { AppState, AppStore } from '../../foundation/store/appState';
import { Gathered } from '../Gathered';
import type { TransferDirection } from '../model/records';
import { isStoppedStatus } from '../model/selectors';
import { bucketOf, type TransferState, transferActions } from '../transferSlice';

const log = createLogger('TransferService');

type Action = Parameters<AppStore['dispatch']>[0];

export interface CoreNeeds {
  platform: PlatformAdapter;
  dispatch: AppStore['dispatch'];
  getState(): AppState;
}

/** Hears what becomes of rows. */
export interface RowFollower {
  /** Answers the action that the store takes in place of this one. */
  rewrite?<Change>(action: Change): Change;
  /** The task has finished. Its row is left to whoever hears this. */
  completed?(snapshot: TransferTaskSnapshot): void;
  /** Those that came together. */
  upserted?(snapshots: readonly TransferTaskSnapshot[]): void;
  removed?(taskIds: readonly string[]): void;
  restarted?(taskIds: readonly string[]): void;
  /** Other lists have come in the place of all: those of an account, or of an earlier run. */
  replaced?(): void;
}

/**
 * The one way into the store and out of the host's progress. What the host tells together reaches the store at once, and
 * what reaches it is told to all followers, in the order in which they came.
 */
export class TransferCore {
  /** Each ends the waits of this page on the task. */
  readonly handles = new Map<string, { dispose(): void }>();
  readonly progressHandlers = new Map<string, (frame: TransferTaskSnapshot) => void>();
  /** Paused from this page: the host's frames for them are dropped. */
  readonly pausedTasks = new Set<string>();
  private readonly followers: RowFollower[] = [];
  /** Reports of the host's batch that is being handed out; none while there is no batch. */
  private buffer?: TransferTaskSnapshot[];
  private isFlushing = false;
  private readonly steps = new Gathered(steps => this.pass(transferActions.tasksUpserted(steps)));
  private readonly toldMissing = new Set<string>();
  private readonly stopListening: () => void;
  isDisposed = false;

  constructor(private readonly needs: CoreNeeds) {
    this.stopListening = needs.platform.progressBus.subscribeBatch(channels.transfer.progress, frames =>
      this.takeProgress(frames),
    );
  }

  follow(follower: RowFollower): void {
    this.followers.push(follower);
  }

  readonly dispatch = ((action: Action): Action => {
    if (this.isDisposed) return action;
    const upserted = transferActions.taskUpserted.match(action) ? action.payload : undefined;
    // Nobody's action overtakes a report that came before it.
    if (!upserted && this.buffer && !this.isFlushing) this.flushProgress();
    if (upserted?.status === 'completed' && upserted.kind === 'normal') {
      for (const follower of this.followers) follower.completed?.(upserted);
      return action;
    }
    if (upserted && this.buffer && !this.isFlushing) {
      this.buffer.push(upserted);
      return action;
    }
    this.showSteps();
    return this.pass(action);
  }) as AppStore['dispatch'];

  /** For a task whose row is there: its steps reach the store together with those of others, its end at once. */
  show(snapshot: TransferTaskSnapshot): void {
    if (isStoppedStatus(snapshot.status)) this.dispatch(transferActions.taskUpserted(snapshot));
    else if (!this.isDisposed) this.steps.add(snapshot);
  }

  /** Shows at once the steps that are still gathered. */
  showSteps(): void {
    this.steps.flush();
  }

  /** Shows the rows as they are: no follower rewrites them. */
  put(snapshots: TransferTaskSnapshot[]): void {
    const [only] = snapshots;
    if (this.isDisposed || !only) return;
    const action =
      snapshots.length === 1 ? transferActions.taskUpserted(only) : transferActions.tasksUpserted(snapshots);
    this.needs.dispatch(action);
    this.tell(action);
  }

  rowOf(taskId: string, direction: TransferDirection): TransferTaskSnapshot | undefined {
    return this.getTransferStateView()[bucketOf(direction)].find(({ id }) => id === taskId);
  }

  showStatus(taskId: string, direction: TransferDirection, status: TransferTaskStatus): void {
    const row = this.rowOf(taskId, direction);
    if (row) this.dispatch(transferActions.taskUpserted({ ...row, status }));
  }

  getTransferStateView(): TransferState {
    this.showSteps();
    return this.needs.getState().transfer;
  }

  usesWindowsPaths(): boolean {
    return this.needs.platform.os.platform === 'win';
  }

  /** Ends and forgets the task's handle. */
  releaseHandle(taskId: string): void {
    this.handles.get(taskId)?.dispose();
    this.handles.delete(taskId);
  }

  /** Its progress handler goes, too. */
  release(taskId: string): void {
    this.releaseHandle(taskId);
    this.progressHandlers.delete(taskId);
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
    const rewritten = this.followers.reduce(
      (change, follower) => follower.rewrite?.(change) ?? change,
      action,
    );
    const answer = this.needs.dispatch(rewritten);
    this.tell(rewritten);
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
    const { id, status, loadedBytes, totalBytes } = frame;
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
    handler(frame);
  }

  private tell(action: unknown): void {
    const isReplaced = transferActions.reset.match(action) || transferActions.hydrate.match(action);
    for (const follower of this.followers) {
      if (transferActions.taskUpserted.match(action)) follower.upserted?.([action.payload]);
      else if (transferActions.tasksUpserted.match(action)) follower.upserted?.(action.payload);
      else if (transferActions.taskRemoved.match(action)) follower.removed?.([action.payload.id]);
      else if (transferActions.tasksRemoved.match(action)) follower.removed?.(action.payload.ids);
      else if (transferActions.downloadTasksRestarted.match(action)) follower.restarted?.(action.payload);
      else if (isReplaced) follower.replaced?.();
    }
  }
}
