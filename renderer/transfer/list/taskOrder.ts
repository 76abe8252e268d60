import type { TransferTaskSnapshot, TransferTaskStatus } from '../../../common/transferTask';

const ranks: Record<TransferTaskStatus, number> = {
  running: 0,
  queued: 1,
  preparing: 1,
  paused: 2,
  failed: 3,
  canceled: 3,
  done: 4,
  completed: 4,
};

/** What moves comes first and what is done last; within each, the tasks stand as they were added. */
export const inListOrder = (tasks: readonly TransferTaskSnapshot[]): TransferTaskSnapshot[] =>
  tasks.toSorted((one, other) => ranks[one.status] - ranks[other.status]);
