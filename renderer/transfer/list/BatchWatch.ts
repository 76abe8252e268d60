import type { TransferRowModel, TransferViewModel } from './model/records';

/** Sees when the last task is finished and none has failed. */
export class BatchWatch {
  /** Those of an earlier run may come after the page. */
  private seenUntil = Date.now();

  /** Call it after each change. At the end of a batch it answers the row that was finished last, once. */
  look(model: TransferViewModel, hasFailed: boolean): TransferRowModel | undefined {
    if (!hasFailed && isSettling(model)) return undefined;
    // The last one may also have been canceled or removed, or be so quick that nobody has seen it move.
    const [last] = model.completed;
    if (!last?.completedAt || last.completedAt <= this.seenUntil) return undefined;
    this.seenUntil = last.completedAt;
    return model.hasActiveTasks || hasFailed ? undefined : last;
  }
}

/** For a moment, finished files and their folders are neither active nor among the completed ones. */
const isSettling = ({ hasActiveTasks, allTasks }: TransferViewModel) =>
  !hasActiveTasks &&
  allTasks.some(({ raw, actionsKind }) => raw.status !== 'completed' && actionsKind !== 'failed');
