import type { TransferTaskStatus } from '../../../../common/transferTask';
import { type Folders, foldersAround } from './foldersAround';
import type { TaskRow } from './TaskRow';

type Rows = readonly TaskRow[];

const ranks: Record<TransferTaskStatus, number> = {
  running: 0,
  queued: 0,
  preparing: 0,
  done: 0,
  paused: 1,
  failed: 2,
  canceled: 2,
  completed: 3,
};

const byAge = (one: TaskRow, other: TaskRow) => one.raw.createdAt - other.raw.createdAt;
const endOf = ({ completedAt, raw }: TaskRow) => completedAt ?? raw.createdAt;

/** What is under way, then what is paused, has failed, and is completed; the oldest first. */
export const orderAllTasks = (rows: Rows): Rows =>
  rows.toSorted((one, other) => ranks[one.raw.status] - ranks[other.raw.status] || byAge(one, other));

/** What lies in a folder is completed when the outermost folder is, and not before. */
const isCompleted = ({ raw }: TaskRow, folders: Folders) =>
  (foldersAround(raw, folders).at(-1) ?? raw).status === 'completed';

/** All that isn't completed, the oldest first. */
export const orderUploading = (rows: Rows, folders: Folders): Rows =>
  rows.filter(row => !isCompleted(row, folders)).sort(byAge);

/** What is completed, the last first. */
export const orderCompleted = (rows: Rows, folders: Folders): Rows =>
  rows.filter(row => isCompleted(row, folders)).sort((one, other) => endOf(other) - endOf(one));
