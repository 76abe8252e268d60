import type { TransferRowModel, TransferViewModel } from './model/records';

/** Sees when the last task is finished and none has failed. */
export class BatchWatch {
  private finished: number;
  private readonly startedAt = Date.now();

  constructor({ finishedCount }: TransferViewModel) {
    this.finished = finishedCount;
  }

  /** Call it after each change. At the end of a batch it answers the row that was finished last, once. */
  look(model: TransferViewModel, hasFailed: boolean): TransferRowModel | undefined {
    const { hasActiveTasks, finishedCount } = model;
    if (!hasFailed && isSettling(model)) return undefined;
    // The last one may also have been canceled or removed, or be so quick that nobody has seen it move.
    const hasFinished = finishedCount > this.finished;
    this.finished = finishedCount;
    if (!hasFinished || hasActiveTasks || hasFailed) return undefined;
    const [last] = model.completed;
    // Those of an earlier run may come after the page.
    return last?.completedAt && last.completedAt >= this.startedAt ? last : undefined;
  }
}

/** For a moment, finished files and their folders are neither active nor among the completed ones. */
const isSettling = ({ hasActiveTasks, allTasks }: TransferViewModel) =>
  !hasActiveTasks &&
  allTasks.some(({ raw, actionsKind }) => raw.status !== 'completed' && actionsKind !== 'failed');
