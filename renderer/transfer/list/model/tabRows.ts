import type { TransferTaskStatus } from '../../../../common/transferTask';
import type { TransferRowModel, TransferViewModel } from './records';

export type TransferTab = 'upload' | 'download' | 'completed';
export type CompletedFilter = 'all' | 'uploaded' | 'downloaded';

type Rows = readonly TransferRowModel[];

/** What moves stands first, and what has failed last. What is completed has a tab of its own. */
const parts: Partial<Record<TransferTaskStatus, number>> = {
  running: 0,
  done: 0,
  queued: 1,
  preparing: 2,
  paused: 3,
  failed: 4,
  canceled: 4,
};

/** The rows of the upload or download tab. What lies in a folder stays below it. */
export function selectTransferTabRows<Row extends TransferRowModel>(
  allTasks: readonly Row[],
  dir: TransferRowModel['dir'],
): readonly Row[] {
  const rows: Row[][] = [[], [], [], [], []];
  let part: Row[] | undefined;
  for (const row of allTasks) {
    if (!row.isChild) part = row.dir === dir ? rows[parts[row.raw.status] ?? -1] : undefined;
    part?.push(row);
  }
  // `flat` takes four times as long.
  return ([] as Row[]).concat(...rows);
}

/** The rows of the tab of finished tasks. */
export function selectCompletedRows(completed: Rows, filter: CompletedFilter): Rows {
  if (filter === 'all') return completed;
  const dir = filter === 'uploaded' ? 'up' : 'down';
  return completed.filter(row => row.dir === dir);
}

/** What the tabs say in their parentheses. */
export const countTransferTabs = ({ tabCounts, pendingUploadCount }: TransferViewModel) => ({
  ...tabCounts,
  upload: tabCounts.upload + pendingUploadCount,
});
