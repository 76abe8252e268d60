import type { TransferTaskSnapshot } from '../../../../common/transferTask';
import type { TransferRowModel, TransferSpeedSample } from './records';
import { TaskRow } from './TaskRow';

type Tasks = readonly TransferTaskSnapshot[];

const standsAsBefore = (one: TransferTaskSnapshot, other: TransferTaskSnapshot): boolean =>
  one.status === other.status &&
  one.createdAt === other.createdAt &&
  one.completedAt === other.completedAt &&
  one.parentId === other.parentId;

/** The rows of one list of tasks, from one drawing to the next. */
export class RowList {
  rows: readonly TaskRow[] = [];
  private tasks: Tasks = [];
  private sample?: TransferSpeedSample;
  private isVip?: boolean;

  constructor(private readonly dir: TransferRowModel['dir']) {}

  /** Takes the newest tasks, and answers the rows that are new because of them; nothing when their order is another. */
  follow(tasks: Tasks, sample: TransferSpeedSample, isVip: boolean): TaskRow[] | undefined {
    const { tasks: oldTasks, rows: oldRows } = this;
    const isOtherMember = isVip !== this.isVip;
    const isNewSample = sample !== this.sample;
    const newRows: TaskRow[] = [];
    if (tasks === oldTasks && !isOtherMember && !isNewSample) return newRows;
    let isInOrder = tasks.length === oldTasks.length;
    let at = -1;
    this.rows = tasks.map(task => {
      at += 1;
      const isSame = task === oldTasks[at] && !isOtherMember && !(isNewSample && task.status === 'running');
      if (isSame) return oldRows[at]!;
      // Those before it may be gone.
      while (at < oldTasks.length && oldTasks[at]!.id !== task.id) at += 1;
      const old = oldRows[at];
      const row = this.rowOf(task, old, sample, isVip);
      if (!old || !standsAsBefore(old.raw, task)) isInOrder = false;
      if (row !== old) newRows.push(row);
      return row;
    });
    this.tasks = tasks;
    this.sample = sample;
    this.isVip = isVip;
    return isInOrder ? newRows : undefined;
  }

  private rowOf(
    task: TransferTaskSnapshot,
    old: TaskRow | undefined,
    { byTask }: TransferSpeedSample,
    isVip: boolean,
  ): TaskRow {
    const speed = task.status === 'running' ? byTask.get(task.id) : undefined;
    const isSame = old?.raw === task && old.isMadeOf(speed, isVip);
    return isSame ? old : new TaskRow(task, this.dir, speed, isVip);
  }
}
