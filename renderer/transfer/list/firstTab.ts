import type { TransferRowModel } from './model/records';
import type { TransferTab } from './model/tabRows';

type Rows = readonly TransferRowModel[];

const newestOf = (rows: Rows): TransferRowModel | undefined =>
  rows.reduce<TransferRowModel | undefined>(
    (newest, row) => (newest && newest.raw.createdAt >= row.raw.createdAt ? newest : row),
    undefined,
  );

/** Where the page opens: at the newest task that is under way, else at the newest that went wrong. */
export function firstTab(allTasks: Rows): TransferTab {
  const open = allTasks.filter(({ raw }) => raw.status !== 'completed');
  const newest = newestOf(open.filter(({ actionsKind }) => actionsKind !== 'failed')) ?? newestOf(open);
  if (!newest) return 'completed';
  return newest.dir === 'up' ? 'upload' : 'download';
}
